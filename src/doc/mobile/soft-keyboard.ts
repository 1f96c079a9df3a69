import { isOnScreen } from "../../editor/caret"
import {
  blurFocusedContentOrInput,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
} from "../../editor/content"
import { hooks, ioc } from "../../metal/registries"
import { platformFlags } from "../../org/platform/flags"
import { guides } from "../../org/ports/guides"
import { phoneShell } from "../../org/ports/touch"
import { view } from "../../org/ports/view"
import { getAppState, updateState } from "../../org/state/store"
import { getProjectReferenceFromElement, VERTICAL_BOX_CLASS } from "../screen/rows"

/** How long a keyboard takes to slide in, and how long the window may go on changing its size for it. */
const OPENING = 300
const SETTLING = 1000
/** A text may be out of sight for so long after the keyboard came: the page is still being scrolled to it. */
const GRACE = 1500
/** How often, and for how long, Android is asked whether its keyboard has gone. */
const CHECK_INTERVAL = 50
const MOST_CHECKS = 10
const ABOVE_CARET = 56
const BELOW_CARET = 60
const ROOM_IN_COLUMN = 16

let barShownAt = 0
let openingUntil = 0
/** A phone app reports when its keyboard has come. In a browser nothing is waited for. */
let awaitsNativeKeyboard = platformFlags.nativeIOS || platformFlags.nativeAndroid

/** Keeps `mobileKeyboardShowingFor` true to the focus, and lets a text be editable only while it has it. */
export function followEditing(): void {
  hooks.middleware("editor:focus", ({ editor }, next) => {
    updateState({ mobileKeyboardShowingFor: getProjectReferenceFromElement(editor.root) })
    guides.fireTrackerEvent("bullet-menu--opened")
    setTimeout(scrollCursorIntoViewIfNeeded, OPENING)
    return next()
  })
  // Not by the editor's hook, which a feature may keep from the steps after its own.
  document.addEventListener("focusout", ({ target, relatedTarget }) => {
    if (!isContent(target)) return
    requestAnimationFrame(() => target !== document.activeElement && target.removeAttribute("contenteditable"))
    if (!isContent(relatedTarget)) void endEdit(relatedTarget instanceof HTMLInputElement)
  })
  if (platformFlags.android) installSoftKeyboardFocusTracking()
  if (platformFlags.iOS) keepCaretAboveBar()
  phoneShell.onKeyboardChange(isShown => {
    awaitsNativeKeyboard = !isShown
    scrollCursorIntoViewIfNeeded()
  })
}

/** A row that leaves the page with the caret in it reports no blur. */
export function endEditIfRowIsGone(): void {
  if (!isContent(document.activeElement)) void endEdit()
}

export function noteAccessoryBarShown(): void {
  barShownAt = performance.now()
}

export function maybeDismissKeyboard(): void {
  const content = getCurrentlyFocusedContent()
  if (content && !isOnScreen(content) && performance.now() - barShownAt > GRACE) blurFocusedContentOrInput()
}

export function scrollCursorIntoViewIfNeeded(): void {
  if (!awaitsNativeKeyboard) setTimeout(showCaret)
}

/** The window has lost more of the screen than a browser's own bars take. */
export function isSoftKeyboardOpen(): boolean {
  return Math.min(window.innerWidth / screen.width, window.innerHeight / screen.height) < 0.7
}

const isContent = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.classList.contains("content")

let isKeyboardLeaving = false

/**
 * On Android the window is small until the keyboard has slid away. If the tab bar came at once, it would stand in the
 * middle of the screen, under the finger that has just hidden the keyboard.
 */
async function endEdit(keyboardStays = getCurrentlyFocusedContentOrInput() !== null): Promise<void> {
  // A row that React moves loses the focus, and has it again before React is done.
  await undefined
  if (isKeyboardLeaving || !getAppState().mobileKeyboardShowingFor) return
  if (platformFlags.android && !keyboardStays) {
    isKeyboardLeaving = true
    for (let checks = 0; checks < MOST_CHECKS && isSoftKeyboardOpen(); checks++) {
      await new Promise(resolve => setTimeout(resolve, CHECK_INTERVAL))
      if (getCurrentlyFocusedContentOrInput()) break
    }
    isKeyboardLeaving = false
  }
  if (!isContent(document.activeElement)) updateState({ mobileKeyboardShowingFor: null })
}

function showCaret() {
  const content = getCurrentlyFocusedContent()
  // A list of suggestions is taking the text further up, which any other scrolling would end.
  if (!content || ioc.maybe("suggest")?.ui) return
  const range = window.getSelection()!.getRangeAt(0)
  let caret = range.getBoundingClientRect()
  if (caret.height === 0) {
    // An empty line has no rectangle. It is the text's only line, or most likely its last.
    const { bottom } = content.getBoundingClientRect()
    caret = new DOMRect(0, bottom - 24, 0, 24)
  }
  // Safari's keyboard covers the window without making it smaller.
  const { offsetTop = 0, height = window.innerHeight } = window.visualViewport ?? {}
  const view = { top: offsetTop + ABOVE_CARET, bottom: offsetTop + height - BELOW_CARET }
  const column = content.closest(`.${VERTICAL_BOX_CLASS}`)
  // Around a board's column the page may not scroll at all.
  if (column) caret.y -= scrollColumn(column, caret, view)
  const distance = distanceInto(view, caret)
  if (distance) window.scrollBy(0, distance)
}

interface Span {
  top: number
  bottom: number
}

/** Answers how far it went. */
function scrollColumn(column: Element, caret: DOMRect, view: Span): number {
  const edges = column.getBoundingClientRect()
  const inside = { top: edges.top + ROOM_IN_COLUMN, bottom: edges.bottom - ROOM_IN_COLUMN }
  const seen = { top: Math.max(inside.top, view.top), bottom: Math.min(inside.bottom, view.bottom) }
  const before = column.scrollTop
  column.scrollBy(0, distanceInto(seen.bottom - seen.top > caret.height ? seen : inside, caret))
  return column.scrollTop - before
}

/** How far to scroll until the caret is inside. */
function distanceInto({ top, bottom }: Span, caret: Span): number {
  return caret.top < top ? caret.top - top : Math.max(0, caret.bottom - bottom)
}

/** Safari keeps the caret above its keyboard, but not above the bar that rests on that. */
function keepCaretAboveBar() {
  const viewport = window.visualViewport
  // Not while the page is enlarged by pinching: the user wants to see something else then.
  viewport?.addEventListener("resize", () => viewport.scale === 1 && scrollCursorIntoViewIfNeeded())
  const lines = new ResizeObserver(scrollCursorIntoViewIfNeeded)
  hooks.middleware("editor:focus", ({ editor }, next) => {
    lines.disconnect()
    lines.observe(editor.root)
    return next()
  })
}

/** Android's own key hides the keyboard and leaves the focus. Only the window's growing back tells of it. */
function installSoftKeyboardFocusTracking() {
  document.addEventListener("focusin", () => (openingUntil = performance.now() + SETTLING))
  document.addEventListener("focusout", () => (openingUntil = 0))
  let wasOpen = isSoftKeyboardOpen()
  window.addEventListener("resize", () => {
    const unlessActed = view.beforeWait()
    setTimeout(() => {
      const isOpen = isSoftKeyboardOpen()
      // With a keyboard of keys the window is never small, and it changes its size whenever the address bar moves.
      const hasClosed = wasOpen && !isOpen && performance.now() > openingUntil
      wasOpen = isOpen
      if (hasClosed) unlessActed(blurFocusedContentOrInput)
      else if (isOpen) scrollCursorIntoViewIfNeeded()
    }, 1)
  })
}
