import type { PropsWithChildren, Ref } from "react"
import { platformFlags } from "../../platform/flags"
import { useBackGesture } from "../hooks/use-back-gesture"
import { useScrollLock } from "../hooks/use-scroll-lock"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { cssClass } from "../style/css-class"
import type { Style } from "../style/style-record"
import { useEscape } from "./close-button"
import { DialogBox, MODAL_FADE } from "./dialog-box"

interface Props {
  open: boolean
  /** Without it the user cannot close the dialog. */
  onClose?: () => void
  hideCloseButton?: boolean
  dialogBoxStyles?: Style
  /** Reaches the dialog box. */
  ref?: Ref<HTMLDivElement>
}

/** Darkens the page and shows one dialog box above it. */
export function Modal({ open, onClose, hideCloseButton, dialogBoxStyles, children, ref }: PropsWithChildren<Props>) {
  useScrollLock(open)
  useEscape(open ? onClose : undefined)
  useBackGesture(open ? onClose : undefined)
  return (
    <ShowHideTransition visible={open} exitDuration={MODAL_FADE}>
      {(shown, leaving) => (
        <div className={cssClass(overlay())}>
          <div className={cssClass({ ...backdrop, opacity: shown ? 0.2 : 0 })} onClick={onClose} />
          <DialogBox
            ref={ref}
            open={shown}
            leaving={leaving}
            onClose={onClose}
            hideCloseButton={hideCloseButton}
            style={dialogBoxStyles}
          >
            {children}
          </DialogBox>
        </div>
      )}
    </ShowHideTransition>
  )
}

const overlay = () => ({
  position: "fixed",
  ...safeInsets(),
  zIndex: platformFlags.mobileLayout ? 1001 : 3,
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  "@media print": { display: "none" },
})

const backdrop = {
  position: "absolute",
  inset: 0,
  background: "#000",
  transition: `opacity ${MODAL_FADE}ms`,
}

/** The whole window, without the parts that the phone's frame covers. */
export function safeInsets() {
  if (!platformFlags.nativeIOS) return { top: 0, right: 0, bottom: 0, left: 0 }
  const inset = (side: string) => `env(safe-area-inset-${side})`
  return { top: inset("top"), right: inset("right"), bottom: inset("bottom"), left: inset("left") }
}
