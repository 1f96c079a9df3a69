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
import { scheduleImmediatePushAndPoll } from "../../../sync/driver"
import { getMainProjectTree } from "../../../trees/lookups"
import { redo, undo } from "../../../undo/undo"
import { completeItemSelectedProjects, toggleCompletedVisibility } from "../../completion"
import { deleteItemSelectedProjects } from "../../items"
import { navigate, navigateBackward, navigateForward } from "../../location"
import { print } from "../../page"
import { expandItemSelectionUpOrDown, getSelectedItems, itemSelectAll } from "../../selection"
import { addGlobalKeyboardShortcut, type KeyBinding } from "../../shortcuts"
import { copyMirrorsOfSelectedItems, indentSelection, moveSelection, outdentSelection } from "./selection-keys"
import { goToSiblingPage } from "./sibling-pages"

declare module "../../../../metal/keys" {
  interface HookValues {
    "keyboard-shortcut:backspace": KeyboardEvent
    "keyboard-shortcut:del": KeyboardEvent
    "keyboard-shortcut:switchToH1Mode": KeyboardEvent
    "keyboard-shortcut:switchToH2Mode": KeyboardEvent
    "keyboard-shortcut:switchToParagraphMode": KeyboardEvent
  }
  interface Services {
    /** The jump-to switcher. */
    switcher: { open(event: Event): void; selectNext(): void; selectPrevious(): void; isOpen(): boolean }
    "starred:toggle-current": () => void
    "search:toggle-focus": () => void
    "todo:toggle-selection": () => void
  }
}

const { macOS, windows, packagedApp, viewKeys, ctrlItemModifier } = platformFlags
const zooming = macOS ? "ctrl" : "alt"
const moving = macOS || ctrlItemModifier ? "ctrl" : "alt"
const layout = windows ? "alt+ctrl" : "alt+meta"

const prevented = (action: () => unknown) => (event: KeyboardEvent) => {
  event.preventDefault()
  action()
}
const nothingFocused = () => getCurrentlyFocusedContentOrInput() === null
const whenNothingFocused = (action: () => void) => (event: KeyboardEvent) => {
  if (nothingFocused()) prevented(action)(event)
}
const switcherIsOpen = () => ioc.maybe("switcher")?.isOpen() ?? false
const runHook = (name: Parameters<typeof hooks>[0] & `keyboard-shortcut:${string}`) => (event: KeyboardEvent) =>
  hooks(name, event, undefined)

/** In a dialog's text field undo and redo mean that field. */
const inOwnField = () => {
  const focused = getCurrentlyFocusedContentOrInput()
  return focused !== null && !focused.classList.contains("content")
}
const outsideFields = (action: () => void) => (event: KeyboardEvent) => {
  if (!inOwnField()) prevented(action)(event)
}
const inName = (action: () => void) => (event: KeyboardEvent) => {
  const content = getCurrentlyFocusedContent()
  if (!content || editsName(content)) prevented(action)(event)
}
const unlessTabWalks = (action: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
  const active = document.activeElement as HTMLElement | null
  // Buttons and fields are reached by Tab, and left by it.
  if (!active || active === document.body || active.tabIndex < 0) action(event)
}

const bindings: KeyBinding<KeyboardEvent>[] = [
  // The zoom keys act in names only. Elsewhere the browser would leave the page by them.
  [
    event => event.preventDefault(),
    [
      `${zooming}+left`,
      `${zooming}+right`,
      ...[".", ","].flatMap(sign => [
        `${zooming}+${sign}`,
        `meta+${sign}`,
        `${zooming}+meta+shift+${sign}`,
        `${zooming}+shift+${sign}`,
        `meta+shift+${sign}`,
      ]),
    ],
  ],
  [runHook("keyboard-shortcut:backspace"), ["backspace"]],
  [prevented(saveNow), ["ctrl+s", "meta+s"]],
  [prevented(print), [macOS ? "meta+p" : "ctrl+p"]],
  [outsideFields(undo), ["ctrl+z", "meta+z"]],
  [outsideFields(redo), ["ctrl+shift+z", "meta+shift+z", "ctrl+y", "meta+y"]],
  [prevented(toggleCompletedVisibility), ["ctrl+o", viewKeys ? "meta+shift+o" : "meta+o"]],
  [inName(focusFirstProject), ["ctrl+home", "meta+home"]],
  [inName(focusLastProject), ["ctrl+end", "meta+end"]],
  [prevented(pressEscape), ["esc"]],
  [prevented(toggleShortcutHelp), ["ctrl+/", "meta+/", "ctrl+shift+/", "meta+shift+/"]],
  [prevented(() => ioc.maybe("starred:toggle-current")?.()), ["ctrl+shift+8", "meta+shift+8", "ctrl+*", "meta+*"]],
  [event => ioc.maybe("switcher")?.open(event), ["meta+k", !macOS && "ctrl+k"]],
  [() => ioc.maybe("switcher")?.selectNext(), ["ctrl+;", "meta+;"]],
  [() => ioc.maybe("switcher")?.selectPrevious(), ["ctrl+shift+;", "meta+shift+;"]],
  [goHome, ["ctrl+'", "meta+'"]],
  [prevented(() => goToSiblingPage("previous")), ["meta+shift+9", windows ? "alt+shift+9" : "ctrl+shift+9"]],
  [prevented(() => goToSiblingPage("next")), ["meta+shift+0", windows ? "alt+shift+0" : "ctrl+shift+0"]],
  [navigateBackward, packagedApp ? ["ctrl+[", "meta+["] : []],
  [navigateForward, packagedApp ? ["ctrl+]", "meta+]"] : []],
  [prevented(() => !switcherIsOpen() && completeItemSelectedProjects()), ["ctrl+return", "meta+return"]],
  [prevented(() => deleteItemSelectedProjects()), ["ctrl+shift+backspace", "meta+shift+backspace"]],
  [pressTab, ["tab"]],
  [unlessTabWalks(outdentSelection), ["shift+tab"]],
  [moveSelection("up"), [`${moving}+shift+up`, "meta+shift+up"]],
  [moveSelection("down"), [`${moving}+shift+down`, "meta+shift+down"]],
  [outdentSelection, [`${moving}+shift+left`]],
  [indentSelection, [`${moving}+shift+right`]],
  [whenNothingFocused(itemSelectAll), ["meta+a", !macOS && "ctrl+a"]],
  [whenNothingFocused(() => expandItemSelectionUpOrDown("up")), ["shift+up"]],
  [whenNothingFocused(() => expandItemSelectionUpOrDown("down")), ["shift+down"]],
  [copyMirrorsOfSelectedItems, [macOS ? "meta+shift+m" : "alt+shift+m"]],
  [runHook("keyboard-shortcut:del"), ["del"]],
  [showFocusedAsBullets, [`${layout}+8`]],
  [() => ioc.maybe("todo:toggle-selection")?.(), [`${layout}+9`]],
  [runHook("keyboard-shortcut:switchToH1Mode"), [macOS ? "alt+meta+1" : "alt+ctrl+1"]],
  [runHook("keyboard-shortcut:switchToH2Mode"), [macOS ? "alt+meta+2" : "alt+ctrl+2"]],
  [runHook("keyboard-shortcut:switchToParagraphMode"), [macOS ? "alt+meta+3" : "alt+ctrl+3"]],
]
for (const [handler, keys] of bindings) addGlobalKeyboardShortcut(handler, keys)

// Selected items go by Backspace and Delete. With nothing focused the browser would go back a page instead.
hooks.middleware("keyboard-shortcut:backspace", (event, next) => {
  if (nothingFocused()) event.preventDefault()
  return deleteSelection(event) || next(event)
})
hooks.middleware("keyboard-shortcut:del", (event, next) => deleteSelection(event) || next(event))

function deleteSelection(event: KeyboardEvent): boolean {
  if (!nothingFocused() || !getSelectedItems().length) return false
  event.preventDefault()
  return deleteItemSelectedProjects(20)
}

function saveNow() {
  saveEditingContent()
  scheduleImmediatePushAndPoll()
}

function pressEscape() {
  const moves = ioc.maybe("moving")
  if (moves?.happening) moves.cancelDragging()
  else if (Dismissers.dismiss()) return
  else if (isTagAutocompleteOpen()) closeTagAutocomplete()
  else if (!isMessageShowing() || document.activeElement?.classList.contains("searchBoxInput")) {
    ioc.maybe("search:toggle-focus")?.()
  } else hideMessage()
}

function pressTab(event: KeyboardEvent) {
  if (Executors.execute()) {
    event.preventDefault()
    event.stopPropagation()
  } else {
    unlessTabWalks(indentSelection)(event)
  }
}

function toggleShortcutHelp() {
  const shown = getAppState().settings.show_keyboard_shortcuts
  account.changeSettings({ show_keyboard_shortcuts: !shown })
}

function goHome() {
  navigate(getMainProjectTree().getRootProject().projectReference)
  // The page may have been left without a caret, by the mouse. Keys go on only with one.
  if (nothingFocused() && !platformFlags.mobileLayout) focusFirstChildOfSelected()
}

function showFocusedAsBullets() {
  const item = getCurrentlyFocusedContent()?.editor?.item
  if (!item) return
  ioc("undo").batch.sync(() =>
    item.setMetadata(metadata => {
      metadata.layoutMode = "bullets"
    }),
  )
}
