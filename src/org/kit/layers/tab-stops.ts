const focusable = 'a[href], button, input, select, textarea, [tabindex], [contenteditable="true"]'

/** The controls inside an element that the Tab key stops at, in order. */
export function tabStops(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(focusable)].filter(
    control => control.tabIndex >= 0 && !control.matches(":disabled") && control.getClientRects().length > 0,
  )
}
