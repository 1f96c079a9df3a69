// Two empty style elements of the page's document hold these rules while a gesture lasts.
const CURSOR = "pageCursorCSS"
const SELECTION = "selectionInvisibleCSS"

const prefixed = new Set(["grab", "grabbing", "zoom-in", "zoom-out"])

function write(id: string, text: string) {
  const element = document.getElementById(id)
  if (element) element.textContent = text
}

export function setPageCursor(cursor: string): void {
  const values = prefixed.has(cursor) ? [cursor, `-webkit-${cursor}`, `-moz-${cursor}`] : [cursor]
  write(CURSOR, `* { ${values.map(value => `cursor: ${value} !important`).join("; ")} }`)
}

export function clearPageCursor(): void {
  write(CURSOR, "")
}

/** Text stays selected but isn't painted so, while whole items are selected. */
export function hideSelectionHighlight(): void {
  write(SELECTION, "::selection { background: transparent }\n::-moz-selection { background: transparent }")
}

export function showSelectionHighlight(): void {
  write(SELECTION, "")
}
