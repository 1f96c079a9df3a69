/*
 * Passes on the shared markup escapes and adds stricter ones for HTML, which also cover no-break
 * spaces, double quotes and line breaks.
 */
import { escapeMarkupAttribute, escapeMarkupText } from "../../../org/text/plain-text"

export { dropForbiddenCharacters, escapeMarkupAttribute, escapeMarkupText } from "../../../org/text/plain-text"

export const htmlEscapeTextForContent = (text: string): string => escapeMarkupText(text).replaceAll("\u00a0", "&nbsp;")

export const htmlEscapeText = (text: string): string => htmlEscapeTextForContent(text).replaceAll('"', "&quot;")

/**
 * `a`, newline, `b` becomes `a&#10;b`.
 */
export const htmlEscapeAttribute = (value: string): string => escapeMarkupAttribute(value).replaceAll("\n", "&#10;")
