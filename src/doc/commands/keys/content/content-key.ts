import { editsName } from "../../../../editor/content"
import type { Item } from "../../../classes/item"
import type { Reference } from "../../../classes/reference"
import { type ContentElement, getProject, getProjectReferenceFromElement, type Row } from "../../../screen/rows"

/** A key press in a name or note: the component's event, or the few members that a caller without a key makes up. */
export interface ContentKeyEvent {
  currentTarget: EventTarget | null
  preventDefault(): void
  stopPropagation?(): void
}

export interface ContentKey {
  event: ContentKeyEvent
  content: ContentElement
  row: Row
  reference: Reference
  item: Item | undefined
  isName: boolean
}

/** Gives a handler what it needs of the row that the key was pressed in. */
export function inContent(handler: (key: ContentKey) => void) {
  return (event: ContentKeyEvent): void => {
    const content = event.currentTarget as ContentElement
    const row = getProject(content)
    if (!row) return
    const reference = getProjectReferenceFromElement(content)
    handler({ event, content, row, reference, item: reference.getItem(), isName: editsName(content) })
  }
}

type Refusal = (key: ContentKey) => boolean

export const readOnlyItem: Refusal = ({ reference }) => reference.isReadOnly()
export const readOnlyTree: Refusal = ({ reference }) => reference.isInReadOnlyTree()
export const notDeletable: Refusal = ({ item }) => !item?.isDeletable() || item.isMainDocumentRoot

/** A key that may not change the item does nothing, and the browser doesn't get it either. */
export function unless(refuses: Refusal, handler: (key: ContentKey) => void) {
  return inContent(key => {
    if (refuses(key)) key.event.preventDefault()
    else handler(key)
  })
}
