import {
  blurFocusedContentOrInput,
  firstRowOf,
  focusFirstChildOfSelected,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
} from "../../editor/content"
import { isDialogOpen } from "../../org/kit/layers/use-dialog-focus"
import { platformFlags } from "../../org/platform/flags"
import { guides } from "../../org/ports/guides"
import { shell } from "../../org/ports/shell"
import { view } from "../../org/ports/view"
import { getAppState, updateState } from "../../org/state/store"
import { Location, navigateToSearch, savedViewState } from "../commands/location"
import { getSelectedItems } from "../commands/selection"
import { animateIntoSearchBox, animationsAreInProgress } from "../screen/motion"
import {
  comeBackTo,
  forgetPlaceBeforeSearch,
  noteStateBeforeBox,
  noteWrittenState,
  returnFromSearch,
  SEARCH_INPUT_ID,
} from "./before-search"
import { containsQueryTerm, removeAllQueryTerms } from "./query/query-terms"
import { isSearchActive, isTreeSearchInProgress } from "./tree/active-search"

/** Up to three letters match so much that they are seldom all that the user means to type. */
const pauseAfter = (text: string) => (text.length <= 3 ? 1000 : 200)

let typingId = 0
let waiting: { timer: ReturnType<typeof setTimeout>; text: string } | undefined

/** Searches under the zoomed item; an empty text ends the search. The focus stays where it is. */
export function runSearch(text: string, id?: number): void {
  if (id === undefined) cancelScheduledSearch()
  navigateToSearch(text, id)
  // Going where the page already is leaves the state as it was.
  if (id !== undefined && getAppState().searchQueryId !== id) updateState({ searchQueryId: id })
}

/** Takes what is typed into the search box, and searches for it once the typing pauses. */
export function scheduleSearch(text: string): void {
  takeWaitingText()
  typingId += 1
  const wait = () => setTimeout(search, pauseAfter(text))
  const search = () => {
    // The search might hide the selected rows, and the next keys would still act on them.
    if (getSelectedItems().length) cancelScheduledSearch()
    // A dialog closes when the page shows another place, and a zoom that is on its way would end where it began.
    else if (isDialogOpen() || animationsAreInProgress()) waiting!.timer = wait()
    else runScheduledSearch()
  }
  if (text) waiting = { text, timer: wait() }
  else runSearch("", typingId)
}

/** Ends the pause early. False when no typed text was waiting. */
export function runScheduledSearch(): boolean {
  const text = takeWaitingText()
  if (text === undefined) return false
  runSearch(text, typingId)
  guides.fireTrackerEvent("searchTyped")
  return true
}

/** Drops a search that hasn't begun when the user goes back to a row: it might take that row off the page. */
export function dropSearchWhenWriting(): void {
  document.addEventListener("focusin", ({ target }) => {
    if (!(target as Element).classList.contains("content")) return
    if (waiting) cancelScheduledSearch()
    if (!isSearchActive()) forgetPlaceBeforeSearch()
  })
}

/** Drops typed text that still waits. The box then shows the page's query again. */
export function cancelScheduledSearch(): void {
  if (takeWaitingText() !== undefined) updateState({ searchQueryId: typingId })
}

/** While the state's `searchQueryId` is lower, its query is older than the text in the box. */
export function getSearchTypingCounter(): number {
  return typingId
}

export function exitSearch(): void {
  cancelScheduledSearch()
  if (!currentQuery()) return
  // Only whoever has emptied the box himself may want to type something else there.
  if (!getCurrentlyFocusedContent()) blurFocusedContentOrInput()
  navigateToSearch(null)
  guides.fireTrackerEvent("searchCancelled")
}

/** Takes the focus from the search box back to the outline. */
export function clearSearch(exit = true): void {
  if (exit) exitSearch()
  if (!getCurrentlyFocusedContent()) blurFocusedContentOrInput()
  shell.drawNow()
  if (getCurrentlyFocusedContentOrInput() || getSelectedItems().length) return

  if (!returnFromSearch()) comeBackTo(savedViewState(Location.current))
}

/** Goes on into the results. Until there are any, what is typed belongs to the search box. */
export async function enterResults(): Promise<void> {
  // Run later, the search would take away the row that is being written in.
  runScheduledSearch()
  const box = document.activeElement
  const query = currentQuery()
  const hasRows = () => !!firstRowOf(getAppState().currentItem!)
  while (isTreeSearchInProgress() && !hasRows()) await new Promise(requestAnimationFrame)
  if (document.activeElement !== box || currentQuery() !== query) return
  if (!isSearchActive() || hasRows()) clearSearch(false)
}

/** What Esc does: it ends the search, or else goes back and forth between the outline and the search box. */
export function toggleSearchBoxFocus(): void {
  const input = document.getElementById(SEARCH_INPUT_ID)
  if (isSearchActive() || currentQuery()) {
    clearSearch()
  } else if (input && document.activeElement === input) {
    cancelScheduledSearch()
    input.blur()
    if (!returnFromSearch()) focusFirstChildOfSelected()
  } else {
    noteStateBeforeBox()
    if (!platformFlags.mobileLayout) focusOrBlurSearchBox()
  }
}

/** What Ctrl+F does. In the box, it selects the text. */
export function enterSearchBox(event: KeyboardEvent): void {
  const input = document.getElementById(SEARCH_INPUT_ID)
  if (!input) return
  event.preventDefault()
  if (document.activeElement !== input) noteStateBeforeBox()
  focusSearchBox()
}

export function focusOrBlurSearchBox(): void {
  const input = document.getElementById(SEARCH_INPUT_ID)
  if (document.activeElement === input) input?.blur()
  else input?.focus()
}

export function focusSearchBox(): void {
  if (platformFlags.mobileLayout) return
  const input = document.querySelector<HTMLInputElement>(`#${SEARCH_INPUT_ID}`)
  input?.focus()
  input?.select()
}

export function toggleSearchTerm(term: string): void {
  const text = currentQuery()
  searchFinished(containsQueryTerm(text, term) ? removeAllQueryTerms(text, term).text : `${text.trim()} ${term}`)
}

export function replaceSearchTerm(old: string, term: string): void {
  if (old === term) toggleSearchTerm(term)
  else searchFinished(`${removeAllQueryTerms(currentQuery(), old).text.trim()} ${term}`)
}

/** A tag that isn't in the query yet flies from its element into the box first. False when the tag was taken out. */
export function toggleTagInSearch(tag: string, element?: HTMLElement): boolean {
  noteWrittenState()
  // Whoever writes in a row that also matches writes on there, but not over selected text. On a touch screen the keyboard
  // would cover the results.
  const isWriting = getCurrentlyFocusedContent() && getSelection()?.isCollapsed
  if (platformFlags.mobileLayout || !isWriting) blurFocusedContentOrInput()
  if (containsQueryTerm(currentQuery(), tag)) {
    toggleSearchTerm(tag)
    return false
  }
  if (!element) return false
  const unlessActed = view.beforeWait()
  void animateIntoSearchBox(element).then(() =>
    unlessActed(() => {
      if (!containsQueryTerm(currentQuery(), tag)) toggleSearchTerm(tag)
    }),
  )
  return true
}

const currentQuery = () => Location.current?.getSearchString() ?? ""

/** With a blank at its end, so that its last word doesn't count as still being typed. */
function searchFinished(text: string) {
  runSearch(text.trim() && `${text.trim()} `)
}

function takeWaitingText(): string | undefined {
  const text = waiting?.text
  clearTimeout(waiting?.timer)
  waiting = undefined
  return text
}
