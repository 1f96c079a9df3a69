/*
 * Draws the search field with its buttons and the menu below it, and turns typing into scheduled
 * searches. Typed letters, picked values and toggled terms meet in one function, which notes the
 * undo step, schedules the search and stores the text with its suggestions. The focus and the
 * query live in the app state. Without suggestions a focused field shows the helper menu,
 * otherwise the list of values. The key handler divides undo, Tab and Enter between the field, the
 * outline and the browser.
 */
import { type KeyboardEvent, type MouseEvent, memo, useLayoutEffect, useMemo, useRef, useState } from "react"
import { getCurrentlyFocusedContentOrInput } from "../../../editor/content"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { useWindowResize } from "../../../org/kit/hooks/use-window-resize"
import { Icon } from "../../../org/kit/icons/icon"
import { FlyoutAlign } from "../../../org/kit/layers/flyout"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { MenuList } from "../../../org/kit/menus/menu-list"
import { bareButton } from "../../../org/kit/style/bare-button"
import { blurBehind } from "../../../org/kit/style/blur-behind"
import { COLOR_YELLOW } from "../../../org/kit/style/colors"
import { classNames, cssClass, important } from "../../../org/kit/style/css-class"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { isForInputMethod } from "../../../org/platform/input-method"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { updateState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { Location } from "../../commands/location"
import { getSelectedItems } from "../../commands/selection"
import { shortcutFromEvent } from "../../commands/shortcuts"
import { containsLocation, getValidSavedLocations, toggleCurrentLocationStarred } from "../../starred/starred-locations"
import { type TagCounts, tagCountsForItem } from "../../tagging/tag-counts"
import { getNewestUndoStep, redo, undo } from "../../undo/undo"
import {
  clearSearch,
  enterResults,
  getSearchTypingCounter,
  runScheduledSearch,
  runSearch,
  scheduleSearch,
} from "../actions"
import { lendCaretFromBox, noteStateBeforeBox, SEARCH_INPUT_ID, wasBoxEnteredFromOutline } from "../before-search"
import { type OperatorValue, operatorAutocomplete } from "../query/autocomplete"
import { type EditedQuery, getWordAtCaret, insertQueryTerm, toggleQueryTerm } from "../query/query-terms"
import { MOST_TAGS, SearchHelperMenu } from "./helper-menu"

/**
 * Also the height of the label while only the icon shows, so the folded field is a 36 by 36 square
 * that its radius of 18 rounds to a circle.
 */
const SEARCH_BOX_COMPACT_WIDTH = 36
const SEARCH_BOX_WIDTH = 210
const SEARCH_BOX_FOCUSED_WIDTH = 320
const SEARCH_BOX_TRANSITION_MS = 300

const isWindowNarrow = () => window.innerWidth < 1000

/** The header's search field. It keeps its own copy of the text, so that typing never waits for a search. */
export const SearchBox = memo(function Box({ currentItem }: { currentItem: Item }) {
  const theme = useTheme()
  const [isCompact, setCompact] = useState(isWindowNarrow)
  useWindowResize(() => setCompact(isWindowNarrow()))
  const isFocused = useAppStateSelector(state => state?.searchFocused ?? false)
  const searchQuery = useAppStateSelector(state => state?.searchQuery ?? "")
  const searchQueryId = useAppStateSelector(state => state?.searchQueryId)
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useState(searchQuery)
  const [values, setValues] = useState<OperatorValue[]>([])
  // Set by the list when it folds. The values stay, so the helper menu doesn't take their place;
  // only the open look goes.
  const [areValuesHidden, setValuesHidden] = useState(false)
  // An object, so that asking for the same position twice is still a change of state and sets the
  // caret again.
  const [nextCaret, setNextCaret] = useState<{ at: number }>()
  /** The outline's newest step of undo when the last letter was typed here; null before the first one. */
  const typedAfter = useRef<unknown>(null)
  // Redo is taken from the field only after an undo that went to the outline. The next letter
  // gives it back.
  const hasUndone = useRef(false)
  // Counted only while the field has the focus. Without counts, completions come from the
  // operators alone.
  const tagCounts = useMemo(() => (isFocused ? tagCountsForItem(currentItem) : undefined), [isFocused, currentItem])

  // A query from elsewhere replaces the text; the answer to older typing doesn't.
  if (searchQueryId === getSearchTypingCounter() && text !== searchQuery) setText(searchQuery)

  // React has to write the new text first, since that can move the caret to the end. A layout
  // effect runs after it but before painting, so no jump is seen.
  useLayoutEffect(() => nextCaret && field.current?.setSelectionRange(nextCaret.at, nextCaret.at), [nextCaret])

  const caret = () => field.current?.selectionStart ?? text.length
  const suggest = (found: OperatorValue[]) => {
    setValues(found)
    setValuesHidden(false)
  }
  const change = (value: string, found: OperatorValue[]) => {
    // From here on undo belongs to the text, until the outline gets a newer step.
    typedAfter.current = getNewestUndoStep()
    hasUndone.current = false
    scheduleSearch(value)
    setText(value)
    suggest(found)
  }
  // A selected range has no single word to complete, so it leads back to the helper menu.
  const type = ({ value, selectionStart, selectionEnd }: HTMLInputElement) =>
    change(value, selectionStart === selectionEnd ? completions(value, selectionStart ?? 0, tagCounts) : [])
  const apply = (edited: EditedQuery, found: OperatorValue[] = []) => {
    change(edited.text, found)
    setNextCaret({ at: edited.caret })
  }
  // An operator is followed by its values. They are looked up at the edited caret, as the field
  // still holds the old text, and without tag counts, so tags can't come before them. Any other
  // term leaves the helper menu open.
  const toggleTerm = (term: string) => {
    const isOperator = operatorAutocomplete().hasPattern(term)
    const edited = toggleQueryTerm(text, term, caret(), isOperator)
    apply(edited, isOperator ? completions(edited.text, edited.caret) : [])
  }
  const press = (event: KeyboardEvent) => {
    // Enter or Tab may be choosing a candidate of the input method, which is no command to search.
    if (isForInputMethod(event.nativeEvent)) return
    // A result may have been ticked or deleted since the last letter. Undo means that first.
    const shortcut = shortcutFromEvent(event) ?? ""
    // Say the last letter was typed at step A, and ticking a result then made step B. B isn't A,
    // so the key undoes the tick. When A is the newest again, the key is left to the field and
    // takes back letters. Focus sets the noted step to null, so before the first letter an
    // existing step goes first.
    const isUndo = /^(ctrl|meta)\+z$/.test(shortcut) && getNewestUndoStep() !== typedAfter.current
    if (isUndo || (hasUndone.current && /^(ctrl|meta)\+(y|shift\+z)$/.test(shortcut))) {
      event.preventDefault()
      event.stopPropagation()
      // Kept aside because focusing the field again runs its focus handler, which sets the noted
      // step to null.
      const { current } = typedAfter
      ;(isUndo ? undo : redo)()
      // The next letters may still be for the query, but other keys are for items that are selected again.
      if (!getCurrentlyFocusedContentOrInput() && !getSelectedItems().length) field.current?.focus()
      // Put back unchanged, so that the steps made since the last letter can be undone one by one.
      typedAfter.current = current
      hasUndone.current = true
    }
    // Shift+Tab goes on to the breadcrumbs and the left bar, which no other key reaches.
    if (event.key === "Tab" && event.shiftKey) {
      if (!text) lendCaretFromBox()
    } else if (event.key === "Tab" && (text || wasBoxEnteredFromOutline())) {
      event.preventDefault()
      void enterResults()
    } else if (event.key === "Enter") {
      // The list of values, which may be folded, must not take it too.
      event.stopPropagation()
      // In the mobile layout the search is scheduled once more, not run at once. Elsewhere a
      // waiting search is brought forward, and if none was run, the same text is searched again
      // under the present typing number.
      if (platformFlags.mobileLayout) scheduleSearch(text)
      else if (!runScheduledSearch()) runSearch(text, getSearchTypingCounter())
    }
  }

  const hasText = text !== ""
  const isExpanded = !isCompact || isFocused || hasText
  // Folding counts only for values. The helper menu shows when there are none, and the field stays
  // joined to it.
  const isOpen = isFocused && (values.length === 0 || !areValuesHidden)
  const className = useMemo(() => boxClass(theme), [theme])
  return (
    <search className={`searchBox ${classNames({ [className]: true, isExpanded, isFocused, isOpen, hasText })}`}>
      <label onMouseDown={event => enter(event, field.current)}>
        <Icon icon="search" size={isExpanded ? "1x" : "lg"} />
        <input
          ref={field}
          id={SEARCH_INPUT_ID}
          className="searchBoxInput"
          type="text"
          placeholder="Search"
          aria-label="Search"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          value={text}
          onChange={event => type(event.currentTarget)}
          onKeyDown={press}
          onFocus={() => {
            typedAfter.current = null
            updateState({ searchFocused: true })
          }}
          onBlur={() => {
            suggest([])
            updateState({ searchFocused: false })
          }}
        />
      </label>
      {hasText && (
        <div className="searchBoxButtons" onMouseDown={keepFocus}>
          <StarSearchButton currentItem={currentItem} query={text} />
          <button type="button" className="searchClearButton" aria-label="Clear search" onClick={() => clearSearch()}>
            <Icon icon="times" pack="fas" />
          </button>
        </div>
      )}
      {isFocused && values.length === 0 && (
        <SearchHelperMenu tagCounts={tagCounts} field={field} query={text} onSelect={toggleTerm} />
      )}
      {isFocused && values.length > 0 && (
        <OperatorValuesMenu
          values={values}
          query={text}
          onSelect={value => apply(insertQueryTerm(text, value, caret()))}
          onHiddenChange={setValuesHidden}
        />
      )}
    </search>
  )
})

interface ValuesMenuProps {
  /**
   * Each value is also the React key of its entry, so two equal ones would clash.
   */
  values: OperatorValue[]
  query: string
  onSelect(value: string): void
  onHiddenChange?(hidden: boolean): void
}

/** The tags, or the values of an operator, that the word at the caret may become. */
export function OperatorValuesMenu({ values, query, onSelect, onHiddenChange }: ValuesMenuProps) {
  const theme = useTheme()
  // The same choice as for the field's own border, so that the field and its open list look like
  // one frame.
  const borderColor = query ? theme.accent : theme.headerSearchBoxBorder
  const look = { borderColor, background: theme.headerBackground, ...blurBehind(theme.headerBackground) }
  // The icons' own grey would be lost on the highlight.
  const highlightedIcon = { "& .menuItem.active .icon": { color: important("inherit") } }
  return (
    <div className={cssClass({ "& .flyout": look, ...highlightedIcon }, "searchValuesMenu")}>
      <MenuList
        rounded
        cyclicNavigation
        stopKeydownEventPropagation
        initialSelect={0}
        align={FlyoutAlign.Left}
        minWidth="100%"
        maxWidth="100%"
        maxHeight={180}
        onHiddenChange={onHiddenChange}
      >
        {values.map(({ value, label, icon }) => (
          <MenuItem key={value} label={label} icon={icon} onSelect={() => onSelect(value)} />
        ))}
      </MenuList>
    </div>
  )
}

function StarSearchButton({ currentItem, query }: { currentItem: Item; query: string }) {
  // Reading the saved views from the state redraws the star after a toggle. They are compared with
  // the text in the box, not with the query last searched, so the star can change with each
  // letter.
  const saved = useAppStateSelector(state => state?.settings.saved_views_json)
  const isStarred = containsLocation(getValidSavedLocations(saved), Location.of(currentItem.projectReference, query))
  const toggle = () => {
    // The star is for the text in the box, which may not have been searched yet.
    runScheduledSearch()
    // Takes no argument: what is starred is the current location, so the search has to have run
    // before.
    toggleCurrentLocationStarred()
  }
  return (
    <button
      type="button"
      className="starSearchButton"
      aria-label="Star search"
      aria-pressed={isStarred}
      onClick={toggle}
    >
      <Icon icon="star" pack={isStarred ? "fas" : "far"} />
    </button>
  )
}

/** Tags go first, unless the word is the only one of them already. Enter takes the first: the one that was typed, if any. */
function completions(text: string, caret: number, tagCounts?: TagCounts): OperatorValue[] {
  const word = getWordAtCaret(text, caret).text
  if (!word) return []
  const typed = word.toLowerCase()
  const longer = tagCounts?.getTagList(word, MOST_TAGS, 0, new Set([typed])).map(({ tag }) => tag) ?? []
  // Say #home and #homework exist. Typing #Home finds #homework as the longer one, and the word
  // itself is put before it, so Enter doesn't turn it into #homework. If #home is alone, the
  // longer list is empty and the operators are asked instead.
  const tags = longer.length && tagCounts?.tagInfoMap.has(typed) ? [word, ...longer] : longer
  if (tags.length) return tags.map(tag => ({ value: tag, label: tag }))
  return operatorAutocomplete().autocomplete(word)
}

/**
 * Takes presses on the whole label, the field included. The state is noted at the press, since the
 * focus moves only after the mouse-down event, and only if the field doesn't have it yet.
 */
function enter(event: MouseEvent, field: HTMLInputElement | null) {
  if (document.activeElement !== field) noteStateBeforeBox()
  // A press beside the field would take the focus from it until the button is let go.
  else if (event.target !== field) event.preventDefault()
}

/**
 * A focused field is expanded too, so both widths match it, and the focused 320 must come after
 * the expanded 210 to win. Its left margin depends on the container: none from 464 pixels up, -40
 * at 424, and no more than -72, reached at 392.
 */
function boxClass(theme: Theme): string {
  // The expanded input keeps 56 pixels free on the right for the buttons: 20 for the star, 14 for
  // clearing, 6 between them and 10 to the edge make 50. An open field trades its lower border for
  // a pixel of padding, so its height of 32 still holds 30 of content.
  return cssClass({
    position: "relative",
    display: "block",
    // Beside a wide left bar it would push the header's buttons out of the window.
    flexShrink: 1,
    minWidth: SEARCH_BOX_COMPACT_WIDTH,
    width: SEARCH_BOX_COMPACT_WIDTH,
    maxWidth: "60vw",
    transition: `width ${SEARCH_BOX_TRANSITION_MS}ms`,
    "&.isExpanded": { width: SEARCH_BOX_WIDTH, marginRight: 6 },
    // In a narrow header it covers the buttons before it. Between them, nobody could read its menus.
    "&.isFocused": { width: SEARCH_BOX_FOCUSED_WIDTH, marginLeft: "clamp(-72px, 100% - 464px, 0px)" },

    "& > label": {
      position: "relative",
      display: "flex",
      alignItems: "center",
      boxSizing: "border-box",
      height: SEARCH_BOX_COMPACT_WIDTH,
      border: "1px solid transparent",
      borderRadius: 18,
      color: theme.headerButtonColor,
    },
    "&:not(.isExpanded) > label:hover": { background: theme.headerButtonBackgroundHover },
    "&.isExpanded > label": { height: 32, borderRadius: 16, borderColor: theme.headerSearchBoxBorder },
    "&.hasText > label": { borderColor: theme.accent },
    "&.isFocused > label": { background: theme.headerBackground, ...blurBehind(theme.headerBackground) },
    "&.isOpen > label": {
      // A transparent border would leave a notch on both sides, where the menu joins.
      borderBottomWidth: 0,
      paddingBottom: 1,
      borderRadius: "16px 16px 0 0",
    },
    "&.isOpen > label::after": {
      content: '""',
      position: "absolute",
      inset: "auto 5% 0",
      height: 1,
      background: theme.headerSearchBoxBorder,
    },
    "& > label > .icon": { position: "absolute", left: 9 },
    "&.isExpanded > label > .icon": { left: 11 },

    "& input": {
      boxSizing: "border-box",
      width: "100%",
      height: "100%",
      padding: "0 0 0 32px",
      border: "none",
      outline: "none",
      background: "none",
      color: theme.headerDarkTextColor,
      font: "inherit",
      opacity: 0,
      cursor: "default",
      transition: "opacity 400ms",
    },
    "&.isExpanded input": { paddingRight: 56, opacity: 1, cursor: "text" },
    "& input::placeholder": { color: theme.inputPlaceholderColor },

    "& .searchBoxButtons": {
      position: "absolute",
      inset: "0 10px 0 auto",
      display: "flex",
      alignItems: "center",
      gap: 6,
    },
    "& button": { ...bareButton, borderRadius: "50%", cursor: "pointer" },
    "& .starSearchButton": { width: 20, height: 20, fontSize: 16, color: theme.gray4 },
    "& .starSearchButton[aria-pressed=true]": { color: COLOR_YELLOW },
    "& .searchClearButton": { width: 14, height: 14, fontSize: 9, background: theme.gray4, color: theme.gray8 },
  })
}
