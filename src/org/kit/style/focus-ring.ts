import type { StyleRecord } from "./style-record"

/** Seen by those who move by keyboard. The colour stands out from the grounds of all themes. */
export const focusRing: StyleRecord = {
  "&:focus-visible": { outline: "2px solid #2b8fc4", outlineOffset: 2 },
}
