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
  editingContentInfo?: WrittenPlace | null
  selectedProjectReference?: Reference
  scrollPosition?: number
  /** Goes before the position, which means another row when other rows above it are drawn. */
  scrollPlace?: ScrollPlace | undefined
}

/** Where the user writes: a text, and the caret in it. */
export interface WrittenPlace {
  projectReference: Reference
  contentType: "name" | "note"
  /** In plain characters; -1 stands for the end of the text. */
  caret: { start: number; end: number; reversed: boolean }
  /** The text in which the caret's offsets count. Others may change it before the caret is put back. */
  plainText: string
  /** Chosen for the next letter. */
  formatFlags?: unknown
  /** The user has moved the row into a closed list, or closed one around it, and has written nowhere since. */
  isOutOfSight?: boolean
  /** Typed text that the item doesn't hold yet, as markup. */
  changedContentText?: string
  tagAutocompleterState?: TagAutocompleterState
  /** Where to go on when the row has been moved or deleted. Noted only where that may happen, since it takes a while. */
  surroundings?: {
    sourceId: string
    /** What a mirror, or an item inside one, shows. */
    originalId?: string | undefined
    name: string
    /** Others may join the row with it. */
    below?: { id: string; name: string } | undefined
    isReadOnly: boolean
    /** From the inside out, with the place among their children and the ids of the nearest ones above it. */
    parents: { id: string; priority: number; above: string[] }[]
    /** Around a mirror's original, from the inside out, if others read beside the mirror who can't read there. */
    home: string[]
    /** The nearest first. */
    neighbours: { id: string; isAbove: boolean }[]
  }
}

export interface CaptureOptions {
  editingContentInfo?: boolean
  editingContentText?: boolean
  tagAutocompleterState?: boolean
  selectedProject?: boolean
  scrollPosition?: boolean
  /** Also notes where to go on if the row should be gone by then. */
  surroundings?: boolean
}

/**
 * For a place to which the caret returns later: what is half typed now has been saved by then, and others may have changed
 * it.
 */
export const withoutHalfTyped: CaptureOptions = { editingContentText: false, tagAutocompleterState: false }

export interface RestoreOptions {
  scrollToFocusBehavior?: "doNotScroll" | "doNotScrollIfOnScreen" | null
  focusAfterRestore?: boolean
  /** If the place is in a closed list, that opens; if a search hides it, the search ends. */
  bringsIntoSight?: boolean
  /** Where the caret goes when the state names no place that is still there: where `blurFocusedContentOrInput` took it from. */
  left?: WrittenPlace | undefined
}

/** What the model, undo and sync ask of the outline on the page. The page binds it when its commands load. */
export interface ViewPort {
  /**
   * Call it before a timer, a request or an animation after which the caret, the page or the selection is to move. Its
   * answer does that and says so, unless the user has acted meanwhile: he may be writing elsewhere. `orIfLost` lets a
   * caret be placed all the same when nothing has the focus, since the next letters would go nowhere.
   */
  beforeWait(): (move: () => void, orIfLost?: boolean) => boolean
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
   * Runs a change that the user hasn't asked for, or that may take away the row in which he writes. His place, caret and
   * selection stay, and so does that row, also where it would now be hidden as completed, or no longer match the search. If
   * it is gone, he goes on nearby.
   *
   * If `others` delete the row, words not sent yet move to a new row. A `feature` knows the words that it takes away.
   */
  keepPlace<T>(change: () => T, by: "others" | "feature"): T
  /**
   * False unless the user writes in the item or below it. Else the change runs as soon as he has left it, and is taken back
   * with the newest step of undo.
   */
  onceLeft(item: Item, change: () => void): boolean
  /**
   * Call it before something takes the focus from the text for a while. Until `returnCaret`, the user counts as writing
   * there. What opens over the page does both by `FocusLoan`.
   */
  lendCaret(): void
  /**
   * Puts the caret back, or nearby if others have taken the row away. If the user has put it out of sight himself, nothing
   * gets the caret. Answers whether the caret is back: not so when there was none, or when a text has the focus.
   */
  returnCaret(): boolean
  /** Takes the focus from what is being edited, which saves it. Answers where the caret was, for `restoreClientViewState`. */
  blurFocusedContentOrInput(): WrittenPlace | undefined
  navigate(
    to: Reference,
    searchQuery?: string | null,
    moveFocus?: boolean,
    searchQueryId?: string | number,
    saveLocation?: boolean,
    replaceHistory?: boolean,
  ): void
  isWindowFocused(): boolean
}

export const view = definePort<ViewPort>("view", {
  beforeWait: () => move => {
    move()
    return true
  },
  saveClientViewState: () => ({ itemSelectionState: [], searchBatchSize: null }),
  restoreClientViewState: () => {},
  restoreSelectionState: () => {},
  addChild: () => undefined,
  saveEditingContent: () => {},
  keepPlace: change => change(),
  onceLeft: () => false,
  lendCaret: () => {},
  returnCaret: () => false,
  blurFocusedContentOrInput: () => undefined,
  navigate: () => {},
  isWindowFocused: () => true,
})
