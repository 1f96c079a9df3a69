let count = 0

/** How many items the start sent to the search index; 0 until it has finished. */
export function getStartupIndexCount(): number {
  return count
}

export function setStartupIndexCount(items: number): void {
  count = items
}
