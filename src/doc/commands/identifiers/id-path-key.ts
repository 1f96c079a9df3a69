/** One text for a path of ids. */
export function idPathKey(ids: string[]): string {
  return ids.map(id => `${id}__`).join("")
}
