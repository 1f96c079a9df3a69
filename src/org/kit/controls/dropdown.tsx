/*
 * Draws a face with the chosen option and puts the full list behind it. The chosen option isn't
 * kept here: it is read from the children on each render, so the owner changes it by passing
 * another `isSelected`. On the mobile layout the face is itself the button and opens a bottom
 * sheet, with `open` as the only state. Otherwise the face is a mere drawing inside a
 * `MenuButton`, which is the control and gets the accessible name.
 */
import { Children, type PropsWithChildren, type ReactNode, useState } from "react"
import { platformFlags } from "../../platform/flags"
import { MenuButton } from "../menus/menu-button"
import { flatChildren, isMenuEntry } from "../menus/menu-entries"
import { MenuItem } from "../menus/menu-item"
import { BottomSheet } from "../sheets/bottom-sheet"
import { cssClass } from "../style/css-class"
import { fingerRoom } from "../style/finger-room"
import { SYSTEM_FONT } from "../style/font-metrics"
import type { Style, StyleRecord } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { clickByKey } from "./click-by-key"

interface Props {
  large?: boolean
  style?: Style
  className?: string
  /** What a screen reader says before the chosen option. */
  label?: string
}

/** Shows the chosen option and opens a list of all: a menu, or a sheet on the mobile layout. */
export function Dropdown({ large = false, style, className = "dropdown", label, children }: PropsWithChildren<Props>) {
  const [open, setOpen] = useState(false)
  const options = flatChildren(children).filter(isMenuEntry)
  // The first selected option wins. With none, the face has no text and the name is the label
  // alone.
  const chosen = options.find(option => option.props.isSelected)?.props.label
  // "Size" and "large" give "Size: large". An option drawn by elements can't be put into a string,
  // so only the label is left.
  const name = label && typeof chosen === "string" ? `${label}: ${chosen}` : label
  const face = (
    <Face
      large={large}
      className={className}
      label={chosen}
      name={name}
      onClick={platformFlags.mobileLayout ? () => setOpen(true) : undefined}
    />
  )

  if (platformFlags.mobileLayout) {
    // The sheet is a sibling of the face, not its child, so that clicks in it don't bubble to the
    // face and open it again.
    return (
      <div className={cssClass({ position: "relative", ...(style as StyleRecord) })}>
        {face}
        {open && <BottomSheet exit={() => setOpen(false)}>{children}</BottomSheet>}
      </div>
    )
  }
  return (
    <MenuButton
      button={face}
      label={name}
      className={cssClass({ fontSize: SYSTEM_FONT.uiFontSize, borderRadius: 18, ...(style as StyleRecord) })}
    >
      {children}
    </MenuButton>
  )
}

interface FaceProps {
  large: boolean
  className: string
  label?: ReactNode
  name?: string
  /** Without it the face only shows the option, inside a button. */
  onClick?: () => void
}

function Face({ large, className, label, name, onClick }: FaceProps) {
  const theme = useTheme()
  // The radius is half the height in both sizes, which makes round ends: 16 + 2 × 9 + 2 = 36 with
  // radius 18, and 16 + 2 × 3 + 2 = 24 with radius 12.
  const roomy = large || platformFlags.mobileLayout
  // The text of the label becomes class names, so styles and tests can find a face by its option.
  // A label with a space gives two classes.
  const names = Children.toArray(label)
    .filter(part => typeof part === "string")
    .join("")
  const focused = { background: theme.buttonColorLoading }
  const look = cssClass({
    position: "relative",
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    boxSizing: "border-box",
    borderRadius: roomy ? 18 : 12,
    padding: roomy ? "9px 17px" : "3px 11px",
    border: `1px solid ${theme.inputBorder}`,
    lineHeight: "16px",
    whiteSpace: "nowrap",
    cursor: "default",
    fontSize: SYSTEM_FONT.uiFontSize,
    userSelect: "none",
    color: theme.buttonTextColor,
    "&:hover": { background: theme.buttonHoverColorSecondary },
    "&:active": { background: theme.buttonColor },
    ".menu:focus &": focused,
    ".menu:focus &:hover": focused,
    ...fingerRoom,
  })
  // Role, name, tab stop and keys come only with `onClick`. Inside a menu button they would make a
  // second control within the first.
  return (
    <div
      role={onClick && "button"}
      aria-label={onClick && name}
      tabIndex={onClick && 0}
      onClick={onClick}
      onKeyDown={onClick && clickByKey}
      className={`${className} ${names} ${look}`}
    >
      {label}
      <svg
        aria-hidden
        viewBox="0 0 8 5"
        className={cssClass({
          flexShrink: 0,
          width: 8,
          height: 5,
          margin: `${large ? 3 : 1}px -4px 0 8px`,
          color: theme.gray3,
          fill: "none",
          stroke: "currentColor",
          strokeLinecap: "round",
          overflow: "visible",
        })}
      >
        <path d="M0.5 0.5 L4 4 L7.5 0.5" />
      </svg>
    </div>
  )
}

/** An option. `isSelected` marks the chosen one for the face; the open list replaces it by its own highlight. */
export const DropdownOption = MenuItem

export function DropdownHeader({ label }: { label: ReactNode }) {
  const theme = useTheme()
  return (
    <div
      className={cssClass({
        padding: platformFlags.mobileLayout ? "14px 18px 6px" : "8px 18px 0",
        color: theme.menuLightTextColor,
        fontSize: 11,
        fontWeight: "bold",
        lineHeight: "16px",
        whiteSpace: "nowrap",
        cursor: "default",
      })}
    >
      {label}
    </div>
  )
}
