import { focusRing } from "./focus-ring"
import type { StyleRecord } from "./style-record"

/** A button without a look of its own, with its content in the middle. */
export const bareButton: StyleRecord = {
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  boxSizing: "border-box",
  padding: 0,
  border: "none",
  borderRadius: 0,
  background: "none",
  color: "inherit",
  font: "inherit",
  touchAction: "manipulation",
  ...focusRing,
}
