/** An element's text as the engine shows it, with a line feed at every line break. The selection stays. */
export function getRenderedText(element: Element): string {
  const selection = window.getSelection()
  if (!selection) return element.textContent ?? ""
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  selection.selectAllChildren(element)
  // `innerText` would give blank lines twice.
  const text = selection.toString()
  if (anchorNode && focusNode) selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  else selection.removeAllRanges()
  return text
}
