/*
 * Lays a dialog box over a darkened page. The hooks follow `open` at once, whereas backdrop and
 * box follow the `shown` and `leaving` that the transition hands down, so they can fade. One
 * `onClose` serves Escape, the back gesture, the backdrop and the close button.
 */
import type { PropsWithChildren, Ref } from "react"
import { platformFlags } from "../../platform/flags"
import { useBackGesture } from "../hooks/use-back-gesture"
import { useScrollLock } from "../hooks/use-scroll-lock"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { cssClass } from "../style/css-class"
import type { Style } from "../style/style-record"
import { safeInsets } from "../style/units"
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
  // The box gets no `supportedEsc`, so its close button leaves Escape to this hook. Once `open` is
  // false, Escape can't call `onClose` again during the fade.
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

/**
 * A function, so that the layout flag and the insets are read at each render instead of once at
 * loading.
 */
const overlay = () => ({
  position: "fixed",
  inset: safeInsets(),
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
