/*
 * Shows a dialog with a text field and a list of pages, and goes to the page that Enter or a click
 * chooses. Typed text passes through the reducer to `useSearch`, whose entries become the rows,
 * and the selection is an index into them. Keys and the mouse move that index, and so do commands
 * from outside, by way of the module's one `stepSelection` slot, which a mounted switcher fills.
 * The list lags behind the typing, so Enter is either carried out at once or remembered until the
 * list has caught up.
 */
import {
  isValidElement,
  type KeyboardEvent,
  memo,
  startTransition,
  type UIEvent,
  useCallback,
  useEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from "react"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { TextInput, type TextInputHandle } from "../../../org/kit/controls/text-input"
import { useInfiniteScroll } from "../../../org/kit/hooks/use-infinite-scroll"
import { Icon } from "../../../org/kit/icons/icon"
import { useSelectedAnnouncement } from "../../../org/kit/menus/announce"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { COLOR_ACCENT, COLOR_YELLOW } from "../../../org/kit/style/colors"
import { classNames, cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import { scrollBehavior } from "../../../org/platform/stillness"
import { SearchIndexInitializationState } from "../../../org/state/app-state"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { labelOf } from "../../classes/shown-text"
import { Location } from "../../commands/location"
import { buildKeyBindings, dispatchKeyBindings } from "../../commands/shortcuts"
import { useSearch } from "../../search/index/use-search"
import type { SearchResultEntry } from "../../search/jump/search-result-entry"
import { containsLocation, getValidSavedLocations } from "../../starred/starred-locations"

/** Jump-to: a dialog that goes to any page by a few letters of its name. */
const switcherProvider: Provider = {
  name: "doc/shell/switcher",

  register(app) {
    app.resolver("switcher", () => ({
      open: openSwitcher,
      isOpen: isSwitcherOpen,
      selectNext: selectNextInSwitcher,
      selectPrevious: selectPreviousInSwitcher,
    }))
  },
}

export default switcherProvider

/**
 * The one method that is needed of an event, so that a DOM event and a React event both fit.
 */
type Preventable = Pick<Event, "preventDefault">

/**
 * Only ever counts up, so each opening has a key of its own and React mounts a new switcher.
 * `initialText` is read at mounting, so a switcher that was kept would ignore it.
 */
let openings = 0

export function openSwitcher(event?: Preventable, initialText = ""): void {
  event?.preventDefault()
  // The last one may still be fading out, with its text.
  const switcher = <Switcher key={++openings} initialText={initialText} />
  // On a phone it fills the screen, and there is no Esc.
  ioc("dialogs").show(switcher, { hideCloseButton: !platformFlags.mobileLayout })
}

/**
 * Compares the type of the dialog's content with the component, so another dialog doesn't count.
 * Where there are no dialogs or no content, `isValidElement` gets undefined and the answer is
 * false.
 */
export function isSwitcherOpen(): boolean {
  const content = ioc.maybe("dialogs")?.current?.content
  return isValidElement(content) && content.type === Switcher
}

export const selectNextInSwitcher = (event?: Preventable) => stepOrOpen(1, event)
export const selectPreviousInSwitcher = (event?: Preventable) => stepOrOpen(-1, event)

/** Moves the selection of the open switcher. */
let stepSelection: ((by: 1 | -1) => void) | undefined

/**
 * While the switcher is closed, the direction is dropped: the first press opens it with the first
 * entry selected, and the next press moves. The optional call covers the time before the new
 * switcher has filled the slot.
 */
function stepOrOpen(by: 1 | -1, event?: Preventable) {
  event?.preventDefault()
  if (isSwitcherOpen()) stepSelection?.(by)
  else openSwitcher()
}

interface SwitcherState {
  /**
   * An index, not an entry. In an empty list it is 0 and points at nothing, so whoever reads the
   * entry must expect undefined.
   */
  selected: number
  filter: string
}

/**
 * A step brings the length of the list with it, since the reducer's state doesn't hold the
 * entries.
 */
type SwitcherAction =
  { type: "type"; text: string } | { type: "hover"; index: number } | { type: "step"; by: 1 | -1; count: number }

function switcherReducer(state: SwitcherState, action: SwitcherAction): SwitcherState {
  switch (action.type) {
    case "type":
      // Another text gives another list, so the old index would mean nothing there.
      return { selected: 0, filter: action.text }
    case "hover":
      return { ...state, selected: action.index }
    case "step":
      // Adding the count keeps the remainder from being negative: up from 0 in a list of 20 gives
      // (0 - 1 + 20) % 20 = 19, and down from 19 gives 40 % 20 = 0. An empty list gives 0, where a
      // remainder by zero would be NaN.
      return { ...state, selected: action.count && (state.selected + action.by + action.count) % action.count }
  }
}

/**
 * The field keeps its own text. `filter` is the copy that the list is made from, and it may be
 * some letters behind, so Enter has to ask the field and not `filter`.
 */
function Switcher({ initialText }: { initialText: string }) {
  const [{ selected, filter }, dispatch] = useReducer(switcherReducer, { selected: 0, filter: initialText })
  // While `isCurrent` is false, the entries may still belong to an earlier text, so nothing may be
  // chosen from them yet.
  const [entries, loadMore, isCurrent] = useSearch(filter, { batchSize: 20, includeStarred: true })
  const savedViews = useAppStateSelector(state => state?.settings.saved_views_json)
  const starred = useMemo(() => getValidSavedLocations(savedViews), [savedViews])
  const field = useRef<TextInputHandle>(null)
  const list = useRef<HTMLDivElement>(null)
  const look = listLook(useTheme(), useFont())

  const step = (by: 1 | -1) => dispatch({ type: "step", by, count: entries.length })
  // There is no dependency list, so the slot is filled again after each drawing and `step` knows
  // the present number of entries. Filled once at mounting, it would go round a list of the old
  // length.
  useEffect(() => {
    stepSelection = step
    return () => {
      stepSelection = undefined
    }
  })

  const onScroll = useInfiniteScroll(loadMore, 300)
  // What scrolls is the dialog's box, an ancestor that this component doesn't draw, so the
  // listener is attached to it by hand.
  useEffect(() => {
    const box = list.current?.closest(".dialog-box")
    if (box) return listen(box, { scroll: event => onScroll(event as unknown as UIEvent) })
  }, [onScroll])

  const selectedRow = () => list.current?.querySelector(".switcherEntry.selected")
  useSelectedAnnouncement(selectedRow)
  // Depends on the index alone, so entries that are loaded later don't pull the view back to the
  // selected row. A further step before the next frame cancels the scroll that was waiting.
  useEffect(() => {
    const frame = requestAnimationFrame(() => scrollTo(selectedRow(), selected))
    return () => cancelAnimationFrame(frame)
  }, [selected])

  // Enter means the list of the text in the field. If it is there, the next letters already belong to the chosen page.
  const [enteredText, setEnteredText] = useState<string>()
  // Say Enter comes after "kiwi" while `filter` is still "ki". The remembered text differs from
  // it, so nothing happens. When `filter` is "kiwi" and its search has ended, this turns true and
  // the effect below goes to the page.
  const isChosen = enteredText === filter && isCurrent
  useEffect(() => {
    if (!isChosen) return
    const chosen = entries[selected]
    // Going there draws the page, which it can't while React runs effects.
    const timer = setTimeout(() => isSwitcherOpen() && goTo(chosen?.location))
    // If the entries or the selection change before the timer fires, the jump is dropped and, if
    // Enter still holds, set anew with the new entry. The check inside the timer is for a dialog
    // that was closed meanwhile.
    return () => clearTimeout(timer)
  }, [isChosen, entries, selected])
  // With a finished list for exactly the text in the field, the page changes within the key event.
  // Otherwise the text is only remembered, and the effect above does the rest.
  const enter = () => {
    const text = field.current?.getValue()
    if (isCurrent && text === filter) goTo(entries[selected]?.location)
    else setEnteredText(text)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const { macOS } = platformFlags
    // The platform is asked at each key: ctrl+p and ctrl+n step only on macOS, and ctrl+k opens
    // only elsewhere.
    const keys = buildKeyBindings<KeyboardEvent>([
      [enter, ["return"]],
      [() => step(-1), ["up", "left", macOS && "ctrl+p"]],
      [() => step(1), ["down", "right", macOS && "ctrl+n"]],
      [selectPreviousInSwitcher, ["ctrl+shift+;", "meta+shift+;"]],
      [selectNextInSwitcher, ["ctrl+;", "meta+;"]],
      [openSwitcher, ["meta+k", !macOS && "ctrl+k"]],
    ])
    // A key without a binding is left alone, so that letters reach the field.
    if (!dispatchKeyBindings(event, keys)) return
    // These two move the caret as well.
    if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") event.preventDefault()
  }

  // Each letter starts a search: the text stays until its end, or it would flicker.
  const emptyText = useRef("")
  // The ref is empty only in the first drawing, so there is a text even before the first search
  // has ended. After that, "z" in an empty field leaves the hint about stars in place until the
  // search for it is over. Blanks alone count as an empty field.
  if (isCurrent || !emptyText.current) {
    emptyText.current = filter.trim() ? "No matches." : "Pages you star will show up here."
  }

  // Stays the same function, or each drawing would give the memoised rows a new prop and draw them
  // all. As it is, a move of the selection changes `isSelected` in just the row that it leaves and
  // the row that it enters.
  const hover = useCallback((index: number) => dispatch({ type: "hover", index }), [])
  return (
    <div className={cssClass(platformFlags.mobileLayout ? { padding: "44px 12px 0" } : {})}>
      <div className={cssClass(fieldPlace())}>
        <TextInput
          ref={field}
          autoFocus
          large
          placeholder="Jump to..."
          label="Jump to"
          autoComplete="off"
          spellCheck={false}
          defaultValue={initialText}
          style={fieldLook}
          onKeyDown={onKeyDown}
          onChange={({ target: { value: text } }) => {
            // Typing on takes back an Enter that is still waiting. This stands outside the
            // transition, so it doesn't wait for the list to be drawn, while the drawing itself
            // may give way to the next letter.
            setEnteredText(undefined)
            startTransition(() => dispatch({ type: "type", text }))
          }}
        />
      </div>
      <div ref={list} role="listbox" aria-label="Pages" className={cssClass(look, "switcherList")}>
        {entries.map((entry, index) => (
          <SwitcherEntry
            key={entry.location.uniqueId}
            entry={entry}
            index={index}
            isSelected={index === selected}
            isStarred={containsLocation(starred, entry.location)}
            onHover={hover}
          />
        ))}
      </div>
      {/* A screen reader reads what comes into a region that it knows already. */}
      <div role="status">
        {!entries.length && (isCurrent || filter !== "") && <EmptyList text={emptyText.current} />}
      </div>
    </div>
  )
}

/** Going to another page closes the dialog by itself. */
function goTo(location: Location | undefined) {
  // No page changes in these two cases, so the dialog has to be closed here. Enter on an empty
  // list ends up here too.
  if (!location || location.uniqueId === Location.current?.uniqueId) ioc("dialogs").hide()
  else location.navigate()
}

/**
 * `nearest` doesn't move a row that is in full view, so selecting such a row with the mouse leaves
 * the list still.
 */
function scrollTo(row: Element | null | undefined, index: number) {
  if (!row) return
  // With the first entry the field comes back into view.
  if (index === 0) row.closest(".dialog-box")?.scrollTo({ top: 0, behavior: scrollBehavior() })
  else row.scrollIntoView({ block: "nearest", behavior: scrollBehavior() })
}

interface EntryProps {
  entry: SearchResultEntry
  index: number
  isSelected: boolean
  isStarred: boolean
  /**
   * Gets the index, so that one function can serve all rows.
   */
  onHover(index: number): void
}

const SwitcherEntry = memo(function SwitcherEntryView({ entry, index, isSelected, isStarred, onHover }: EntryProps) {
  // `name` and `search` are put in as HTML, because the matched letters are marked with tags.
  // `text` only decides whether there is a name to show: if it is blank, the item's label is shown
  // as plain text.
  const { location, name, text, search } = entry
  const reference = location.toProjectReference()
  const item = reference?.getItem()?.toViewable()
  // Without an item there is neither a label nor a path to draw.
  if (!reference || !item) return null
  // The last ancestor is left out and the rest turned round, so the path reads from the outside
  // in. For "kid" in an unnamed item in "a" it is "a", "Untitled".
  const above = item.getAncestors().slice(0, -1).reverse()
  return (
    <div
      role="option"
      aria-selected={isSelected}
      tabIndex={-1}
      className={classNames({ switcherEntry: true, selected: isSelected, completed: reference.isWithinCompleted() })}
      // The focus stays in the field.
      onMouseDown={keepFocus}
      onMouseMove={isSelected ? undefined : () => onHover(index)}
      onClick={() => goTo(location)}
    >
      {isStarred && <Icon icon="star" pack="fas" title="Starred" className="switcherStar" />}
      <div className="switcherName">
        {search && <Icon icon="search" title="Search" className="switcherSearch" />}
        {search || text.trim() ? (
          <span dangerouslySetInnerHTML={{ __html: search || name }} />
        ) : (
          <span>{labelOf(item)}</span>
        )}
      </div>
      <div className="switcherPath">
        {(search ? [...above, item] : above).map(each => (
          <span key={each.id}>{shorten(labelOf(each))}</span>
        ))}
      </div>
    </div>
  )
})

/**
 * `shorten` first cuts at twice this number, since a character takes at most two units of a
 * string: 40 units hold at least 20 characters, and a long text needn't be split as a whole. A
 * letter and 30 emoji have 61 units. The first 40 hold the letter, 19 emoji and half of the next,
 * and the second cut drops that half.
 */
const LONGEST_CRUMB = 20

/** Counts whole characters: half an emoji would show as a box. */
const shorten = (text: string) =>
  text.length < LONGEST_CRUMB ? text : `${[...text.slice(0, 2 * LONGEST_CRUMB)].slice(0, LONGEST_CRUMB).join("")}…`

/**
 * While the index is being built, a missing match may only mean that it isn't ready, so the notice
 * about it stands above the text.
 */
function EmptyList({ text }: { text: string }) {
  const theme = useTheme()
  const isIndexing = useAppStateSelector(
    state => state?.searchIndexInitializationState === SearchIndexInitializationState.InProgress,
  )
  return (
    <div className={cssClass({ margin: "48px 0 12px", textAlign: "center", color: theme.headerLightTextColor })}>
      {isIndexing && (
        <div
          className={cssClass({ display: "flex", justifyContent: "center", alignItems: "center", gap: 8, margin: 12 })}
        >
          Indexing your data! One sec … <Spinner />
        </div>
      )}
      {text}
    </div>
  )
}

/** Over the dialog's padding, up to its edges. */
const fieldPlace = (): StyleRecord => (platformFlags.mobileLayout ? { margin: "0 -36px" } : { margin: "-36px -36px 0" })
const fieldLook = { padding: "16px 35px", borderRadius: "5px 5px 0 0", borderWidth: "0 0 1px" }

/** One class for the whole list: rows are drawn anew with every letter. */
function listLook(theme: Theme, font: FontMetrics): StyleRecord {
  // The rows' side margin of -32px and padding of 32px cancel out: the text stays in line with the
  // rest, while the background of the selected row reaches further to both sides.
  return {
    marginTop: 12,
    fontSize: font.defaultFontSize,
    userSelect: "none",
    ".switcherEntry": {
      position: "relative",
      margin: "0 -32px",
      padding: "10px 32px",
      borderRadius: 3,
      outline: "none",
      cursor: "pointer",
    },
    ".switcherName": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
    ".completed:not(:hover) .switcherName": { textDecoration: "line-through" },
    ".completed:not(:hover, .selected)": { color: theme.completedTextColor },
    ".switcherStar": { position: "absolute", left: 8, top: 11, color: COLOR_YELLOW },
    ".switcherSearch": { marginRight: 6, color: COLOR_ACCENT },
    ".switcherPath": {
      display: "flex",
      overflowX: "auto",
      scrollbarWidth: "none",
      whiteSpace: "nowrap",
      fontSize: font.uiFontSize,
      color: theme.completedTextColor,
    },
    ".switcherPath:not(:empty)": { marginTop: 6 },
    ".switcherPath span": { flexShrink: 0 },
    // A chevron. As icons, those of twenty deep paths would be most of the list's elements.
    ".switcherPath span::after": {
      content: '""',
      display: "inline-block",
      width: 4,
      height: 4,
      margin: "0 7px 2px 4px",
      border: "solid currentColor",
      borderWidth: "1px 1px 0 0",
      transform: "rotate(45deg)",
    },
    ".switcherEntry.selected": { background: COLOR_ACCENT, color: theme.dialogBackground },
    ".selected .switcherSearch": { color: "inherit" },
    ".selected .switcherPath": { color: "inherit", opacity: 0.6 },
  }
}
