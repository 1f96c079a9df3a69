import type { PropsWithChildren, Ref } from "react"
import { keepFocus } from "../kit/controls/keep-focus"
import { Icon } from "../kit/icons/icon"
import { bareButton } from "../kit/style/bare-button"
import { cssClass } from "../kit/style/css-class"
import { fingerRoom } from "../kit/style/finger-room"
import type { Style, StyleRecord } from "../kit/style/style-record"
import { units } from "../kit/style/units"
import { platformFlags } from "../platform/flags"
import { LeftBarMode } from "../state/app-state"
import { useAppStateSelector } from "../state/react-bindings"

/** How long a banner or a notice slides, in milliseconds: as long as its slot keeps it after it was hidden. */
export const SLIDE = 200

/** The strip of the window that a banner or notice slides out of: beside the docked left bar, never printed. */
export function BannerStrip({ style, children, ref }: PropsWithChildren<{ style?: Style; ref?: Ref<HTMLDivElement> }>) {
  // On a touch screen the bar lies over the page, and would leave a strip as narrow as a letter.
  const left = useAppStateSelector(state =>
    state?.leftBarMode === LeftBarMode.AlwaysOpen && !platformFlags.mobileLayout ? state.leftBarWidth : 0,
  )
  return (
    <div
      ref={ref}
      // Whoever writes goes on there after a click on a link or the cross, which leave with the message.
      onMouseDown={event => (event.target as Element).closest("a, button") && keepFocus(event)}
      className={cssClass({
        position: "fixed",
        left,
        right: 0,
        transition: "left 0.25s",
        overflow: "hidden",
        // Only the message itself may catch clicks, not the page beside it.
        pointerEvents: "none",
        "& > *": { pointerEvents: "auto" },
        "@media print": { display: "none" },
        ...(style as StyleRecord),
      })}
    >
      {children}
    </div>
  )
}

export function BannerCloseIcon({ onClick, style }: { onClick: () => void; style?: Style }) {
  return (
    <button
      type="button"
      aria-label="Close"
      onClick={onClick}
      className={cssClass({
        ...bareButton,
        position: "relative",
        flexShrink: 0,
        width: 20,
        height: 20,
        borderRadius: units(0.5),
        cursor: "pointer",
        opacity: 0.7,
        "&:hover": { opacity: 1 },
        ...fingerRoom,
        ...(style as StyleRecord),
      })}
    >
      <Icon icon="times" pack="fas" size="sm" />
    </button>
  )
}

/** Links inside a message. The padding moves nothing, but gives a finger room. */
export const messageLinks: StyleRecord = {
  a: { padding: "10px 0", color: "#0d6c80", textDecoration: "underline", cursor: "pointer" },
  "a.undelete": { fontWeight: "bold" },
}
