/** A text as part of an address: its first letters in lower case, with hyphens for the blanks. */
export function slugify(text: string): string {
  return text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/\s+/g, "-")
    .replace(/[^\p{L}\p{N}_-]/gu, "")
    .replace(/-+/g, "-")
    .slice(0, 20)
    .replace(/^-|-$/g, "")
}
