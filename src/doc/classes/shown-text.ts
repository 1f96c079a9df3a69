import type { Item } from "./item"

// A mention is stored as a blank, so in the plain text of an item the person is missing.
const hasMention = (markup: string) => markup.includes("<mention ")

/** An item's name as plain text for people: in titles, exports and other programs. Search reads what is stored. */
export const shownName = (item: Item): string =>
  hasMention(item.name) ? item.nameContentText.getShownText() : item.nameInPlainText

/** What menus and paths call an item. */
export const labelOf = (item: Item): string => shownName(item).trim() || (item.isMainDocumentRoot ? "Home" : "Untitled")

export const shownNote = (item: Item): string =>
  hasMention(item.note) ? item.noteContentText.getShownText() : item.noteInPlainText
