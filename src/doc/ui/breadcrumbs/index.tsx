import { type CSSProperties, memo, useLayoutEffect, useRef } from "react"
import { flushSync } from "react-dom"
import { getCurrentlyFocusedContent } from "../../../editor/content"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { Icon } from "../../../org/kit/icons/icon"
import { MenuButton } from "../../../org/kit/menus/menu-button"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { useTheme } from "../../../org/kit/style/theme-context"
import { layoutLeft } from "../../../org/platform/layout-left"
import { guides } from "../../../org/ports/guides"
import { search } from "../../../org/ports/search"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { measureTextWidth } from "../../../org/util/measure-text-width"
import type { Item } from "../../classes/item"
import { labelOf, shownName } from "../../classes/shown-text"
import { zoomTo } from "../../commands/zoom"
import { type Crumb, type CrumbSizes, defaultSizes, groupCrumbs, layOutCrumbs, type ThreeDotPosition } from "./layout"

export interface BreadcrumbsProps {
  currentItem: Item
  /** A changed item has another version, which draws the row again. */
  version?: number
  showHome?: boolean
  /** Ends the row with the item's parent. */
  hideCurrent?: boolean
  sizes?: Partial<CrumbSizes>
  threeDotPosition?: ThreeDotPosition
  /** In place of the home icon. */
  homeText?: string
  itemsDisabled?: boolean
  maxWidth?: number
  showLastSeparator?: boolean
  /** In place of the header's colours. */
  customCSSColorStyles?: { notCurrentItemColor?: string; separatorItemColor?: string }
  onBreadcrumbClick?(event: React.MouseEvent): void
  style?: CSSProperties
}

/** For a path beside other text, which has less room than the one in the header. */
export const smallPath = { homeText: "Home", threeDotPosition: "left", sizes: { minItemWidth: 80 } } as const

type Space = Pick<DOMRect, "left" | "width">

/** Between a menu of folded names and the window's edge. */
const MENU_MARGIN = 48
const FONT = `${SYSTEM_FONT.uiFontSize} ${SYSTEM_FONT.fontFamily}`

// It takes all the room there is, however short the path: the layout fits the path into what it measures.
const rowClass = cssClass({
  display: "flex",
  flex: "1 1 0",
  minWidth: 0,
  overflow: "hidden",
  alignItems: "center",
  fontFamily: SYSTEM_FONT.fontFamily,
  fontSize: SYSTEM_FONT.uiFontSize,
  lineHeight: "48px",
})

/** The room that an item's path had when it was last drawn: mostly it is still the same. */
const formerSpaces = new WeakMap<Item, Space>()

/** Each draws its path anew if that no longer fits. */
const refits = new WeakMap<Element, (space: Space) => void>()
let observer: ResizeObserver | undefined

/**
 * A page may show many paths, so all are measured before any is drawn: else each would lay the page out again. The
 * observer reports before the first paint too. Measuring in an effect would do so while the page's rows are still empty.
 */
function observe(element: Element, refit: (space: Space) => void): () => void {
  observer ??= new ResizeObserver(entries => {
    const measured = entries.map(({ target, contentRect }) => ({
      refit: refits.get(target)!,
      space: { left: layoutLeft(target as HTMLElement), width: contentRect.width },
    }))
    // Drawn at once, or the paths would show for a moment as they were before.
    flushSync(() => {
      for (const { refit, space } of measured) refit(space)
    })
  })
  refits.set(element, refit)
  observer.observe(element)
  return () => observer!.unobserve(element)
}

/** For a path on a row that isn't drawn again when the item moves or one above it is renamed. */
export function useNamesAbove(item: Item | null | undefined): void {
  useAppStateSelector(() => item?.getAncestors().reduce((path, { id, name }) => path + id + name, ""))
}

/** The path from the top of the outline to an item. A click on a crumb zooms there. */
export function Breadcrumbs(props: BreadcrumbsProps) {
  const { currentItem, showHome = true, hideCurrent = false, threeDotPosition = "middle", maxWidth, style } = props
  const sizes = { ...defaultSizes, ...props.sizes }
  const row = useRef<HTMLElement>(null)
  const redraw = useRedraw()
  const spaces = useRef(new Map<boolean, Space>())
  const refit = useRef<(space: Space) => void>(null)
  const isHome = currentItem.isMainDocumentRoot
  const trail = useZoomTrail(currentItem)

  // A row that is observed anew always reports: the width that is known of the other kind of page may be older than the
  // window's.
  useLayoutEffect(() => observe(row.current!, space => refit.current!(space)), [isHome])

  const ancestors = currentItem.getAncestors().reverse()
  const isHomeOnly = ancestors.length === 0 && showHome
  const path = ancestors.slice(showHome ? 0 : 1)
  if (!hideCurrent) path.push(currentItem)
  const named = path.map(item => ({ item, width: measureTextWidth(crumbText(item, props.homeText), FONT) || 16 }))
  const layOut = (width: number) => layOutCrumbs(named, maxWidth ?? width, trail, threeDotPosition, sizes)
  // The header has more buttons on a zoomed page than at home, and would draw the path twice at each zoom if it didn't
  // start from the width that the last such page had.
  const known = spaces.current.get(isHome) ?? formerSpaces.get(currentItem) ?? spaces.current.get(!isHome)
  const { left, width } = known ?? { left: 0, width: window.innerWidth }
  const crumbs = layOut(width)
  const runs = groupCrumbs(crumbs, sizes)
  refit.current = space => {
    spaces.current.set(isHome, space)
    formerSpaces.set(currentItem, space)
    const isOutdated = layOut(space.width).some(
      ({ group, truncatedWidth }, index) =>
        group !== crumbs[index]!.group ||
        truncatedWidth !== crumbs[index]!.truncatedWidth ||
        (group === "collapsed" && left !== space.left),
    )
    if (isOutdated) redraw()
  }

  const { notCurrentItemColor, separatorItemColor } = props.customCSSColorStyles ?? {}

  const draw = (crumb: Crumb, isLast: boolean, inMenu = false) => {
    const isCurrent = crumb.item.id === currentItem.id
    const isDisabled = props.itemsDisabled || (isHomeOnly && crumb.item.isMainDocumentRoot)
    return (
      <CrumbLink
        key={crumb.item.id}
        item={crumb.item}
        text={crumbText(crumb.item, props.homeText)}
        isHome={crumb.item.isMainDocumentRoot && !crumbText(crumb.item, props.homeText)}
        isCurrent={isCurrent}
        isBold={isCurrent && crumb.item.displayType === "board"}
        isInert={Boolean(isDisabled) && !(crumb.item.isMainDocumentRoot && search.isSearchActive())}
        truncatedWidth={crumb.truncatedWidth}
        inMenu={inMenu}
        hasSeparator={!inMenu && !isCurrent && !(hideCurrent && isLast && !props.showLastSeparator)}
        color={notCurrentItemColor}
        separatorColor={separatorItemColor}
        onClick={props.onBreadcrumbClick}
      />
    )
  }
  return (
    <nav ref={row} className={`breadcrumbs ${rowClass}`} style={style} aria-label="Path">
      {runs.map(({ leftOffset, crumbs }) =>
        crumbs[0]!.group === "collapsed" ? (
          <span key={leftOffset} className={cssClass({ display: "flex", alignItems: "center", flexShrink: 0 })}>
            <MenuButton
              actOnHover
              button={<FoldedButton />}
              label="More of the path"
              maxWidth={`calc(100vw - ${Math.round(leftOffset + left) + MENU_MARGIN}px)`}
            >
              {crumbs.map(crumb => draw(crumb, false, true))}
            </MenuButton>
            <Separator color={separatorItemColor} />
          </span>
        ) : (
          crumbs.map((crumb, index) => draw(crumb, index === crumbs.length - 1))
        ),
      )}
    </nav>
  )
}

/** The items that the user zoomed through on the way to where he is. They fold away last. */
function useZoomTrail(currentItem: Item): Item[] {
  const trail = useRef<Item[]>([])
  if (trail.current.at(-1)?.id !== currentItem.id) {
    const above = new Set(currentItem.getAncestors().map(item => item.id))
    trail.current = [...trail.current.filter(item => above.has(item.id)), currentItem]
  }
  return trail.current
}

/** Empty for the home icon. */
function crumbText(item: Item, homeText?: string): string {
  if (!item.isMainDocumentRoot) return labelOf(item)
  return item.projectTree?.isShared() ? shownName(item) : (homeText ?? "")
}

function FoldedButton() {
  const theme = useTheme()
  return (
    <span
      className={cssClass({
        display: "flex",
        alignItems: "center",
        justifyContent: "center",
        width: 24,
        height: 24,
        margin: "0 3px",
        borderRadius: "50%",
        cursor: "pointer",
        color: theme.headerTextColor,
        "&:hover": { backgroundColor: theme.headerButtonBackgroundHover },
      })}
    >
      …
    </span>
  )
}

function Separator({ color }: { color?: string }) {
  const theme = useTheme()
  return (
    <svg
      viewBox="0 0 5 8"
      width="5"
      height="8"
      aria-hidden
      className={cssClass({ flexShrink: 0, color: color ?? theme.headerLightTextColor })}
    >
      <path d="m1 1 3 3-3 3" fill="none" stroke="currentColor" strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  )
}

interface CrumbLinkProps {
  item: Item
  text: string
  isHome: boolean
  isCurrent: boolean
  isBold: boolean
  isInert: boolean
  inMenu: boolean
  hasSeparator: boolean
  truncatedWidth: number | undefined
  color: string | undefined
  separatorColor: string | undefined
  onClick: ((event: React.MouseEvent) => void) | undefined
}

const CrumbLink = memo(function Link(props: CrumbLinkProps) {
  const { item, text, isHome, isCurrent, isInert, inMenu, truncatedWidth } = props
  const theme = useTheme()
  const colors = inMenu
    ? { usual: theme.menuTextColor, hovered: theme.menuTextColor }
    : { usual: props.color ?? theme.headerTextColor, hovered: props.color ?? theme.headerBreadcrumbHoverColor }
  const className = cssClass({
    display: "block",
    flexShrink: 0,
    overflow: "hidden",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    padding: "0 12px",
    ...(isHome && { display: "flex", alignItems: "center", height: "1lh" }),
    ...(inMenu && { lineHeight: "24px" }),
    color: isCurrent ? theme.headerBreadcrumbCurrentColor : colors.usual,
    fontWeight: props.isBold ? "bold" : "normal",
    cursor: isInert ? "default" : "pointer",
    "&:hover": {
      color: isInert ? undefined : colors.hovered,
      textDecoration: "none",
      ...(inMenu && { backgroundColor: theme.headerButtonBackgroundHover }),
    },
    "&:focus-visible": { ...(focusRing["&:focus-visible"] as StyleRecord), outlineOffset: -4, borderRadius: 6 },
  })
  const content = isHome ? <Icon icon="home-alt" size="lg" title="Home" /> : text
  const attributes = {
    className: `${className} data-hj-suppress${isHome ? " homeButton" : ""}`,
    style: truncatedWidth === undefined ? undefined : { maxWidth: truncatedWidth },
    "aria-current": isCurrent ? ("page" as const) : undefined,
  }
  return (
    <>
      {isInert ? (
        // Whoever clicks twice has come to the page by the first click, and may be writing there.
        <span {...attributes} onMouseDown={event => getCurrentlyFocusedContent() && keepFocus(event)}>
          {content}
        </span>
      ) : (
        <a
          {...attributes}
          href={item.url}
          onMouseDown={keepFocus}
          onClick={event => {
            zoom(event, item)
            props.onClick?.(event)
          }}
          // The middle button's click.
          onAuxClick={event => event.button === 1 && props.onClick?.(event)}
        >
          {content}
        </a>
      )}
      {props.hasSeparator && <Separator color={props.separatorColor} />}
    </>
  )
})

function zoom(event: React.MouseEvent, item: Item) {
  // With these keys a browser opens the link elsewhere.
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
  event.preventDefault()
  if (!item.projectTree?.isInTree(item)) return
  window.focus()
  search.exitSearch()
  void zoomTo(item.projectReference).then(() => guides.fireTrackerEvent("zoomedOut"))
  window.scrollTo(0, 0)
}
