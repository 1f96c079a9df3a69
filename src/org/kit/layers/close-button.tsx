import { useEffect, useEffectEvent } from "react"
import { platformFlags } from "../../platform/flags"
import { isForInputMethod } from "../../platform/input-method"
import { listen } from "../../platform/listen"
import { cssClass } from "../style/css-class"
import { fingerRoom } from "../style/finger-room"
import type { Style } from "../style/style-record"
import { useTheme } from "../style/theme-context"

interface Props {
  onClose: () => void
  /** Shown under the cross, such as "esc". */
  shortcutHint?: string
  style?: Style
  /** Escape anywhere in the page closes too. */
  handleEsc?: boolean
}

/** The cross of dialogs and panels. */
export function CloseButton({ onClose, shortcutHint, style, handleEsc = false }: Props) {
  const theme = useTheme()
  useEscape(handleEsc ? onClose : undefined)
  return (
    <button
      type="button"
      aria-label="Close"
      onClick={onClose}
      className={cssClass({
        position: "relative",
        display: "flex",
        flexDirection: "column",
        alignItems: "center",
        width: 20,
        height: 20,
        padding: 0,
        border: "none",
        borderRadius: 10,
        outline: "none",
        background: "none",
        color: theme.dialogLightTextColor,
        fontFamily: "inherit",
        fontSize: 12,
        cursor: "default",
        "&::before": { content: '""', position: "absolute", inset: -8, borderRadius: 18 },
        "&:hover::before": { background: theme.dialogCloseButtonHover },
        "&:active::before": { background: theme.dialogCloseButtonActive },
        "&:focus-visible::before": { outline: "2px solid #2b8fc4" },
        ...fingerRoom,
        "&:hover > span, &:active > span": { visibility: "hidden" },
        ...(style as object),
      })}
    >
      <svg
        aria-hidden
        viewBox="0 0 20 20"
        className={cssClass({
          position: "relative",
          flexShrink: 0,
          width: 20,
          height: 20,
          fill: "none",
          stroke: theme.dialogCloseButton,
          strokeWidth: 2,
          strokeLinecap: "round",
        })}
      >
        <path d="M3 3 L17 17 M17 3 L3 17" />
      </svg>
      {shortcutHint && <span aria-hidden data-hint={shortcutHint} className={cssClass(hintLook)} />}
    </button>
  )
}

/** Of the cross and its hint. They hang above their place in the text: below it they would make each dialog scroll. */
const HEIGHT = 40

/**
 * The cross in the upper right corner of a dialog, as a child of its box. It stays there while the dialog scrolls, and
 * wherever it stands among the other children, which may take no room themselves.
 */
export function CornerCloseButton(props: Props) {
  const { dialogBackground } = useTheme()
  const look = {
    position: "absolute",
    top: -HEIGHT,
    right: platformFlags.mobileLayout ? 12 : 0,
    // The text scrolls by below it.
    background: dialogBackground,
    boxShadow: `0 0 0 8px ${dialogBackground}`,
  } as const
  return (
    <div className={cssClass({ position: "sticky", top: HEIGHT, bottom: `calc(100% - ${HEIGHT}px)`, height: 0 })}>
      <CloseButton {...props} style={look} />
    </div>
  )
}

/** Drawn by CSS: as text it would count as the button's visible label, which isn't its name. */
const hintLook = {
  position: "absolute",
  top: "100%",
  background: "inherit",
  lineHeight: "20px",
  "&::before": { content: "attr(data-hint)" },
}

/** While there is an action: Escape runs it and goes no further. */
export function useEscape(action: (() => void) | undefined): void {
  const run = useEffectEvent(() => action?.())
  const on = action !== undefined
  useEffect(() => {
    if (!on) return
    const keydown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || isForInputMethod(event)) return
      event.stopPropagation()
      event.preventDefault()
      run()
    }
    return listen(document.body, { keydown })
  }, [on])
}
