import type { Item } from "../../doc/classes/item"
import { type ContentElement, isNavigable, nameContent, ROW_SELECTOR, type Row, rowToEdit } from "../../doc/screen/rows"
import { hooks } from "../../metal/registries"
import { shell } from "../../org/ports/shell"
import { getAppState } from "../../org/state/store"
import { focusItemNameEnd, focusItemNameStart, setCaretInContent } from "../caret/place-caret"
import { plainTextIn } from "../caret/text-offsets"

/** The name or note being edited. */
export function getCurrentlyFocusedContent(): ContentElement | null {
  const active = globalThis.document?.activeElement
  return active?.classList.contains("content") && hasRange() ? (active as ContentElement) : null
}

export function getCurrentlyFocusedContentOrInput(): HTMLElement | null {
  const active = globalThis.document?.activeElement as HTMLElement | null
  if (!active?.matches(".content, input, textarea, .previewWindow")) return null
  return active instanceof HTMLInputElement || hasRange() ? active : null
}

/** The element that holds the selection's anchor. */
export function getCurrentlySelectedContent(): Element | null {
  const anchor = window.getSelection()?.anchorNode
  return anchor instanceof Element ? anchor : (anchor?.parentElement ?? null)
}

export function blurFocusedContent(): void {
  getCurrentlyFocusedContent()?.blur()
}

export function blurFocusedContentOrInput(): void {
  getCurrentlyFocusedContentOrInput()?.blur()
}

declare module "../../metal/keys" {
  interface HookValues {
    /**
     * The row in which the user goes on when this item is opened as a page. It goes before the place where he last was on
     * the page; without an answer he returns there, or to the first row. `isReturn`: he comes by Back or Forward, or goes on
     * after a while, and the caret is back already.
     */
    "page:first-row": { page: Item; isReturn: boolean }
  }
  interface HookAnswers {
    "page:first-row": Item | undefined
  }
}

export const ownFirstRowOf = (page: Item, isReturn = false): Item | undefined =>
  hooks("page:first-row", { page, isReturn }, undefined)

/** Puts the caret behind the words of an item's name. */
export function writeOnIn(item: Item): void {
  const name = nameContent(rowToEdit(item))
  if (name) setCaretInContent(name, plainTextIn(name).replace(/[ \u00a0]+$/, "").length)
}

export function firstRowOf(page: Item): Item | null | undefined {
  const first = page.projectReference.getVisibleChildren()[0]?.getItem()
  // The heading of the backlinks comes last, and takes no text.
  return first?.isBacklinkRoot ? undefined : first
}

/** The caret goes to the first row below the page's title, or into the title when there is none. */
export function focusFirstChildOfSelected(): void {
  const zoomed = getAppState().currentItem
  const own = zoomed && ownFirstRowOf(zoomed)
  const item = (zoomed && firstRowOf(zoomed)) ?? zoomed
  if (own) writeOnIn(own)
  // The home page's title is hidden and takes no text. While nothing has the focus, what is typed or pasted makes an item.
  else if (item && !item.isMainDocumentRoot) focusItemNameStart(rowToEdit(item))
}

export function focusFirstProject(): void {
  const zoomed = getAppState().currentItem
  const first = zoomed?.isMainDocumentRoot ? zoomed.nextVisibleItem : zoomed
  if (first) shell.revealRow(first)
  focusItemNameStart(pageRows().find(isNavigable))
}

export function focusLastProject(): void {
  const last = getAppState().currentItem?.lastVisibleLeaf
  if (last) shell.revealRow(last)
  focusItemNameEnd(pageRows().findLast(isNavigable))
}

/** Of a long page only a part is drawn. */
const pageRows = () => [...document.querySelectorAll<Row>(`.page ${ROW_SELECTOR}`)]

function hasRange() {
  return (window.getSelection()?.rangeCount ?? 0) > 0
}
