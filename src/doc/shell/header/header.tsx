import { memo, type ReactNode, useMemo } from "react"
import { uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { useIsWiderThan } from "../../../org/kit/hooks/use-is-wider-than"
import { Icon } from "../../../org/kit/icons/icon"
import { MenuButton } from "../../../org/kit/menus/menu-button"
import { ToggleSwitch } from "../../../org/kit/primitives/toggle-switch"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { HEADER_HEIGHT, SMALL_SCREEN } from "../../../org/kit/style/units"
import { pageGlobals } from "../../../org/platform/page-globals"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { shouldShowCompletedProjects, toggleCompletedVisibility } from "../../commands/completion"
import { navigateBackward, navigateForward } from "../../commands/location"
import { Breadcrumbs } from "../../ui/breadcrumbs"
import { leftBarOffset } from "../left-bar-offset"

declare module "../../../metal/keys" {
  interface SlotProps {
    "header:left-bar-toggle": Record<never, never>
    "header:search": { currentItem: Item }
    "header:controls": { currentItem: Item; pieces: (() => ReactNode)[] }
    "header:star": Record<never, never>
    "header:cta": Record<never, never>
  }
}

/** A press on a button leaves the caret in the text. */
const keepFocus = (event: React.MouseEvent) => event.preventDefault()

/** The bar at the top: back, forward, the path to the zoomed item, and what features add. */
export function Header() {
  const theme = useTheme()
  const currentItem = useAppStateSelector(state => state?.currentItem)
  const revealsCompleted = useAppStateSelector(
    state => Boolean(state?.searchQuery) && !state!.showCompleted && shouldShowCompletedProjects(),
  )
  const isWide = useIsWiderThan(530)
  const left = leftBarOffset()
  const className = useMemo(() => headerClass(theme, left), [theme, left])
  if (!currentItem) return null
  return (
    <header className={`header ${className}`}>
      {uiDecorators("header:left-bar-toggle")}
      <BackForwardButtons />
      <Breadcrumbs currentItem={currentItem} version={currentItem.version} />
      {uiDecorators("header:search", null, { currentItem })}
      {uiDecorators("header:controls", drawPieces, { currentItem, pieces: [] })}
      {!currentItem.isMainDocumentRoot && uiDecorators("header:star")}
      {isWide && !revealsCompleted && <ShowCompletedButton />}
      {uiDecorators("header:cta")}
    </header>
  )
}

const headerClass = (theme: Theme, left: number) =>
  cssClass({
    position: "fixed",
    top: 0,
    left,
    right: 0,
    zIndex: 3,
    display: "flex",
    alignItems: "center",
    boxSizing: "border-box",
    height: HEADER_HEIGHT,
    minWidth: 320,
    padding: "0 8px",
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: SYSTEM_FONT.uiFontSize,
    backgroundColor: theme.headerBackground,
    borderBottom: pageGlobals.IS_GUIDE_MODE ? "none" : theme.headerBorder,
    userSelect: "none",
    transition: "left .25s",
    "@media print": { display: "none" },
  })

const BackForwardButtons = memo(function Buttons() {
  const theme = useTheme()
  const canNavigateBackward = useAppStateSelector(state => state?.canNavigateBackward ?? false)
  const canNavigateForward = useAppStateSelector(state => state?.canNavigateForward ?? false)
  // Some themes' colour for what is disabled stands out on their dark header.
  const look = (isOn: boolean) => ({
    color: theme.headerButtonColor,
    cursor: isOn ? "pointer" : "default",
    opacity: isOn ? 1 : 0.35,
  })
  return (
    <>
      <IconButton
        label="Back"
        disabled={!canNavigateBackward}
        style={look(canNavigateBackward)}
        onMouseDown={keepFocus}
        onClick={navigateBackward}
      >
        <Icon icon="chevron-left" size="lg" />
      </IconButton>
      <IconButton
        label="Forward"
        disabled={!canNavigateForward}
        style={{ ...look(canNavigateForward), [SMALL_SCREEN]: { display: "none" } }}
        onMouseDown={keepFocus}
        onClick={navigateForward}
      >
        <Icon icon="chevron-right" size="lg" />
      </IconButton>
    </>
  )
})

const ShowCompletedButton = memo(function CompletedSwitch() {
  const theme = useTheme()
  const showCompleted = useAppStateSelector(state => state?.showCompleted ?? true)
  const toggle = () => void toggleCompletedVisibility()
  return (
    <MenuButton
      actOnHover
      label="Show completed"
      button={
        <IconButton
          onMouseDown={keepFocus}
          style={{ color: showCompleted ? theme.headerButtonColorOn : theme.headerButtonColor }}
          onClick={toggle}
        >
          <Icon icon="check" size="lg" />
        </IconButton>
      }
    >
      <div
        className={cssClass({
          display: "flex",
          alignItems: "center",
          gap: 12,
          padding: "8px 16px",
          whiteSpace: "nowrap",
          color: theme.menuTextColor,
          cursor: "pointer",
        })}
        onMouseDown={event => event.preventDefault()}
        onClick={toggle}
      >
        Show completed
        <ToggleSwitch on={showCompleted} />
      </div>
    </MenuButton>
  )
})
