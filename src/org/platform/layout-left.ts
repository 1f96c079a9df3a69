/**
 * How far the element's left edge is from the window's. Its rectangle tells where it shows at this moment: rows are scaled
 * and moved while they unfold, slide or fly, and what is measured then and kept would stay wrong.
 */
export function layoutLeft(element: HTMLElement): number {
  let left = element.offsetLeft
  for (let box = element.offsetParent as HTMLElement | null; box; box = box.offsetParent as HTMLElement | null)
    left += box.offsetLeft + box.clientLeft
  for (let above = element.parentElement; above; above = above.parentElement) left -= above.scrollLeft
  return left
}
