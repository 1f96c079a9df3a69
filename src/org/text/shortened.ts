/** The first so many characters, and "…" if there were more. */
export function shortened(text: string, most: number): string {
  const characters = Array.from(text.slice(0, 2 * most + 1))
  return characters.length > most ? `${characters.slice(0, most).join("")}…` : text
}
