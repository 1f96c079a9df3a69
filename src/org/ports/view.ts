import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import type { TagAutocompleterState } from "../../doc/tagging/tag-autocompleter"
import { definePort } from "../../metal/port"
import type { ScrollPlace } from "./shell"

/** Where the user is editing, kept around undo and redo, merges, navigation and search. */
export interface ClientViewState {
  itemSelectionState: unknown
  /** How many matches a running search must show to fill the page down to where it was scrolled. */
  searchBatchSize: number | null
  editingContentInfo?: EditingContentInfo | null
  selectedProjectReference?: Reference
  scrollPosition?: number
  /** Goes before the position, which means another row when other rows above it are drawn. */
  scrollPlace?: ScrollPlace | undefined
}

export interface EditingContentInfo {
  formatFlags: unknown
  projectReference: Reference
  contentType: "name" | "note"
  caret: { start: number; end: number; reversed: boolean }
  /** The text in which the caret's offsets count. Others may change it before the caret is put back. */
  plainText: string
  /** Typed text that the item doesn't hold yet, as markup. */
  changedContentText?: string
  tagAutocompleterState?: TagAutocompleterState
}

export interface CaptureOptions {
  editingContentInfo?: boolean
  editingContentText?: boolean
  tagAutocompleterState?: boolean
  selectedProject?: boolean
  scrollPosition?: boolean
}

export interface RestoreOptions {
  scrollToFocusBehavior?: "doNotScroll" | "doNotScrollIfOnScreen" | null
  focusAfterRestore?: boolean
}

/** What the model, undo and sync ask of the outline on the page. The page binds it when its commands load. */
export interface ViewPort {
  /**
   * Call it before a timer, a request or an animation after which the caret, the page or the selection is to move. Its
   * answer does that and says so, unless the user has acted meanwhile: he may be writing elsewhere. `orIfLost` lets a
   * caret be placed all the same when nothing has the focus, since the next letters would go nowhere.
   */
  beforeWait(): (move: () => void, orIfLost?: boolean) => boolean
  /** Resolves when the caret is outside the item and all below it. While a menu or dialog borrows the focus, it isn't. */
  untilCaretLeaves(item: Reference): Promise<void>
  /**
   * Notes the row that is being written in, before the outline changes without the user. The answer keeps it on the page
   * until the caret leaves it, though it may now be hidden as completed, or no longer match the search.
   */
  keepWrittenRow(): () => void
  saveClientViewState(options?: CaptureOptions): ClientViewState
  restoreClientViewState(state: ClientViewState, options?: RestoreOptions): void
  restoreSelectionState(saved: unknown): void
  /** Makes an empty child and puts the caret into it. */
  addChild(parent: Reference, priority?: number): Reference | undefined
  /**
   * Saves the text being edited to its item, as its own step. With `isTypingOn`, what is typed before the next pause
   * joins that step.
   */
  saveEditingContent(isTypingOn?: boolean): void
  /**
   * Notes the caret before changes from elsewhere are merged. The answer finds it a row if it has lost its own. A feature
   * of this page knows what was written in a row that it takes away: those words don't come along.
   */
  keepCaretThroughMerge(state: ClientViewState, byFeature?: boolean): () => void
  /**
   * Notes the caret before something takes the focus from the text. The answer puts it back, or nearby if the row is gone
   * by then, unless something has the focus. What opens over the page calls `borrowFocus`, which asks for this.
   */
  noteCaret(): () => void
  /** Takes the focus from the text being edited, which saves it. */
  blurFocusedContent(): void
  blurFocusedContentOrInput(): void
  navigate(
    to: Reference,
    searchQuery?: string | null,
    moveFocus?: boolean,
    searchQueryId?: string | number,
    saveLocation?: boolean,
    replaceHistory?: boolean,
  ): void
  focusFirstChildOfSelected(): void
  /** Notes the row next to the item's, before the item may go. The answer puts the caret there. */
  noteNeighbour(item: Item): () => void
  isWindowFocused(): boolean
  windowFocusHandler(): void
  windowBlurHandler(): void
  logoutUser(): Promise<void>
}

export const view = definePort<ViewPort>("view", {
  beforeWait: () => move => {
    move()
    return true
  },
  untilCaretLeaves: async () => {},
  keepWrittenRow: () => () => {},
  saveClientViewState: () => ({ itemSelectionState: [], searchBatchSize: null }),
  restoreClientViewState: () => {},
  restoreSelectionState: () => {},
  addChild: () => undefined,
  saveEditingContent: () => {},
  keepCaretThroughMerge: () => () => {},
  noteCaret: () => () => {},
  blurFocusedContent: () => {},
  blurFocusedContentOrInput: () => {},
  navigate: () => {},
  focusFirstChildOfSelected: () => {},
  noteNeighbour: () => () => {},
  isWindowFocused: () => true,
  windowFocusHandler: () => {},
  windowBlurHandler: () => {},
  logoutUser: async () => {},
})
