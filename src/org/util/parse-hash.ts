/** Splits "#/item/more?q=text" into the names of its path and its parameters. */
export function parseHash(text: string) {
  const hash = text.replace(/^#/, "")
  const split = hash.indexOf("?")
  const path = split < 0 ? hash : hash.slice(0, split)
  const query = split < 0 ? "" : hash.slice(split + 1)
  const parameters: Record<string, string> = {}
  for (const piece of query.split("&")) {
    if (!piece) continue
    const [name, value = ""] = piece.split("=") as [string, string?]
    parameters[name] = decode(value.replaceAll("+", " "))
  }
  return { pathNames: path.split("/").filter(Boolean), parameters }
}

/** An address typed by hand may hold a lone "%". It must not keep the page from starting. */
function decode(value: string): string {
  try {
    return decodeURIComponent(value)
  } catch {
    return value
  }
}
