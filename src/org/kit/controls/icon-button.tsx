import type { MouseEventHandler, PropsWithChildren, ReactNode, Ref } from "react"
import { platformFlags } from "../../platform/flags"
import { Icon, type IconName } from "../icons/icon"
import { HoverTooltip } from "../primitives/hover-tooltip"
import { cssClass } from "../style/css-class"
import { fingerRoom } from "../style/finger-room"
import { focusRing } from "../style/focus-ring"
import type { Style, StyleRecord } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { clickByKey } from "./click-by-key"
import { useIsInsideControl } from "./inside-control"
import { keepFocus } from "./keep-focus"

interface Props {
  /** Or any drawing as the child. */
  icon?: IconName
  size?: number
  style?: Style
  className?: string
  onClick?: MouseEventHandler<HTMLDivElement>
  onMouseDown?: MouseEventHandler<HTMLDivElement>
  onMouseEnter?: MouseEventHandler<HTMLDivElement>
  onMouseLeave?: MouseEventHandler<HTMLDivElement>
  /** Changes the shading only: clicks still arrive. */
  disabled?: boolean
  /** Also what a screen reader says. */
  tooltip?: ReactNode
  /** What a screen reader says where there is no tooltip, or one that isn't plain text. */
  label?: string
  ref?: Ref<HTMLDivElement>
}

/** A round button that holds an icon. */
export function IconButton(props: PropsWithChildren<Props>) {
  const { size = 36, style, className = "", disabled = false, tooltip, label, children } = props
  const theme = useTheme()
  const isFace = useIsInsideControl()
  const look = cssClass({
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    boxSizing: "border-box",
    width: size,
    minWidth: size,
    height: size,
    borderRadius: Math.round(size / 2),
    ...focusRing,
    ...(platformFlags.mobileLayout && { position: "relative", ...fingerRoom }),
    ...(!disabled && {
      ...(!platformFlags.mobileLayout && { "&:hover": { background: theme.headerButtonBackgroundHover } }),
      "&:active": { background: theme.headerButtonBackgroundActive },
    }),
    ...(style as StyleRecord),
  })
  return (
    <HoverTooltip content={tooltip} disabled={!tooltip}>
      <div
        ref={props.ref}
        role={isFace ? undefined : "button"}
        tabIndex={isFace ? undefined : 0}
        aria-label={label ?? (typeof tooltip === "string" ? tooltip : undefined)}
        aria-disabled={disabled || undefined}
        className={`${className} iconButton ${look}`}
        onClick={props.onClick}
        // Keeps the caret where it is, and a phone's keyboard open. A menu button decides for its own face.
        onMouseDown={props.onMouseDown ?? (isFace ? undefined : keepFocus)}
        onMouseEnter={props.onMouseEnter}
        onMouseLeave={props.onMouseLeave}
        onKeyDown={isFace ? undefined : clickByKey}
      >
        {props.icon && <Icon icon={props.icon} />}
        {children}
      </div>
    </HoverTooltip>
  )
}
