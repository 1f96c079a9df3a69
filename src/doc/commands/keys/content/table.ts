/*
 * Ties the keys pressed in a name or note to what they do. Each binding pairs a handler with its
 * key names, and inContent or unless turns the event into the row, item and content that the
 * handler works on. With unless, a refusal is checked first and cancels the key. The handlers
 * below either change the text and caret themselves or pass the item on to the outline's commands,
 * and they differ in when they cancel the event: a key that is not cancelled keeps its effect in
 * the browser.
 */
import { focusItemNameEnd, getCaretInContent, setCaretInContent } from "../../../../editor/caret"
import { editNote, getCurrentlyFocusedContent, saveContentDebounced, setContentText } from "../../../../editor/content"
import {
  acceptDateAutocomplete,
  closeTagAutocomplete,
  Executors,
  isDateAutocompleteOpen,
  isForTagMenu,
  selectTagAutocompleteItem,
} from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { reportLog } from "../../../../org/errors/report"
import { platformFlags } from "../../../../org/platform/flags"
import { guides } from "../../../../org/ports/guides"
import { getAppState } from "../../../../org/state/store"
import type { Item } from "../../../classes/item"
import { keepRowsInView } from "../../../screen/pointer"
import { getProjectReferenceFromElement } from "../../../screen/rows"
import { contentTextFromElement } from "../../../text/content-text"
import { changeOutline } from "../../../undo/change-outline"
import { toggleComplete } from "../../completion"
import {
  copyInternalLinkOf,
  copyMirrorCodeOf,
  deleteProjectsWithWarning,
  duplicate,
  focusName,
  indentOrOutdent,
  moveProjectsUpOrDown,
} from "../../items"
import { itemSelectAll, startItemSelectionWithProject } from "../../selection"
import { buildKeyBindings } from "../../shortcuts"
import { zoomTo } from "../../zoom"
import { pressDown, pressLeft, pressRight, pressUp } from "./arrows"
import {
  type ContentKey,
  type ContentKeyEvent,
  inContent,
  notDeletable,
  readOnlyItem,
  readOnlyTree,
  unless,
} from "./content-key"
import { pressEnter } from "./enter"
import { foldOneLevel, toggleFolding, unfoldOneLevel } from "./fold"
import { pressBackspace } from "./merge"

declare module "../../../../metal/keys" {
  interface Services {
    "editor:item-from-keyboard-event": (event: { currentTarget: EventTarget | null }) => Item | undefined
  }
}

const { macOS, iOS, windows, ctrlSelectAll } = platformFlags
/**
 * Where a key exists on one platform only, the other side is false, which takes the place of a key
 * name in the bindings.
 */
const mac = <A, B>(onMac: A, elsewhere: B): A | B => (macOS ? onMac : elsewhere)
/** The modifier of the keys that move items and zoom. */
export const moving = mac("ctrl", "alt")
/** The modifiers that make a letter a command. With Option, a Mac and an iPad write other letters. */
export const commanding = macOS || iOS ? "meta+shift" : "alt+shift"

/** The keys of a name or note that is being edited. */
export const contentKeyBindings = buildKeyBindings([
  [pressUp, ["up", mac("ctrl+p", false)]],
  [pressDown, ["down", mac("ctrl+n", false)]],
  [pressLeft, ["left"]],
  [pressRight, ["right"]],
  [pressEnter, ["return"]],
  // The keyboard of iOS holds Shift down by itself wherever a sentence may begin.
  [iOS ? pressEnter : unless(readOnlyItem, toggleNote), ["shift+return"]],
  [unless(notDeletable, deleteItem), ["ctrl+shift+backspace", "meta+shift+backspace"]],
  [unless(readOnlyItem, toggleCompletion), ["ctrl+return", "meta+return"]],
  [inContent(({ event }) => event.preventDefault()), ["alt+return", "ctrl+shift+return"]],
  [unless(readOnlyItem, ({ content, event }) => pressBackspace(content, event)), ["backspace", "shift+backspace"]],
  [(event: ContentKeyEvent) => hooks("editor:keyboard-shortcut:del", event, undefined), ["del", mac("ctrl+d", false)]],
  [unless(readOnlyTree, pressTab), ["tab"]],
  [unless(readOnlyTree, key => indentName(key, "outdent", true)), ["shift+tab"]],
  [inContent(zoomIn), zoomKeys("right", ".")],
  [inContent(zoomOut), zoomKeys("left", ",")],
  [foldOneLevel, ["ctrl+up", "meta+up"]],
  [unfoldOneLevel, ["ctrl+down", "meta+down"]],
  [toggleFolding, ["ctrl+space"]],
  [inContent(duplicateItem), [`${commanding}+d`]],
  [inContent(copyMirrorCode), [`${commanding}+m`]],
  [unless(readOnlyTree, key => moveRow(key, "up")), [`${moving}+shift+up`, "meta+shift+up"]],
  [unless(readOnlyTree, key => moveRow(key, "down")), [`${moving}+shift+down`, "meta+shift+down"]],
  [unless(readOnlyTree, key => indentName(key, "outdent")), [`${moving}+shift+left`]],
  [unless(readOnlyTree, key => indentName(key, "indent")), [`${moving}+shift+right`]],
  [inContent(selectAll), ["meta+a", !macOS && (windows || ctrlSelectAll) && "ctrl+a"]],
  [inContent(key => growSelection(key, "up")), ["shift+up"]],
  [inContent(key => growSelection(key, "down")), ["shift+down"]],
  [inContent(copyLink), [`${commanding}+l`]],
])

/** Answers the service that tells features which item a key was pressed in. */
export function itemFromKeyboardEvent(event: { currentTarget: EventTarget | null }): Item | undefined {
  // Must be called while the event is being dispatched, because the browser clears currentTarget
  // afterwards.
  return getProjectReferenceFromElement(event.currentTarget as Element).getItem()
}

/**
 * Outside macOS, "right" and "." give alt+right, alt+., meta+., alt+meta+shift+., alt+shift+. and
 * meta+shift+. as keys. With "," the fifth entry is false, so that combination isn't bound to
 * zooming out.
 */
export function zoomKeys(arrow: string, sign: string): (string | false)[] {
  return [
    `${moving}+${arrow}`,
    `${moving}+${sign}`,
    `meta+${sign}`,
    `${moving}+meta+shift+${sign}`,
    sign === "." && `${moving}+shift+${sign}`,
    `meta+shift+${sign}`,
  ]
}

function toggleNote({ event, content, row, isName }: ContentKey) {
  event.preventDefault()
  if (isName) editNote(content)
  else focusItemNameEnd(row)
}

function deleteItem({ event, item }: ContentKey) {
  event.preventDefault()
  if (item) deleteProjectsWithWarning([item])
}

function toggleCompletion({ event, item }: ContentKey) {
  // Returns before the event is cancelled, so for a backlink root the key stays with the browser.
  if (!item || item.isBacklinkRoot) return
  event.preventDefault()
  void toggleComplete([item])
}

/**
 * Whatever is open over the text has first claim on Tab, so the order of the branches matters.
 * Only when none of it takes the key does Tab indent the item, or write a tab character if the
 * caret is in a note.
 */
function pressTab(key: ContentKey) {
  const { event, content, item, isName } = key
  event.preventDefault()
  if (Executors.execute()) {
    event.stopPropagation?.()
  } else if (isDateAutocompleteOpen()) {
    // An event made up by a caller may have no stopPropagation, hence the optional call.
    event.stopPropagation?.()
    acceptDateAutocomplete()
  } else if (isForTagMenu("Tab")) {
    selectTagAutocompleteItem()
  } else if (isName) {
    closeTagAutocomplete()
    if (item) indentOrOutdent([item], "indent")
  } else {
    // The caret is read before the text is replaced and set again after it. With "cd" selected in
    // "abcde", the offsets 2 and 4 give "ab", a tab and "e", and the caret lands at 3.
    const caret = getCaretInContent(content)
    setContentText(content, contentTextFromElement([content]).insertAtCaret("\t", caret).getText())
    saveContentDebounced(content)
    setCaretInContent(content, caret.start + 1)
  }
}

function indentName({ event, item, isName }: ContentKey, direction: "indent" | "outdent", alsoPrevents = false) {
  // In a note nothing is indented. Shift+Tab is cancelled there all the same, as it would
  // otherwise move the focus out of the note; the arrow combinations are left to the browser.
  if (isName || alsoPrevents) event.preventDefault()
  if (isName && item) indentOrOutdent([item], direction)
}

function zoomIn({ event, reference }: ContentKey) {
  event.preventDefault()
  // The tracker hears of the zoom only after zoomTo has resolved.
  void zoomTo(reference, "first_child").then(() => guides.fireTrackerEvent("zoomedIn"))
}

function zoomOut({ event }: ContentKey) {
  event.preventDefault()
  // Starts from the item that the page shows, not from the row in which the key was pressed. At
  // the top there is no parent and nothing happens.
  const parent = getAppState().currentItem?.parent
  if (parent) void zoomTo(parent.projectReference, "last_selected").then(() => guides.fireTrackerEvent("zoomedOut"))
}

function moveRow({ event, reference, item, isName }: ContentKey, direction: "up" | "down") {
  // In a note the event isn't cancelled, so the combination can still select text there.
  if (!isName || !item) return
  event.preventDefault()
  moveProjectsUpOrDown([item], direction)
  keepRowsInView([reference])
}

function duplicateItem({ event, reference, item }: ContentKey) {
  event.preventDefault()
  const parent = reference.getParent()
  if (!item || !parent) return
  changeOutline(() => {
    // An item at priority 4 asks for its copy at 5, directly after itself. If no copy comes back,
    // the focus stays where it was.
    const [copy] = duplicate([reference], parent, item.priority + 1) ?? []
    if (copy) focusName(copy)
  })
}

function copyMirrorCode({ event, item }: ContentKey) {
  event.preventDefault()
  // A missing item is logged, while one that can't be displayed, or a backlink root, is passed
  // over silently.
  if (!item) {
    reportLog("no item has been found")
    return
  }
  if (!item.isDisplayable() || item.isBacklinkRoot) return
  copyMirrorCodeOf(item)
}

function copyLink({ event, item }: ContentKey) {
  event.preventDefault()
  if (item) copyInternalLinkOf(item)
}

/** The text selection grows first. When it has nowhere to go in this name, whole items are selected. */
function growSelection({ event, content, item, isName }: ContentKey, direction: "up" | "down") {
  // Stops the event in notes as well, before the check that leaves the rest to the browser.
  event.stopPropagation?.()
  if (!isName || !item) return
  const { start, end, reversed } = getCaretInContent(content)
  const edge = direction === "up" ? 0 : contentTextFromElement([content]).getPlainText().length
  // The end of the selection that moves is its start if it was made backwards. In a name of 5
  // characters, a forward selection from 2 to 5 is at the edge for "down"; made backwards its
  // moving end is 2, so the browser may still shrink it.
  if ((reversed ? start : end) === edge) {
    event.preventDefault()
    startItemSelectionWithProject(item, direction)
    return
  }
  // On Windows the browser leaves the caret where it is in the first and the last line.
  requestAnimationFrame(() => {
    // By the next frame the browser has handled the key. If the focus has gone elsewhere the press
    // is dropped; if both offsets are unchanged, the text selection couldn't grow and items are
    // selected instead.
    if (getCurrentlyFocusedContent() !== content) return
    const caret = getCaretInContent(content)
    if (caret.start === start && caret.end === end) startItemSelectionWithProject(item, direction)
  })
}

function selectAll({ event, content }: ContentKey) {
  const { start, end } = getCaretInContent(content)
  // In "hello" the first press is left to the browser, which selects the text; the second finds 0
  // to 5 selected and goes on to the items. An empty text passes the test at once, since 0 >= 0.
  if (start === 0 && end >= contentTextFromElement([content]).getPlainText().length) {
    event.preventDefault()
    itemSelectAll()
  } else {
    event.stopPropagation?.()
  }
}
