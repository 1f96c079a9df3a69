import { isVirtualProjectId, splitVirtualProjectId } from "../model/virtual-ids"

const KEY_LENGTH = 8

/** Names an item where its being expanded is kept. The context tells the place, when it isn't the outline itself. */
export function expansionKey(id: string, context: readonly string[] = []): string {
  return context.map(part => `${part}__`).join("") + ownKey(id)
}

function ownKey(id: string): string {
  if (!isVirtualProjectId(id)) return id.slice(0, KEY_LENGTH)
  const [shown = "", mirrorRoot = "", path = ""] = splitVirtualProjectId(id)
  return `v_${shown.slice(0, 4)}${mirrorRoot.slice(0, 4)}${path}`
}

/** Reads the list that `formatExpansions` wrote. */
export function parseExpansions(text: string): Map<string, boolean> {
  const expansions = new Map<string, boolean>()
  if (!text) return expansions
  for (const entry of text.split(",")) {
    const [written = "", state = "e"] = entry.split(":")
    const key = written.replace(/%(25|2C|3A)/g, decodeURIComponent)
    // Older lists name items by longer ids.
    const isWhole = key.startsWith("v_") || key.includes("/") || key.includes("__")
    expansions.set(isWhole ? key : key.slice(0, KEY_LENGTH), state === "e")
  }
  return expansions
}

/** One text for the browser's storage. Contexts can hold a search text, so the list's own signs are escaped in keys. */
export function formatExpansions(expansions: ReadonlyMap<string, boolean>): string {
  return Array.from(
    expansions,
    ([key, expanded]) => `${key.replace(/[%,:]/g, encodeURIComponent)}:${expanded ? "e" : "c"}`,
  ).join(",")
}
