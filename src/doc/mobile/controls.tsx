import type { ComponentProps } from "react"
import { cssClass } from "../../org/kit/style/css-class"
import { focusRing } from "../../org/kit/style/focus-ring"
import type { StyleRecord } from "../../org/kit/style/style-record"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"
import { view } from "../../org/ports/view"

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

/** A browser keeps the page out of the screen's notch and corners by itself; the iOS app doesn't. */
export const safeInset = (side: "top" | "right" | "bottom" | "left") =>
  platformFlags.nativeIOS ? `env(safe-area-inset-${side})` : "0px"

/** A cell at the end of the top bar. It takes the focus: what it opens returns the caret. */
export function MobileTopBarButton(props: ComponentProps<"button">) {
  const look = cssClass({ ...bareButton, position: "relative", flex: "none", width: 44, color: useTheme().gray5 })
  return <button type="button" className={look} onPointerDown={view.lendCaret} {...props} />
}
