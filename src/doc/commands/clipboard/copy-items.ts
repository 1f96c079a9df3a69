import { GUARD, getCaretInContent } from "../../../editor/caret"
import { saveContent } from "../../../editor/content"
import { hideNotice, isCurrentNotice, NoticeType } from "../../../org/messages"
import { copyToClipboard } from "../../../org/util/clipboard"
import type { Item } from "../../classes/item"
import { shownName, shownNote } from "../../classes/shown-text"
import { isForgedButton } from "../../classes/templates"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { contentTextFromElement, parseContentText } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"
import { getSelectedItemsInOrder } from "../selection"
import { rememberCopied, setClipboardHoldsMirrors, setClipboardIsCut } from "./clipboard-flags"
import { cutChildren, cutItems } from "./cut-items"
import { type ChildrenOf, clipboardHtml, copiedChildren, textHtml, walkItems } from "./item-html"

/**
 * Puts selected items on the clipboard of a copy or cut event, as a formatted list and as indented text. A cut deletes
 * them. Of a copy, other programs get the rows above search results, too, which our own paste leaves out.
 */
export function copyItemsToClipboard(items: Item[], event: ClipboardEvent, deleteItems?: () => void): void {
  if (!event.clipboardData) return
  event.preventDefault()
  setClipboardHoldsMirrors(false)
  rememberCopied(items.map(({ id }) => id))
  const childrenOf = deleteItems ? cutChildren(items) : copiedChildren
  const shown = deleteItems ? items : getSelectedItemsInOrder()
  event.clipboardData.setData("text/html", clipboardHtml(shown, childrenOf, new Set(items)))
  event.clipboardData.setData("text/plain", indentedText(shown, childrenOf))
  if (deleteItems) cutItems(items, event.clipboardData, deleteItems)
}

/** Copies items so that the next paste makes mirrors of them. False when the browser refused. */
export function copyMirrorLinks(items: Item[]): boolean {
  return copyToClipboard(event => {
    copyItemsToClipboard(items, event)
    setClipboardIsCut(false)
    setClipboardHoldsMirrors(true)
  })
}

/** A name a line, with its note and its children one level further in. */
function indentedText(items: Item[], childrenOf: ChildrenOf): string {
  const lines: string[] = []
  const write = (item: Item, depth: number) => {
    const indent = "  ".repeat(depth)
    // Blanks of its own in front, or a second line, would read as another level.
    lines.push(indent + shownName(item).trimStart().replaceAll("\n", " "))
    const note = shownNote(item).trimEnd()
    if (note) for (const line of note.split("\n")) lines.push(`${indent}  ${line}`)
  }
  for (const item of items) walkItems(item, childrenOf, write)
  return lines.join("\n")
}

/** Text is being copied out of a name or note. */
export function handleContentCopy(content: HTMLElement, event: ClipboardEvent): void {
  setClipboardIsCut(false)
  setClipboardHoldsMirrors(false)
  hideMirrorNotice()
  copySelectedText(content, event)
}

export function handleContentCut(content: HTMLElement, event: ClipboardEvent): void {
  setClipboardHoldsMirrors(false)
  if (!copySelectedText(content, event)) return
  changeOutline(() => {
    // After a double click, the engine would also delete the blank beside the word, which isn't on the clipboard.
    const selection = window.getSelection()
    if (selection?.focusNode) selection.extend(selection.focusNode, selection.focusOffset)
    document.execCommand("delete")
    saveContent(content)
  })
}

/**
 * The engine would also copy the guards around dates, the theme's colours, and as real lines those that tags hide until
 * they are pointed at. Answers false when nothing is selected.
 */
function copySelectedText(content: HTMLElement, event: ClipboardEvent): boolean {
  const { start, end } = getCaretInContent(content)
  if (!event.clipboardData || start === end) return false
  const item = getProjectReferenceFromElement(content).getItem()
  let text = contentTextFromElement([content]).substring(start, end)
  if (item && isForgedButton(item)) text = parseContentText(text.getText().replace(/(#use-template):\w+/g, "$1"))
  event.preventDefault()
  event.clipboardData.setData("text/html", textHtml(text))
  event.clipboardData.setData("text/plain", text.getShownText().replaceAll(GUARD, ""))
  return true
}

/** The notice tells where to paste the copied mirrors. */
export function hideMirrorNotice(): void {
  if (isCurrentNotice(NoticeType.mirrorUrlCopied)) hideNotice()
}
