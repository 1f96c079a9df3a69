let composing: Element | null = null

/** An input method is making a word in this element, or with null no longer. */
export function setComposing(content: Element | null): void {
  composing = content
}

/** Until the word is done, nobody else may touch its text, its caret or its focus: the engine would write it twice. */
export function isComposing(content?: Element): boolean {
  return composing?.isConnected === true && (content === undefined || content === composing)
}
