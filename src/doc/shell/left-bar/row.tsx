import { type KeyboardEvent, type MouseEvent, memo, type ReactNode, useLayoutEffect, useRef } from "react"
import { keepWriting } from "../../../editor/content"
import { clickByKey } from "../../../org/kit/controls/click-by-key"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { Icon } from "../../../org/kit/icons/icon"
import { classNames, cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import type { Item } from "../../classes/item"
import { shownName } from "../../classes/shown-text"
import { createNewProjectReference } from "../../commands/items"
import { zoomTo } from "../../commands/zoom"
import { expandArrowIcon } from "../../ui/item/expand-button"
import { changeOutline } from "../../undo/change-outline"
import type { FilesListProps } from "./files-list"
import { type LeftBarRowRecord, takesChildren } from "./flatten-rows"
import { closeOnTouchLayout, rerender } from "./modes"
import { dragWhenPulled, INDENT, offerDropPosition } from "./row-drag"

const { mobileLayout } = platformFlags
export const ROW_HEIGHT = mobileLayout ? 44 : 32

/** The bar clips what reaches beyond its edges. */
export const innerFocusRing: StyleRecord = {
  "&:focus-visible": { ...(focusRing["&:focus-visible"] as StyleRecord), outlineOffset: -2 },
}

interface RowProps extends Pick<FilesListProps, "RightHoverContent"> {
  row: LeftBarRowRecord
  version: number
  isHighlighted: boolean
  refusesDrop: boolean
  /** It can't be dragged, and nothing can be dropped beside it. */
  isFixed: boolean
  before: ReactNode
}

/** A page in a tree of the bar. */
export const LeftBarRow = memo(function PageRow(props: RowProps) {
  const { row, isHighlighted, refusesDrop, isFixed, RightHoverContent } = props
  const { location, item, depth, isExpanded, noChildren, context } = row
  const name = useNameInLeftBar(item) || (item.isMainDocumentRoot ? "Home" : "Untitled")
  const wasDragged = useRef(false)
  const isSearch = location.hasSearch()
  const canExpand = !isSearch && item.isDisplayable() && (!noChildren || takesChildren(item))

  const setExpanded = (expanded: boolean) => {
    item.projectTreeOrThrow.setExpandedForProjectIds([item.id], expanded, context)
    rerender()
  }
  const clickArrow = (event: MouseEvent) => {
    event.stopPropagation()
    setExpanded(!isExpanded)
  }
  const press = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault()
    wasDragged.current = false
    if (!isFixed && !mobileLayout) dragWhenPulled(event, item, () => (wasDragged.current = true))
  }
  const click = (event: MouseEvent) => {
    // A drag that ends where it began is followed by a click.
    if (wasDragged.current && event.detail > 0) return
    closeOnTouchLayout()
    location.navigate()
  }
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    clickByKey(event)
    if (canExpand && (event.key === "ArrowRight" || event.key === "ArrowLeft")) setExpanded(event.key === "ArrowRight")
  }
  const follow = mobileLayout || isSearch ? undefined : (event: MouseEvent) => offerDropPosition(event, row, isFixed)

  return (
    <div
      role="treeitem"
      tabIndex={0}
      // Without a label, a screen reader would also read the names of the row's buttons. The blank at its end keeps ad
      // blockers from hiding an item that is called "Ads".
      aria-label={isSearch ? `${location.getSearchString()} in ${name}` : `${name} `}
      aria-level={depth + 1}
      aria-expanded={canExpand ? isExpanded : undefined}
      aria-selected={isHighlighted}
      className={classNames({
        leftBarRow: true,
        isHighlighted,
        isCompleted: item.isCompleted,
        noChildren,
        refusesDrop,
        hasPieces: props.before,
      })}
      style={{ paddingLeft: INDENT * (mobileLayout ? depth : depth + 1) }}
      onClick={click}
      onKeyDown={pressKey}
      onMouseDown={press}
      onMouseEnter={follow}
      onMouseMove={follow}
    >
      {props.before}
      {canExpand ? (
        // The arrow keys do the same.
        <span className={isExpanded ? "leftBarArrow expanded" : "leftBarArrow"} aria-hidden onClick={clickArrow}>
          {expandArrowIcon}
        </span>
      ) : (
        <span className="leftBarIcon">{isSearch && <Icon icon="search" size="sm" />}</span>
      )}
      <span className="leftBarName" dir="auto">
        {isSearch ? location.getSearchString() : name}
        {isSearch && <small> in {name}</small>}
      </span>
      {RightHoverContent && (
        <div className="leftBarActions">
          <RightHoverContent location={location} depth={depth} />
        </div>
      )}
    </div>
  )
}, showsTheSame)

/** Records are made anew with every render. Location and context are part of the row's key. */
function showsTheSame(old: RowProps, props: RowProps): boolean {
  const [a, b] = [old.row, props.row]
  if (a.item !== b.item || a.depth !== b.depth || a.isExpanded !== b.isExpanded || a.noChildren !== b.noChildren) {
    return false
  }
  for (const key in props)
    if (key !== "row" && props[key as keyof RowProps] !== old[key as keyof RowProps]) return false
  return true
}

/** An item may stand in several sections. */
const rowCounts = new WeakMap<Item, number>()

/** Mirrors and backlinks keep their names up to date only while they are told that they are shown. */
function useNameInLeftBar(item: Item): string {
  const redraw = useRedraw()
  const name = useRef("")
  name.current = shownName(item)
  useLayoutEffect(() => {
    const count = (change: number) => {
      const rows = (rowCounts.get(item) ?? 0) + change
      rowCounts.set(item, rows)
      item.inLeftBarLocation = rows > 0
    }
    count(1)
    if (shownName(item) !== name.current) redraw()
    return () => count(-1)
  }, [item, redraw])
  return name.current.trim()
}

/** Stands under an expanded page that has no children. */
export function NewNodeRow({ item, depth }: { item: Item; depth: number }) {
  return (
    <button
      type="button"
      role="treeitem"
      aria-level={depth + 2}
      className="leftBarRow newNode"
      style={{ paddingLeft: INDENT * (depth + 3) }}
      onMouseDown={keepWriting}
      onClick={() => openNewPage(item, 0)}
    >
      <Icon icon="plus" size="sm" /> New node
    </button>
  )
}

export function openNewPage(parent: Item, priority: number): void {
  closeOnTouchLayout()
  // The new page's row may stand where the button was, and a click on it would add a child.
  ignoreSecondClick()
  const created = changeOutline(() => createNewProjectReference(parent.projectReference, priority))
  if (created) void zoomTo(created)
}

const classes = new WeakMap<Theme, string>()

/** One class on the list styles all of its rows. */
export function rowsClass(theme: Theme): string {
  if (!classes.has(theme)) classes.set(theme, cssClass(rowsLook(theme)))
  return classes.get(theme)!
}

const rowsLook = (theme: Theme): StyleRecord => ({
  "> .leftBarRow": {
    all: "unset",
    display: "flex",
    alignItems: "center",
    boxSizing: "border-box",
    width: "100%",
    height: ROW_HEIGHT,
    paddingRight: 8,
    whiteSpace: "nowrap",
    color: theme.gray3,
    cursor: "pointer",
    ...innerFocusRing,
    // Only where a feature has put something before the arrow: each positioned row makes every keystroke dearer.
    "&.hasPieces": { position: "relative" },
    ...(!mobileLayout && { "&:hover": { backgroundColor: theme.gray6 } }),
    "&.isHighlighted": { fontWeight: 600, color: theme.gray2 },
    "&.isCompleted > .leftBarName": { color: theme.completedTextColor, textDecoration: "line-through" },
    "&.refusesDrop": { opacity: 0.3 },
    "&.newNode": { gap: 4 },
  },
  ".leftBarArrow, .leftBarIcon": {
    display: "flex",
    flex: "none",
    alignItems: "center",
    justifyContent: "center",
    width: mobileLayout ? 36 : 20,
    height: "100%",
  },
  ".leftBarArrow": arrowShade(theme, 45, 100),
  ".isHighlighted > .leftBarArrow": arrowShade(theme, 65, 100),
  ".noChildren > .leftBarArrow": arrowShade(theme, 15, 45),
  ".noChildren.isHighlighted > .leftBarArrow": arrowShade(theme, 20, 65),
  ".leftBarName": {
    flex: "1 1 0",
    minWidth: 0,
    overflow: "hidden",
    textAlign: "left",
    textOverflow: "ellipsis",
    lineHeight: `${ROW_HEIGHT}px`,
    "> small": { fontSize: "0.85em", fontWeight: "normal", color: theme.gray4 },
  },
  ...(!mobileLayout && { ".leftBarRow:not(:hover, :focus-within) > .leftBarActions": { display: "none" } }),
})

/** By colour, since an element with an opacity is a layer of its own. */
function arrowShade(theme: Theme, percent: number, hoveredPercent: number): StyleRecord {
  const shade = (share: number) => `color-mix(in srgb, ${theme.gray1} ${share}%, transparent)`
  return { color: shade(percent), "&:hover": { color: shade(hoveredPercent) } }
}
