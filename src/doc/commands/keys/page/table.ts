/*
 * Binds the page-wide keys to their actions. A table pairs handlers with key lists;
 * registerPageKeys hands each pair to the global shortcuts and then adds the middleware by which
 * Backspace and Delete remove selected items. Small wrappers decide at each press whether an
 * action runs and whether the browser's own is cancelled, judging by the focus and by whether the
 * keys mean the item selection. Some actions are reached through hooks or registered services
 * instead of imports.
 */
import {
  editsName,
  focusFirstChildOfSelected,
  focusFirstProject,
  focusLastProject,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
  saveEditingContent,
} from "../../../../editor/content"
import { closeTagAutocomplete, Dismissers, Executors, isTagAutocompleteOpen } from "../../../../editor/signals"
import { hooks, ioc } from "../../../../metal/registries"
import { hideMessage, isMessageShowing } from "../../../../org/messages"
import { platformFlags } from "../../../../org/platform/flags"
import { account } from "../../../../org/ports/account"
import { getAppState } from "../../../../org/state/store"
import { setItemType } from "../../../layouts"
import { getMainProjectTree } from "../../../lookups/open-trees"
import { scheduleImmediatePushAndPoll } from "../../../sync/driver"
import { redo, undo } from "../../../undo/undo"
import { placeIn, putCaret } from "../../caret"
import { completeItemSelectedProjects, toggleCompletedVisibility } from "../../completion"
import { deleteItemSelectedProjects } from "../../items"
import { navigate, navigateBackward, navigateForward } from "../../location"
import { print } from "../../page"
import { expandItemSelectionUpOrDown, itemSelectAll, keysMeanSelection } from "../../selection"
import { addGlobalKeyboardShortcut, type KeyBinding } from "../../shortcuts"
import { commanding, moving, zoomKeys } from "../content/table"
import { copyMirrorsOfSelectedItems, indentSelection, moveSelection, outdentSelection } from "./selection-keys"

declare module "../../../../metal/keys" {
  interface HookValues {
    "keyboard-shortcut:backspace": KeyboardEvent
    "keyboard-shortcut:del": KeyboardEvent
    "keyboard-shortcut:switchToH1Mode": KeyboardEvent
    "keyboard-shortcut:switchToH2Mode": KeyboardEvent
    "keyboard-shortcut:switchToParagraphMode": KeyboardEvent
  }
  // The table looks these up with ioc.maybe at the moment of the key press, so a key whose service
  // isn't registered simply runs no action.
  interface Services {
    /** The jump-to switcher. */
    switcher: {
      open(event?: Event, initialText?: string): void
      selectNext(event?: Event): void
      selectPrevious(event?: Event): void
      isOpen(): boolean
    }
    "starred:toggle-current": () => void
    "search:toggle-focus": () => void
    "todo:toggle-selection": () => void
  }
}

const { macOS, windows, packagedApp } = platformFlags
// Menus and help show the keys of Windows everywhere but on macOS, so Linux has those beside its own.
const layoutKeys = (digit: number) => [!macOS && `alt+ctrl+${digit}`, !windows && `alt+meta+${digit}`]
/**
 * With digit 9, macOS gets meta+shift+9 and ctrl+shift+9, Windows gets meta+shift+9 and
 * alt+shift+9, and Linux gets all three. A condition that fails leaves false in the list in place
 * of a key.
 */
const siblingKeys = (digit: number) => [
  `meta+shift+${digit}`,
  !macOS && `alt+shift+${digit}`,
  !windows && `ctrl+shift+${digit}`,
]

/**
 * The action doesn't receive the event, so a handler that needs it must stand in the table
 * unwrapped and cancel the browser's action itself.
 */
const prevented = (action: () => unknown) => (event: KeyboardEvent) => {
  event.preventDefault()
  action()
}
const nothingFocused = () => getCurrentlyFocusedContentOrInput() === null
/**
 * While something is focused the event is left untouched, so the key keeps its usual meaning
 * there.
 */
const whenNothingFocused = (action: () => void) => (event: KeyboardEvent) => {
  if (nothingFocused()) prevented(action)(event)
}
/** In text the same keys select words or lines, which is left to the browser. */
const whileSelected =
  <A extends unknown[]>(action: (...args: A) => void) =>
  (...args: A) => {
    // The order of wrapping matters. Inside prevented, the browser's action is cancelled even if
    // nothing is selected; used alone, as for moving, the key then stays with the browser.
    if (keysMeanSelection()) action(...args)
  }
const runHook = (name: Parameters<typeof hooks>[0] & `keyboard-shortcut:${string}`) => (event: KeyboardEvent) =>
  hooks(name, event, undefined)

/** In a dialog's text field undo and redo mean that field. */
const inOwnField = () => {
  const focused = getCurrentlyFocusedContentOrInput()
  // With no focus at all this is false, so undo and redo then act on the outline, just as they do
  // in an element of class "content".
  return focused !== null && !focused.classList.contains("content")
}
const outsideFields = (action: () => void) => (event: KeyboardEvent) => {
  if (!inOwnField()) prevented(action)(event)
}
const inName = (action: () => void) => (event: KeyboardEvent) => {
  const content = getCurrentlyFocusedContent()
  // Runs when no content is focused or when the focused one is a name. In other content the key is
  // left to the browser.
  if (!content || editsName(content)) prevented(action)(event)
}
const unlessTabWalks = (action: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
  const active = document.activeElement as HTMLElement | null
  // Buttons and fields are reached by Tab, and left by it.
  const isFree = !active || active === document.body
  // With the focus free, the selection decides. Otherwise only an element outside the Tab order,
  // with a negative tabIndex, lets the action run; a button with tabIndex 0 keeps Tab for walking
  // on.
  if (isFree ? keysMeanSelection() : active.tabIndex < 0) action(event)
}

/**
 * Handlers not wrapped in prevented, such as those for Tab, the switcher or copying mirrors, get
 * the raw event and have to decide about the browser's action themselves.
 */
const bindings: KeyBinding<KeyboardEvent>[] = [
  // The zoom keys act in names only. Elsewhere the browser would leave the page by them.
  [event => event.preventDefault(), [...zoomKeys("left", ","), ...zoomKeys("right", "."), `${moving}+shift+,`]],
  [runHook("keyboard-shortcut:backspace"), ["backspace"]],
  [prevented(saveNow), ["ctrl+s", "meta+s"]],
  [prevented(print), [macOS ? "meta+p" : "ctrl+p"]],
  [outsideFields(undo), ["ctrl+z", "meta+z"]],
  [outsideFields(redo), ["ctrl+shift+z", "meta+shift+z", "ctrl+y", "meta+y"]],
  [prevented(toggleCompletedVisibility), ["ctrl+o", "meta+o", platformFlags.safari && "meta+shift+o"]],
  [inName(focusFirstProject), ["ctrl+home", "meta+home"]],
  [inName(focusLastProject), ["ctrl+end", "meta+end"]],
  [prevented(pressEscape), ["esc"]],
  [prevented(toggleShortcutHelp), ["ctrl+/", "meta+/", "ctrl+shift+/", "meta+shift+/"]],
  [prevented(() => ioc.maybe("starred:toggle-current")?.()), ["ctrl+shift+8", "meta+shift+8", "ctrl+*", "meta+*"]],
  [event => ioc.maybe("switcher")?.open(event), ["meta+k", !macOS && "ctrl+k"]],
  [event => ioc.maybe("switcher")?.selectNext(event), ["ctrl+;", "meta+;"]],
  [event => ioc.maybe("switcher")?.selectPrevious(event), ["ctrl+shift+;", "meta+shift+;"]],
  [goHome, ["ctrl+'", "meta+'"]],
  [prevented(() => goToSiblingPage("previous")), siblingKeys(9)],
  [prevented(() => goToSiblingPage("next")), siblingKeys(0)],
  [navigateBackward, packagedApp ? ["ctrl+[", "meta+["] : []],
  [navigateForward, packagedApp ? ["ctrl+]", "meta+]"] : []],
  [prevented(whileSelected(completeItemSelectedProjects)), ["ctrl+return", "meta+return"]],
  [prevented(whileSelected(() => deleteItemSelectedProjects())), ["ctrl+shift+backspace", "meta+shift+backspace"]],
  [pressTab, ["tab"]],
  [unlessTabWalks(outdentSelection), ["shift+tab"]],
  [whileSelected(moveSelection("up")), [`${moving}+shift+up`, "meta+shift+up"]],
  [whileSelected(moveSelection("down")), [`${moving}+shift+down`, "meta+shift+down"]],
  [whileSelected(outdentSelection), [`${moving}+shift+left`]],
  [whileSelected(indentSelection), [`${moving}+shift+right`]],
  [whenNothingFocused(itemSelectAll), ["meta+a", !macOS && "ctrl+a"]],
  [whenNothingFocused(() => expandItemSelectionUpOrDown("up")), ["shift+up"]],
  [whenNothingFocused(() => expandItemSelectionUpOrDown("down")), ["shift+down"]],
  [copyMirrorsOfSelectedItems, [`${commanding}+m`]],
  [runHook("keyboard-shortcut:del"), ["del"]],
  [showFocusedAsBullets, layoutKeys(8)],
  [() => ioc.maybe("todo:toggle-selection")?.(), layoutKeys(9)],
  [runHook("keyboard-shortcut:switchToH1Mode"), [macOS ? "alt+meta+1" : "alt+ctrl+1"]],
  [runHook("keyboard-shortcut:switchToH2Mode"), [macOS ? "alt+meta+2" : "alt+ctrl+2"]],
  [runHook("keyboard-shortcut:switchToParagraphMode"), [macOS ? "alt+meta+3" : "alt+ctrl+3"]],
]

export function registerPageKeys(): void {
  for (const [handler, keys] of bindings) addGlobalKeyboardShortcut(handler, keys)

  // Selected items go by Backspace and Delete. With nothing focused the browser would go back a page instead.
  hooks.middleware("keyboard-shortcut:backspace", (event, next) => {
    if (nothingFocused()) event.preventDefault()
    // A deletion that reports true ends the chain here; otherwise the event goes on to the next
    // middleware.
    return deleteSelection(event) || next(event)
  })
  hooks.middleware("keyboard-shortcut:del", (event, next) => deleteSelection(event) || next(event))
}

/**
 * Returns whether the key press has been used up. When the keys don't mean the selection it
 * answers false and leaves the event alone, so text editing can still handle it. Otherwise the
 * browser's action is cancelled, whatever the deletion then reports.
 */
function deleteSelection(event: KeyboardEvent): boolean {
  if (!keysMeanSelection()) return false
  event.preventDefault()
  return deleteItemSelectedProjects(20)
}

function saveNow() {
  // The text being edited is saved first, so that the push that follows can take it along.
  saveEditingContent()
  scheduleImmediatePushAndPoll()
}

function pressEscape() {
  // One press does one thing, in this order: a registered dismisser, then the tag list, then the
  // search box or a message. A showing message is hidden unless the focus is in the search box,
  // where Escape toggles the search focus instead.
  if (Dismissers.dismiss()) return
  if (isTagAutocompleteOpen()) closeTagAutocomplete()
  else if (!isMessageShowing() || document.activeElement?.classList.contains("searchBoxInput")) {
    ioc.maybe("search:toggle-focus")?.()
  } else hideMessage()
}

function pressTab(event: KeyboardEvent) {
  // A waiting executor takes Tab for itself, and stopping the event keeps it from handlers further
  // up. Only when none has acted can Tab indent the selection.
  if (Executors.execute()) {
    event.preventDefault()
    event.stopPropagation()
  } else {
    unlessTabWalks(indentSelection)(event)
  }
}

function toggleShortcutHelp() {
  // A setting that has no value yet counts as hidden, so the first press shows the help.
  const shown = getAppState().settings.show_keyboard_shortcuts
  account.changeSettings({ show_keyboard_shortcuts: !shown })
}

function goHome() {
  navigate(getMainProjectTree().getRootProject().projectReference)
  // If the home page was left by mouse, no caret comes back with it, and most keys act only where there is one.
  if (nothingFocused() && !platformFlags.mobileLayout) focusFirstChildOfSelected()
}

function showFocusedAsBullets() {
  const item = getCurrentlyFocusedContent()?.editor?.item
  if (!item) return
  // A board that becomes a list is drawn anew.
  const place = placeIn(item)
  // The caret's place has to be read before this change and put back after it.
  setItemType(item, "bullets")
  putCaret(place)
}

/** Goes to the page of the zoomed item's neighbour. */
function goToSiblingPage(direction: "previous" | "next"): void {
  const zoomed = getAppState().currentItem
  const sibling =
    direction === "previous"
      ? zoomed?.getPreviousPotentiallyVisibleSibling(true)
      : zoomed?.getNextPotentiallyVisibleSibling(true)
  // At either end of the siblings, or without a zoomed item, the page stays as it is.
  if (!sibling) return
  navigate(sibling.projectReference)
  // Comes after navigating, which may restore the caret and scroll position last saved for that
  // page. The sibling is meant to open at its first child and at the top.
  if (!platformFlags.mobileLayout) focusFirstChildOfSelected()
  window.scrollTo(0, 0)
}
