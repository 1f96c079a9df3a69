/*
 * Takes an element and an optional clipboard event and changes neither.
 */
import type { ContentElement } from "../../commands/rows"

export function pasteIntoContent(_content: ContentElement, _event?: ClipboardEvent): void {}
