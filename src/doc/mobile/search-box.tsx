/*
 * Draws the search form of the touch layout, with an accessory bar of tags and operators while the
 * field has the focus. Typed text stays in the component, and suggestions for it go through
 * `tagAutocomplete` in the app state to the bar. Submitting merely takes the focus away, and the
 * blur handler then runs or ends the search. The bar edits the input element directly, so after
 * each edit it must copy the value back into the component and renew the suggestions.
 */
import { type FormEvent, type RefObject, useEffect, useRef, useState } from "react"
import { insertIntoTextInput } from "../../editor/caret"
import { AutocompleteList, TagAutocomplete } from "../../editor/extras/autocomplete"
import { trackAppEvent } from "../../org/bookkeeper"
import { keepFocus } from "../../org/kit/controls/keep-focus"
import { Icon, type IconName } from "../../org/kit/icons/icon"
import { bareButton } from "../../org/kit/style/bare-button"
import { COLOR_YELLOW } from "../../org/kit/style/colors"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { TOUCH_SEARCH_HEIGHT } from "../../org/kit/style/units"
import { guides } from "../../org/ports/guides"
import type { AppState } from "../../org/state/app-state"
import { useAppState, useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import { Location } from "../commands/location"
import { isFeatureOn } from "../features/feature"
import { exitSearch, runSearch } from "../search/actions"
import { operatorAutocomplete } from "../search/query/autocomplete"
import {
  CHANGED_BY_SHORTCUTS,
  CHANGED_SHORTCUTS,
  getWordAtCaret,
  RELATIVE_DATE_WORDS,
  toggleQueryTerm,
} from "../search/query/query-terms"
import { openSwitcher } from "../shell/switcher"
import { isLocationStarred, toggleCurrentLocationStarred } from "../starred/starred-locations"
import { getTagAutocompleter, getTagPrefixAtEnd } from "../tagging/tag-autocompleter"
import { AccessoryBar, AccessoryButton, AccessoryCell, DismissKeyboardCell } from "./accessory-bar"

type InputRef = RefObject<HTMLInputElement | null>

/** In milliseconds: the rows move up into the box's place only after the tap that took its focus has landed. */
const LINGER = 75

/** It searches when the text is submitted or left, not while it is typed: the keyboard hides half of the results. */
export function MobileSearchBox({ searchInputRef }: { searchInputRef: InputRef }) {
  const theme = useTheme()
  const { searchQuery, searchFocused, currentItem } = useAppState()
  const [text, setText] = useState(searchQuery)
  // Follows searches that are started or ended elsewhere. Text that is typed but not yet searched
  // for survives redraws, because the effect runs only when the query itself changes.
  useEffect(() => setText(searchQuery), [searchQuery])
  // A ref keeps the timer across redraws, so that `enter` can cancel what an earlier `leave` has
  // started.
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)

  const enter = () => {
    // If the focus comes back after 40 of the 75 milliseconds, the old timer would otherwise still
    // fire and take the bar away from a focused field.
    clearTimeout(leaving.current)
    updateState({ searchFocused: true })
  }
  // The value is read from the element and not from `text`, which may be one drawing behind, as it
  // is when `clear` blurs the field. Blank text ends the search without a tracker event; other
  // text is searched for as typed, with its outer spaces.
  const leave = ({ value }: HTMLInputElement) => {
    leaving.current = setTimeout(() => updateState({ searchFocused: false }), LINGER)
    getTagAutocompleter().detach()
    showSuggestions(null)
    if (!value.trim()) return exitSearch()
    runSearch(value)
    guides.fireTrackerEvent("searchTyped")
  }
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page. The search comes from
    // `leave`, which the blur below sets off.
    event.preventDefault()
    searchInputRef.current!.blur()
  }
  const star = () => {
    // Starring works on the current location, so text that has not been searched for yet must
    // become the search first. Otherwise the star would go to the location of the previous query.
    if (text !== searchQuery) runSearch(text)
    toggleCurrentLocationStarred()
  }
  const clear = () => {
    // `blur` searches for what the field holds, and runs before React has drawn the empty text.
    searchInputRef.current!.value = ""
    setText("")
    searchInputRef.current!.blur()
    // A field without the focus raises no blur event, so `leave` cannot be relied on to end the
    // search here.
    exitSearch()
  }

  // Judged for the text in the field, even before it is searched for: the location is made of the
  // current item and that text. While typing, the star therefore lights up as soon as the text
  // matches a starred search.
  const isStarred = Boolean(text && currentItem && isLocationStarred(Location.of(currentItem.projectReference, text)))
  const look = cssClass({
    display: "flex",
    alignItems: "center",
    boxSizing: "border-box",
    height: TOUCH_SEARCH_HEIGHT,
    padding: "0 7px 0 14px",
    borderBottom: theme.headerBorder,
    "> input": { all: "unset", flex: 1, minWidth: 0, height: "100%", paddingLeft: 14, fontSize: 17 },
    "> .searchBoxInput": { color: theme.defaultFontColor, userSelect: "text" },
    "> button": { ...bareButton, flex: "none", width: 38, height: "100%" },
  })
  return (
    <form role="search" className={look} onSubmit={submit}>
      <Icon icon="search" size="lg" />
      <input
        ref={searchInputRef}
        className="newMobileSearchBox searchBoxInput"
        aria-label="Search"
        placeholder="Search"
        autoComplete="off"
        autoCapitalize="none"
        enterKeyHint="search"
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          updateSearchAutocomplete(target)
        }}
        onFocus={enter}
        onBlur={({ target }) => leave(target)}
      />
      {text && (
        <button type="button" aria-label="Star" aria-pressed={isStarred} onMouseDown={keepFocus} onClick={star}>
          <Icon
            icon="star"
            size="lg"
            pack={isStarred ? "fas" : "far"}
            style={{ color: isStarred ? COLOR_YELLOW : theme.gray4 }}
          />
        </button>
      )}
      <button type="button" aria-label="Clear the search" onMouseDown={keepFocus} onClick={clear}>
        <Icon icon="times-circle" pack="fas" size="lg" style={{ color: "#BABABA" }} />
      </button>
      {searchFocused && <MobileSearchAccessoryBar searchInputRef={searchInputRef} setSearch={setText} />}
    </form>
  )
}

const MOST_TAGS = 100

/** Offers the tags that begin like the one being typed, or else the values of the operator at the caret. */
function updateSearchAutocomplete(input: HTMLInputElement): void {
  const { value, selectionStart, selectionEnd } = input
  // With a selected range there is no single caret to complete at, and the suggestions stay as
  // they are.
  if (selectionStart === null || selectionStart !== selectionEnd) return
  const autocompleter = getTagAutocompleter()
  // Only the text before the caret counts: in "buy #milk" with the caret at 7, "buy #mi" is
  // examined.
  const tagString = getTagPrefixAtEnd(value.slice(0, selectionStart))
  if (tagString) {
    if (!autocompleter.isAttached()) autocompleter.attach(input, tagString[0]!, false)
    const tags = autocompleter.getAutocompleteTags(tagString, MOST_TAGS)
    // A single tag that equals the typed text leaves nothing to complete, so the operators get
    // their turn. With no tag at all the length is 0 and the empty list is still shown, for which
    // the bar has a text.
    if (tags.length !== 1 || tags[0]!.tag !== tagString) {
      showSuggestions({ tags, position: [0, 0], tagString })
      return
    }
  }
  autocompleter.detach()
  const word = getWordAtCaret(value, selectionStart).text
  const options = isFeatureOn("operators_autocomplete") ? operatorAutocomplete().autocomplete(word) : []
  // An empty array is truthy and would make the bar show an empty list in place of its buttons,
  // hence null.
  showSuggestions(options.length ? options : null)
}

function showSuggestions(tagAutocomplete: AppState["tagAutocomplete"]): void {
  // Compared by identity. This mainly spares an update when null follows null, as on most
  // keystrokes in plain words; a newly built list passes.
  if (tagAutocomplete !== getAppState().tagAutocomplete) updateState({ tagAutocomplete })
}

/**
 * Lists show the labels, and `chooseValue` looks up here which term to write. A value that is no
 * label is written as it is.
 */
const termsByLabel: Record<string, string> = { ...CHANGED_SHORTCUTS, ...CHANGED_BY_SHORTCUTS }

/** Tags and operators in one tap each. */
function MobileSearchAccessoryBar(props: { searchInputRef: InputRef; setSearch(text: string): void }) {
  // The bar has three faces, tried in this order: suggestions for the text at the caret, a list
  // opened by a button, and the buttons themselves.
  const suggestions = useAppStateSelector(state => state?.tagAutocomplete)
  const [list, setList] = useState<{ label: string; values: string[] }>()
  const input = () => props.searchInputRef.current!
  // The field may already hold text from an earlier search when the bar appears, and no change
  // event has come for it.
  useEffect(() => updateSearchAutocomplete(input()), [])

  const beforeCaret = () => input().value.slice(0, input().selectionStart ?? 0)
  // Setting a value or a range by script raises no input event, so the field's `onChange` does not
  // run. Without `setSearch`, the next drawing would put the old text back.
  const changed = () => {
    setList(undefined)
    props.setSearch(input().value)
    updateSearchAutocomplete(input())
  }
  const insert = (sigil: string) => {
    // A sigil begins a new word: after "milk" a space goes in first, giving "milk #", while after
    // "milk " or in an empty field the sigil is inserted alone.
    insertIntoTextInput(input(), /\S$/.test(beforeCaret()) ? ` ${sigil}` : sigil)
    changed()
  }
  const chooseTag = (tag: string) => {
    const before = input().value.slice(0, input().selectionEnd ?? 0)
    // The typed prefix starts at the last sigil before the caret. For "buy #mi" and the tag
    // "#milk", `start` is 4 and the characters from 4 to 7 are replaced, which gives "buy #milk "
    // with the caret at 10. If the sigil is not found, the text is left alone.
    const start = before.lastIndexOf(tag[0]!)
    if (start >= 0) input().setRangeText(`${tag} `, start, before.length, "end")
    changed()
  }
  const chooseValue = (value: string) => {
    const isPattern = operatorAutocomplete().hasPattern(value)
    const query = toggleQueryTerm(input().value, termsByLabel[value] ?? value, input().selectionEnd ?? 0, isPattern)
    input().value = query.text
    // Must follow the assignment above, which moves the caret to the end of the text.
    input().setSelectionRange(query.caret, query.caret)
    changed()
  }

  if (suggestions) {
    // Tag suggestions are an object with `tags`, operator suggestions a plain array. The two need
    // different handlers: a tag replaces its prefix, a value is toggled as a term of the query.
    const isTagList = "tags" in suggestions
    return (
      <AccessoryBar>
        <TagAutocomplete
          visible
          showEmptyText
          onTagAutocomplete={isTagList ? chooseTag : chooseValue}
          onClose={() => showSuggestions(null)}
        />
      </AccessoryBar>
    )
  }
  if (list) {
    const items = list.values.map(value => ({ value }))
    return (
      <AccessoryBar label={list.label}>
        <AutocompleteList visible items={items} onAutocomplete={chooseValue} onClose={() => setList(undefined)} />
      </AccessoryBar>
    )
  }

  const hasOperators = isFeatureOn("operators_autocomplete")
  const cell = (label: string, icon: IconName, onClick: () => void) => (
    <AccessoryCell style={{ minWidth: 36 }}>
      <AccessoryButton label={label} icon={icon} onClick={onClick} />
    </AccessoryCell>
  )
  // The values come from a function so that they are worked out on the tap. The tracking call in
  // the last list depends on this too: it would otherwise run at each drawing.
  const listCell = (label: string, icon: IconName, values: () => string[]) =>
    cell(label, icon, () => setList({ label, values: values() }))
  return (
    <AccessoryBar>
      {cell("Jump to", "search-location", () => openSwitcher())}
      {cell("Tag", "hashtag", () => insert("#"))}
      {cell("Mention", "at", () => insert("@"))}
      {isFeatureOn("dates") &&
        listCell("Dates", "calendar-alt", () => [
          ...(hasOperators ? operatorAutocomplete("dates").patterns() : []),
          ...RELATIVE_DATE_WORDS,
        ])}
      {listCell("Last changed", "history", () => Object.keys(CHANGED_SHORTCUTS))}
      {listCell("Last changed by", "users", () => Object.keys(CHANGED_BY_SHORTCUTS))}
      {hasOperators &&
        listCell("Other Search Options", "ellipsis-h", () => {
          trackAppEvent("Search operators: Other operator selected")
          return operatorAutocomplete("searchOperators").patterns()
        })}
      <DismissKeyboardCell />
    </AccessoryBar>
  )
}
