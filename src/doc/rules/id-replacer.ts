export const idPattern = "[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}"
const idOrLink = new RegExp(`${idPattern}|#/[0-9a-f]{12}\\b`, "g")

/**
 * Gives copied items new ids wherever these stand, so that mirrors, backlinks and links among the copies lead to each other
 * and not to the originals. A link names its item by the id's last twelve digits.
 */
export class IdReplacer {
  private readonly replacements = new Map<string, string>()

  add(id: string, fresh: string): void {
    this.replacements.set(id, fresh).set(`#/${id.slice(-12)}`, `#/${fresh.slice(-12)}`)
  }

  replaceIn(text: string): string {
    return text.replace(idOrLink, found => this.replacements.get(found) ?? found)
  }
}
