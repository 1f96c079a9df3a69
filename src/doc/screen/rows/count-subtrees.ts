import type { Reference } from "../../classes/reference"

/** Whether the items with everything below them number at least `count`. It stops counting there. */
export function projectReferenceSubtreesContainAtLeastNProjects(references: Reference[], count: number): boolean {
  let total = 0
  for (const reference of references) {
    if (total >= count) break
    total += 1
    total += reference.getNumDescendants(count - total)
  }
  return total >= count
}
