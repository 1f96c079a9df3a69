import type { StyleRecord } from "./style-record"

/** For a bar that some themes make translucent: text that scrolls past behind it must not mix with its own. */
export const blurBehind = (background: string): StyleRecord =>
  background.startsWith("rgba(") ? { backdropFilter: "blur(10px)" } : {}
