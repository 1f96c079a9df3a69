/** The index of the first match at or after `from`, or -1. */
export function regexIndexOf(text: string, pattern: RegExp | string, from = 0): number {
  const index = text.slice(from).search(pattern)
  return index < 0 ? -1 : from + index
}

/** Every index at which the pattern matches, overlapping matches included. */
export function multiIndexOf(pattern: RegExp | string, text: string): number[] {
  const found: number[] = []
  for (let from = 0; from <= text.length; ) {
    const index = regexIndexOf(text, pattern, from)
    if (index < 0) break
    found.push(index)
    from = index + 1
  }
  return found
}
