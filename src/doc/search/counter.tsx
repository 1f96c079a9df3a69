import type { CSSProperties, MouseEventHandler, PropsWithChildren } from "react"
import { ioc } from "../../metal/registries"
import { keepFocus } from "../../org/kit/controls/keep-focus"
import { Spinner } from "../../org/kit/primitives/spinner"
import { ToggleSwitch } from "../../org/kit/primitives/toggle-switch"
import { cssClass } from "../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../org/kit/style/font-metrics"
import { useTheme } from "../../org/kit/style/theme-context"
import { units } from "../../org/kit/style/units"
import { platformFlags } from "../../org/platform/flags"
import type { SearchCounterApi } from "../../org/ports/search"
import { useAppStateSelector } from "../../org/state/react-bindings"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import { toggleCompletedVisibility } from "../commands/completion"
import { getActiveSearchQuery, isTreeSearchInProgress } from "./tree/active-search"

/** How many items match. An item and its mirrors count once. */
export class SearchCounter implements SearchCounterApi {
  private readonly all = new Set<string>()
  private readonly done = new Set<string>()
  /** Items made since the search. They are still being written, so they are tested whenever the number is asked for. */
  private created: Reference[] = []

  addCreated(item: Item): void {
    this.created.push(item.projectReference)
  }

  /** Whether the item was made since the search, or lies in something that was. */
  isNew(item: Item): boolean {
    return this.created.some(reference => reference.getItem()?.isAncestor(item))
  }

  add(item: Item): void {
    const { id } = item.toDestination()
    this.all.add(id)
    if (isWithinCompleted(item)) this.done.add(id)
    else this.done.delete(id)
  }

  delete(item: Item): void {
    const { id } = item.toDestination()
    this.all.delete(id)
    this.done.delete(id)
  }

  /** Deleted items keep their marks, by which they are counted again when they come back. */
  deleteSubtree(top: Item): void {
    forEachMarkedMatch(top, item => this.delete(item))
  }

  addSubtree(top: Item): void {
    forEachMarkedMatch(top, item => getActiveSearchQuery()?.matches(item).matches && this.add(item))
  }

  clear(): void {
    this.all.clear()
    this.done.clear()
    this.created = []
  }

  total(): number {
    return this.all.size + this.createdMatches().length
  }

  completed(): number {
    return this.done.size + this.createdMatches().filter(isWithinCompleted).length
  }

  private createdMatches(): Item[] {
    const query = getActiveSearchQuery()
    const items = new Set(this.created.flatMap(reference => reference.getItem()?.toDestination() ?? []))
    return [...items].filter(item => !this.all.has(item.id) && query?.matches(item).matches)
  }
}

interface CounterProps {
  style?: CSSProperties
  hideCompleted: boolean
}

/** The number of matches, at the bottom of the window. It is drawn with the page, which a search draws at its end. */
export const SearchCounterView = (props: CounterProps) => (
  // A screen reader reads what comes into a region that it knows already.
  <div role="status">
    <Counter {...props} />
  </div>
)

function Counter({ style, hideCompleted }: CounterProps) {
  const showsKeyboard = useAppStateSelector(state => Boolean(state?.mobileKeyboardShowingFor))
  const showCompleted = useAppStateSelector(state => state?.showCompleted ?? true)
  const query = getActiveSearchQuery()
  if (!query || showsKeyboard) return null
  if (isTreeSearchInProgress()) {
    return (
      <SearchCounterPill style={style}>
        <span> Still searching </span>
        <Spinner size={16} />
      </SearchCounterPill>
    )
  }
  const total = ioc("search:counter").total()
  const completed = hideCompleted || query.shouldRevealMatchingCompletedItems() ? 0 : ioc("search:counter").completed()
  return (
    <SearchCounterPill style={style}>
      <span>{`${total} matching node${total === 1 ? "." : "s."}`}</span>
      {completed > 0 && (
        <div className={completedClass} onMouseDown={keepFocus} onClick={toggleCompleted}>
          <ToggleSwitch
            className="complete-toggle"
            label="Show completed"
            on={showCompleted}
            onClick={toggleCompleted}
          />
          {completed} completed
        </div>
      )}
    </SearchCounterPill>
  )
}

interface PillProps {
  style?: CSSProperties | undefined
  onClick?: MouseEventHandler
}

export function SearchCounterPill({ style, onClick, children }: PropsWithChildren<PillProps>) {
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  const isOffline = useAppStateSelector(state => Boolean(state?.isOffline))
  const pillClass = cssClass({
    position: "fixed",
    // On a desktop the offline notice stands along the window's lower edge.
    bottom: units(mobileLayout ? 11 : isOffline ? 6 : 2),
    zIndex: 2,
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    gap: units(1),
    boxSizing: "content-box",
    height: units(3),
    minWidth: units(30),
    padding: `${units(0.5)}px ${units(4)}px`,
    // A phone has hardly room for both numbers, and its page isn't in the middle of the window.
    ...(mobileLayout && { left: "50%", paddingInline: units(1.5), transform: "translateX(-50%)" }),
    overflow: "hidden",
    borderRadius: units(2),
    background: theme.gray7,
    color: theme.gray3,
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: SYSTEM_FONT.uiFontSize,
    whiteSpace: "nowrap",
    userSelect: "none",
  })
  return (
    <div className={centreClass}>
      <div className={`matching-node ${pillClass}`} style={style} onClick={onClick}>
        {children}
      </div>
    </div>
  )
}

const centreClass = cssClass({ display: "flex", justifyContent: "center", "@media print": { display: "none" } })
const completedClass = cssClass({ display: "flex", alignItems: "center", gap: units(1), cursor: "pointer" })

/** The switch takes keys, and the row around it takes clicks on its label. */
function toggleCompleted(event: React.MouseEvent) {
  event.stopPropagation()
  void toggleCompletedVisibility()
}

function forEachMarkedMatch(top: Item, visit: (item: Item) => void) {
  top.forEachItemInSubtree(item => {
    if (item.searchResult.matches) visit(item)
    // Mirrors that lie in each other have no end.
    return item.identity.mirroringMetadata !== undefined && !item.search_result
  })
}

function isWithinCompleted(item: Item): boolean {
  for (let each: Item | null = item; each; each = each.parent) if (each.isCompleted) return true
  return false
}
