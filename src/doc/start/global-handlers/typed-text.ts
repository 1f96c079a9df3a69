import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import { editsName, storedText } from "../../../editor/content/save-content"
import { reportLog } from "../../../org/errors/report"
import { getAppState } from "../../../org/state/store"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { contentTextFromElement } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"

const KEY = "typedText"

interface TypedText {
  userId: number
  itemId: string
  isName: boolean
  before: string
  now: string
}

/**
 * Keeps the text that was typed in the last moment before the page goes away. Its edit would come half a second later,
 * and the page's own storage writes too late as well: only the browser's storage takes it at once.
 */
export function keepTypedText(): void {
  const content = getCurrentlyFocusedContent()
  if (!content || content.classList.contains("readOnly")) return
  const reference = getProjectReferenceFromElement(content)
  const before = storedText(reference, content)
  const now = contentTextFromElement([content]).getText()
  if (now === before || reference.isReadOnly()) return
  const isName = editsName(content)
  // A mirror or a shared list's place holds no text of its own.
  const itemId = reference.getItem()?.toDestination().id ?? reference.projectid
  const text: TypedText = { userId: getAppState().user.id, itemId, isName, before, now }
  try {
    localStorage.setItem(KEY, JSON.stringify(text))
  } catch (error) {
    reportLog(error)
  }
}

export function forgetTypedText(): void {
  try {
    localStorage.removeItem(KEY)
  } catch {
    // Without access to the storage, nothing was kept there either.
  }
}

/** Turns the kept text into an edit, if its item still reads as it did. */
export function restoreTypedText(): void {
  try {
    const stored = localStorage.getItem(KEY)
    if (!stored) return
    const { userId, itemId, isName, before, now } = JSON.parse(stored) as TypedText
    if (userId !== getAppState().user.id) return
    localStorage.removeItem(KEY)
    const item = findItemByProjectIdGlobally(itemId)?.toViewable()
    if (!item || item.isReadOnly() || (isName ? item.name : item.note) !== before) return
    changeOutline(() => item.applyLocalEdit(isName ? now : null, isName ? null : now))
  } catch (error) {
    reportLog(error)
  }
}
