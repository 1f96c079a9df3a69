/** For the mouse going down on a control: the focus and the caret stay where they are. */
export function keepFocus(event: { preventDefault(): void }): void {
  event.preventDefault()
}
