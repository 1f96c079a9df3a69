/** A name without its markup. It stays safe to show as HTML: what the markup escapes is still escaped. */
export function textAsHtml(markup: string): string {
  return markup
    .replace(/<[^<>]*>/g, "")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .trim()
}
