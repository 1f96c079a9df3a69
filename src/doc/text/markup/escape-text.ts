import { escapeMarkupText } from "../../../org/text/plain-text"

export { escapeMarkupText }

/** An attribute's value in a name's or note's markup. */
export const escapeMarkupAttribute = (value: string): string => escapeMarkupText(value).replaceAll('"', "&quot;")

export const htmlEscapeTextForContent = (text: string): string => escapeMarkupText(text).replaceAll("\u00a0", "&nbsp;")

export const htmlEscapeText = (text: string): string => htmlEscapeTextForContent(text).replaceAll('"', "&quot;")

export const htmlEscapeAttribute = (value: string): string => escapeMarkupAttribute(value).replaceAll("\n", "&#10;")

/** Control characters and halves of emoji: with one of them inside, a formatted name could not be read again. */
const forbidden = /(?![\t\n\r\x7f-\x9f])\p{Control}|[\ufffe\uffff]|\p{Surrogate}/u
const allForbidden = new RegExp(forbidden.source, "gu")

export function dropForbiddenCharacters(text: string): string {
  return forbidden.test(text) ? text.replace(allForbidden, "") : text
}
