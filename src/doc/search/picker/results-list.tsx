import { memo, type ReactNode, useEffect, useInsertionEffect, useLayoutEffect, useMemo, useRef, useState } from "react"
import { FlyoutAlign } from "../../../org/kit/layers/flyout"
import { MenuItem, type MenuItemProps } from "../../../org/kit/menus/menu-item"
import { MenuList, type MenuListHandle } from "../../../org/kit/menus/menu-list"
import { cssClass } from "../../../org/kit/style/css-class"
import { isForInputMethod } from "../../../org/platform/input-method"
import { listen } from "../../../org/platform/listen"
import type { Item } from "../../classes/item"
import { labelOf } from "../../classes/shown-text"
import { Breadcrumbs, smallPath } from "../../ui/breadcrumbs"
import { useSearch } from "../index/use-search"
import { NotesLocation, type PickerLocation } from "./recent-locations"

interface Props {
  filter: string
  onSelect(item: Item): void
  /** Whether a result is listed. */
  accepts(item: Item): boolean
  /** Entries that follow the results. */
  children?: ReactNode
  /** Shows five results and an entry "More results". Otherwise more are loaded as the list is scrolled. */
  manualMore?: boolean
  maxHeight?: number | string
}

const FIRST_RESULTS = 5

/** The items of the whole outline that match a filter, as a menu that takes its keys wherever the focus is. */
export function LocationResultsList({ filter, onSelect, accepts, children, manualMore, maxHeight = 180 }: Props) {
  const query = filter.trim()
  const [entries, loadMore, isCurrent] = useSearch(query)
  const list = useRef<MenuListHandle>(null)
  useChoiceAfterSearch(list, query, query === "" || isCurrent)

  const [more, setMore] = useState({ query, count: FIRST_RESULTS, selected: 0 })
  if (more.query !== query) setMore({ query, count: FIRST_RESULTS, selected: 0 })
  const results = (query ? entries : []).flatMap(entry => {
    const item = entry.location.toItem()
    return item && accepts(item) ? { entry, item } : []
  })
  const shown = manualMore ? results.slice(0, more.count) : results
  const showMore = () => {
    setMore({ query, count: results.length, selected: shown.length })
    loadMore()
  }

  // Each letter starts a search: the text stays until one finds something, or it would flicker.
  const foundNothing = useRef(false)
  foundNothing.current = query !== "" && !results.length && (isCurrent || foundNothing.current)

  return (
    <div className={cssClass(listLook)}>
      <div role="status">{foundNothing.current && <div className="noLocations">No matching locations found</div>}</div>
      <MenuList
        ref={list}
        cyclicNavigation
        stopKeydownEventPropagation
        initialSelect={more.selected}
        align={FlyoutAlign.None}
        maxWidth="none"
        maxHeight={maxHeight}
        loadMore={manualMore ? undefined : loadMore}
      >
        {shown.map(({ entry, item }) => (
          <LocationMenuItem
            key={entry.location.uniqueId}
            location={item}
            markup={entry.name}
            onSelect={() => onSelect(item)}
          />
        ))}
        {shown.length < results.length && <MenuItem label="More results" icon="ellipsis-h" onSelect={showMore} />}
        {children}
      </MenuList>
    </div>
  )
}

const listLook = {
  "& .flyout.menu": {
    position: "static",
    margin: 0,
    padding: 0,
    border: "none",
    borderRadius: 0,
    boxShadow: "none",
    transform: "none",
    "&:empty": { display: "none" },
  },
  "& .noLocations": { padding: "0 16px", lineHeight: "32px", opacity: 0.6 },
}

/** Enter chooses from the results for the text as it is now. If they aren't there yet, the choice waits for them. */
function useChoiceAfterSearch(list: React.RefObject<MenuListHandle | null>, query: string, isCurrent: boolean) {
  const [enteredAt, setEnteredAt] = useState<string>()
  if (enteredAt !== undefined && enteredAt !== query) setEnteredAt(undefined)
  const awaited = useRef<string>(undefined)
  awaited.current = isCurrent ? undefined : query

  // Insertion effects run before the layout effect in which the menu starts to listen, so this listener comes first.
  useInsertionEffect(() => {
    const keydown = (event: KeyboardEvent) => {
      if (awaited.current === undefined || isForInputMethod(event) || event.ctrlKey) return
      if (event.key !== "Enter" && event.key !== "Tab") return
      event.preventDefault()
      event.stopImmediatePropagation()
      setEnteredAt(awaited.current)
    }
    return listen(window, { keydown }, { capture: true })
  }, [])

  const isDue = enteredAt === query && isCurrent
  useEffect(() => {
    if (!isDue) return
    // A choice draws the page, which it can't while React runs effects.
    const timer = setTimeout(() => {
      setEnteredAt(undefined)
      list.current?.select()
    })
    return () => clearTimeout(timer)
  }, [isDue, list])
}

interface EntryProps extends MenuItemProps {
  location: PickerLocation
  /** The name with the matched words marked. Without it the plain name shows. */
  markup?: string
}

/** An entry with an item's name, and under it the path that leads there. */
export const LocationMenuItem = Object.assign(
  memo(function LocationEntry({ location, markup, ...props }: EntryProps) {
    const item = location instanceof NotesLocation ? undefined : location
    const isIndented = props.icon !== undefined
    const path = useMemo(() => item?.parent && <Path item={item} isIndented={isIndented} />, [item, isIndented])
    const label = markup ? <MarkedName markup={markup} /> : locationName(location)
    return <MenuItem {...props} className="locationEntry" label={label} subtext={path} />
  }),
  { componentType: "menuItem" as const },
)

export const locationName = (location: PickerLocation): string =>
  location instanceof NotesLocation ? location.nameInPlainText : labelOf(location)

/** Keeps the first match in sight when the name is longer than the entry. */
function MarkedName({ markup }: { markup: string }) {
  const name = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const line = name.current?.parentElement
    const match = name.current?.querySelector("b")
    if (!line || !match) return
    const end = match.offsetLeft + match.offsetWidth
    const isBeyond = end > line.clientWidth
    // The browser paints nothing behind an ellipsis, not even once it is scrolled to.
    line.style.textOverflow = isBeyond ? "clip" : ""
    line.scrollLeft = isBeyond ? end - (match.offsetWidth + line.clientWidth) / 2 : 0
  }, [markup])
  return <span ref={name} dangerouslySetInnerHTML={{ __html: markup }} />
}

const ICON_WIDTH = 24
const CRUMB_PADDING = 12
const pathColors = { notCurrentItemColor: "var(--menu-light-text)", separatorItemColor: "var(--menu-light-text)" }

function Path({ item, isIndented }: { item: Item; isIndented: boolean }) {
  return (
    <div inert style={{ display: "flex", marginLeft: (isIndented ? ICON_WIDTH : 0) - CRUMB_PADDING }}>
      <Breadcrumbs
        {...smallPath}
        currentItem={item}
        hideCurrent
        itemsDisabled
        showLastSeparator
        showHome={item.parent?.isMainDocumentRoot}
        customCSSColorStyles={pathColors}
        style={{ height: 24, lineHeight: "24px", fontSize: "inherit" }}
      />
    </div>
  )
}
