import {
  type CSSProperties,
  type MouseEvent,
  type MouseEventHandler,
  memo,
  type ReactNode,
  useLayoutEffect,
  useRef,
} from "react"
import { platformFlags } from "../../platform/flags"
import { ignoreSecondClick } from "../../platform/ignore-second-click"
import { Icon, type IconName } from "../icons/icon"
import { COLOR_GRAY_4, COLOR_GRAY_8 } from "../style/colors"
import { classNames, cssClass } from "../style/css-class"
import { useFont } from "../style/font-context"
import type { StyleRecord } from "../style/style-record"
import type { Theme } from "../style/theme"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"
import { useSelectedAnnouncement } from "./announce"

export interface MenuItemProps {
  label?: ReactNode
  icon?: IconName | ReactNode
  /** Keeps the room of an icon, so that labels align. */
  withPlaceForIcon?: boolean
  /** Lighter text right after the label. */
  clarifyingText?: ReactNode
  /** A small upper-case label. */
  badge?: ReactNode
  /** The key combination, at the right. */
  shortcut?: ReactNode
  extra?: ReactNode
  /** A smaller line above. */
  pretext?: ReactNode
  /** A smaller line below. */
  subtext?: ReactNode
  /** Undefined: no check column; false: an empty one. */
  checked?: boolean
  blueDot?: boolean
  /** Makes the row a link that the browser follows. */
  href?: string
  disabled?: boolean
  onSelect?: () => void
  onMouseMove?: MouseEventHandler
  onMouseLeave?: MouseEventHandler
  onMouseDown?: MouseEventHandler
  className?: string
  style?: CSSProperties
  /** Stays visible below the scrolled entries. Such entries come last. */
  bottomSticky?: boolean
  /** Set by the list. */
  isSelected?: boolean
  /** Set by the list: the selected entry is read out, and scrolled into view. */
  isInKeyboardMode?: boolean
}

/** An entry of a menu or a sheet. */
export const MenuItem = Object.assign(memo(MenuRow), { componentType: "menuItem" as const })

function MenuRow(props: MenuItemProps) {
  const { label, icon, clarifyingText, badge, shortcut, extra, pretext, subtext, checked, blueDot } = props
  const { href, disabled = false, className = "menuItem", isSelected = false, isInKeyboardMode = false } = props
  const theme = useTheme()
  const font = useFont()
  const row = useRef<HTMLAnchorElement>(null)

  const isRead = isSelected && isInKeyboardMode
  useLayoutEffect(() => {
    if (isRead && row.current) scrollInMenu(row.current)
  }, [isRead])
  useSelectedAnnouncement(() => isRead && row.current)

  const choose = (event: MouseEvent<HTMLAnchorElement>) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1) return
    if (disabled || (props.onSelect && !href)) event.preventDefault()
    if (disabled) return event.stopPropagation()
    if (platformFlags.mobileLayout) flash(event.currentTarget, theme)
    props.onSelect?.()
    ignoreSecondClick()
  }

  const small = { ...ellipsis, color: light, fontSize: font.helpTextFontSize }
  return (
    <a
      ref={row}
      role={checked === undefined ? "menuitem" : "menuitemcheckbox"}
      aria-checked={checked}
      aria-disabled={disabled || undefined}
      href={href}
      draggable={false}
      className={`${classNames({
        menuItem: true,
        [className]: true,
        active: isSelected,
      })} ${cssClass(rowLook(theme, props))}`}
      style={props.style}
      onClick={choose}
      onMouseDown={event => {
        props.onMouseDown?.(event)
        // The focus stays in the editor or field that the menu belongs to.
        event.preventDefault()
      }}
      onMouseMove={props.onMouseMove}
      onMouseLeave={props.onMouseLeave}
    >
      {pretext && <div className={cssClass({ ...small, marginBottom: -6 })}>{pretext}</div>}
      <div
        className={cssClass({
          position: "relative",
          display: "flex",
          justifyContent: "space-between",
          alignItems: "center",
        })}
      >
        {checked !== undefined && (
          <Icon
            icon="check"
            pack="fas"
            size="xs"
            style={{ marginLeft: -16, marginRight: 4, opacity: checked ? 1 : 0 }}
          />
        )}
        {blueDot && (
          <span
            className={cssClass({
              position: "absolute",
              top: 9,
              left: checked === undefined ? -12 : -15,
              width: 7,
              height: 7,
              borderRadius: "50%",
              background: theme.accent,
            })}
          />
        )}
        <div className={cssClass({ ...ellipsis, flexGrow: 1, fontSize: platformFlags.mobileLayout ? 15 : null })}>
          {(icon || props.withPlaceForIcon) && (
            <span
              className={`menuItemIcon ${cssClass({ display: "inline-block", width: 18, marginRight: 6, textAlign: "center" })}`}
            >
              {typeof icon === "string" ? <Icon icon={icon as IconName} fixedWidth /> : icon}
            </span>
          )}
          {label}
          {clarifyingText && <span className={cssClass({ color: light, marginLeft: 2 })}> {clarifyingText}</span>}
          {badge && " "}
          {badge && <span className={cssClass(badgeLook)}>{badge}</span>}
        </div>
        {shortcut && !platformFlags.mobileLayout && (
          <span className={cssClass({ ...ellipsis, color: light, marginLeft: 16, minWidth: 22, flexShrink: 9999 })}>
            {shortcut}
          </span>
        )}
        {extra && <span className={cssClass({ marginLeft: 6, flexShrink: 0 })}>{extra}</span>}
      </div>
      {subtext && <div className={cssClass({ ...small, marginTop: -6 })}>{subtext}</div>}
    </a>
  )
}

/** Follows the row: its light text takes the strong colour while the row is highlighted. */
const light = "var(--menu-light-text)"

const ellipsis: StyleRecord = { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap", minWidth: 0 }

const badgeLook: StyleRecord = {
  // In a row that is too narrow it goes as a whole.
  display: "inline-block",
  verticalAlign: 1,
  marginLeft: 2,
  padding: 3,
  borderRadius: 3,
  background: COLOR_GRAY_4,
  color: COLOR_GRAY_8,
  fontSize: 10,
  lineHeight: 1,
  textTransform: "uppercase",
}

function rowLook(theme: Theme, { href, disabled, isSelected, checked }: MenuItemProps): StyleRecord {
  const { mobileLayout } = platformFlags
  return {
    display: "block",
    flexShrink: 0,
    textDecoration: "none",
    cursor: href ? "pointer" : "default",
    lineHeight: "24px",
    whiteSpace: "nowrap",
    userSelect: "none",
    paddingLeft: checked === undefined ? units(2) : units(3),
    paddingRight: 18,
    ...(mobileLayout && {
      paddingTop: units(2),
      paddingBottom: units(2),
      marginTop: -1,
      borderTop: `1px solid ${theme.menuSeparator}`,
      borderBottom: `1px solid ${theme.menuSeparator}`,
    }),
    "--menu-light-text": theme.menuLightTextColor,
    color: disabled ? theme.menuLightTextColor : theme.menuTextColor,
    // Themes with dark menus have no lighter text colour.
    opacity: disabled && theme.menuLightTextColor === theme.menuTextColor ? 0.5 : null,
    ...(isSelected && {
      color: theme.menuSelectedTextColor,
      background: theme.menuSelectedBackground,
      "--menu-light-text": theme.menuSelectedTextColor,
    }),
    "&:hover": { textDecoration: "none" },
  }
}

/** Shows a row at the nearest edge of its list, without moving the page. */
function scrollInMenu(row: HTMLElement): void {
  const list = row.parentElement
  if (!list?.classList.contains("menu")) return
  const above = list.getBoundingClientRect().top + list.clientTop - row.getBoundingClientRect().top
  const below =
    row.getBoundingClientRect().bottom - (list.getBoundingClientRect().top + list.clientTop + list.clientHeight)
  if (above > 0) list.scrollTop -= above
  else if (below > 0) list.scrollTop += below
}

function flash(row: HTMLElement, theme: Theme): void {
  row.style.color = theme.menuSelectedTextColor
  row.style.background = theme.menuSelectedBackground
  setTimeout(() => {
    row.style.color = theme.menuTextColor
    row.style.background = "inherit"
  }, 500)
}
