import type { Provider } from "../../../metal/app"
import { completeSentinels } from "./complete-sentinels"

/** Makes full items of the two that stand for missing ones. */
const sentinelsProvider: Provider = { name: "doc/sentinel-items", register: completeSentinels }

export default sentinelsProvider
