import { slideUp } from "../../doc/screen/motion/moves"

/** Slides every element up at once. */
export async function slideUpAll<E extends HTMLElement>(
  elements: readonly E[],
  duration?: number,
): Promise<readonly E[]> {
  await Promise.all(elements.map(element => slideUp(element, duration)))
  return elements
}
