import type { PropsWithChildren, Ref } from "react"
import { platformFlags } from "../../platform/flags"
import { cancelSpentControl } from "../primitives/show-hide-transition"
import { cssClass, important } from "../style/css-class"
import { SYSTEM_FONT } from "../style/font-metrics"
import type { Style } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { CornerCloseButton } from "./close-button"
import { useDialogFocus } from "./use-dialog-focus"

/** How long a dialog and its backdrop take to fade, in milliseconds. */
export const MODAL_FADE = 300

interface Props {
  /** Whether it looks open. It is drawn for a frame before that, and while it fades out. */
  open: boolean
  leaving: boolean
  /** Without it the box has no close button. */
  onClose?: () => void
  /** The close button itself answers Escape. */
  supportedEsc?: boolean
  hideCloseButton?: boolean
  style?: Style
  ref?: Ref<HTMLDivElement>
}

/** The frame of a dialog. It glides in while it fades in. */
export function DialogBox(props: PropsWithChildren<Props>) {
  const { open, leaving, onClose, supportedEsc = false, hideCloseButton = false, style, children, ref } = props
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  const box = useDialogFocus(open, leaving, ref)
  const cancelSpent = leaving ? cancelSpentControl : undefined
  const filled = { maxHeight: important("100dvh"), height: important("100dvh"), marginTop: important(0) }
  const look = {
    position: "relative",
    boxSizing: "border-box",
    flexShrink: 0,
    width: "calc(100vw - 72px)",
    maxWidth: 576,
    padding: mobileLayout ? "36px 24px" : 36,
    overflow: "auto",
    WebkitOverflowScrolling: "touch",
    outline: "none",
    background: theme.dialogBackground,
    color: theme.dialogTextColor,
    boxShadow: "0 2px 20px rgba(0, 0, 0, 0.12)",
    fontFamily: SYSTEM_FONT.fontFamily,
    userSelect: "text",
    transition: `transform ${MODAL_FADE}ms, opacity ${MODAL_FADE}ms`,
    opacity: open ? 1 : 0,
    transform: open ? "none" : `translateY(${mobileLayout ? 48 : -48}px) scale(0.98)`,
    ...(mobileLayout
      ? { height: "100%" }
      : {
          marginTop: "10vh",
          maxHeight: "80vh",
          borderRadius: 6,
          border: `1px solid ${theme.dialogBorder}`,
        }),
    "@media (max-height: 720px)": { ...filled, borderRadius: important(0) },
    "@media (max-width: 576px)": { width: important("100%"), maxWidth: important("100%"), borderRadius: important(0) },
    ...(style as object),
  }
  return (
    <div
      {...box}
      role="dialog"
      aria-modal
      tabIndex={-1}
      className={`dialog-box ${cssClass(look)}`}
      onClickCapture={cancelSpent}
      onSubmitCapture={cancelSpent}
    >
      {children}
      {onClose && !hideCloseButton && (
        <CornerCloseButton
          onClose={onClose}
          handleEsc={supportedEsc}
          shortcutHint={supportedEsc || mobileLayout ? undefined : "esc"}
        />
      )}
    </div>
  )
}
