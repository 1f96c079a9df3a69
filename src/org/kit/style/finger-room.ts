import { platformFlags } from "../../platform/flags"
import type { StyleRecord } from "./style-record"

/**
 * On touch screens, an invisible margin that makes a positioned control at least 44 px high and 36 px wide. More width
 * would cover the edge of the next one in a row.
 */
export const fingerRoom: StyleRecord = platformFlags.mobileLayout
  ? { "&::after": { content: "''", position: "absolute", inset: "min(0px, 50% - 22px) min(0px, 50% - 18px)" } }
  : {}
