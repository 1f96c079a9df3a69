import { foldDiacritics } from "../text/fold-diacritics"

/** A text as part of an address: its first ASCII letters in lower case, with hyphens for the blanks. May be empty. */
export function slugify(text: string): string {
  return foldDiacritics(text)
    .toLowerCase()
    .replace(/\s+/g, "-")
    .replace(/[^\w-]/g, "")
    .replace(/-+/g, "-")
    .slice(0, 20)
    .replace(/^-|-$/g, "")
}
