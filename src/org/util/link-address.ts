/** Schemes whose addresses the system may open without asking; "plorin" is our own. */
const openSchemes = ["http", "https", "mailto", "tel", "plorin"]
/** Schemes that the page engine would run, or show as a page of ours. */
const refusedSchemes = ["javascript", "vbscript", "data", "blob", "filesystem", "view-source"]
/** Files here or on a network share: opening one may run it. A single letter is a drive. */
const fileScheme = /^(file|smb|cifs|nfs|afp|(web)?davs?|[a-z])$/

export type LinkVerdict = "open" | "ask" | "refuse"

/**
 * What a click on a link may do. Shared lists hold links of other people, and a scheme may start any program: all but
 * the everyday ones need the user's word, given on sight of the address.
 */
export function judgeLinkAddress(address: string): LinkVerdict {
  const scheme = schemeOf(address)
  // Two backslashes begin the path of a network share.
  if (scheme === undefined) return address.trimStart().startsWith("\\\\") ? "refuse" : "open"
  if (openSchemes.includes(scheme)) return "open"
  return refusedSchemes.includes(scheme) || fileScheme.test(scheme) ? "refuse" : "ask"
}

export const isWebAddress = (address: string): boolean => /^https?$/.test(schemeOf(address) ?? "")

/** The address would run as a script of this page. */
export const isScriptAddress = (address: string): boolean => /^(java|vb)script$/.test(schemeOf(address) ?? "")

/**
 * The scheme in lower case; nothing for an address without one, which leads to a place of this site. Only the engine's
 * own parser knows what the engine skips: "java\tscript:" is a script to it.
 */
export const schemeOf = (address: string): string | undefined => parseAddress(address)?.protocol.slice(0, -1)

/** Nothing for what is no address. `URL.parse` would do the same, but browsers of 2023 don't have it. */
export function parseAddress(address: string, base?: string): URL | undefined {
  try {
    return new URL(address, base)
  } catch {
    return undefined
  }
}
