import type { FoundText } from "./found-text"
import { topLevelDomains } from "./top-level-domains"

export type FoundUrl = FoundText<{ href: string }>

// Letters and digits outside the Basic Multilingual Plane are two units long and belong to no address.
const letterDigit = String.raw`(?![\u{10000}-\u{10ffff}])[\p{L}\p{Nd}]`
const candidate = new RegExp(
  String.raw`://|\.([A-Za-z]{2,})(?=$|\.$|\.(?!${letterDigit})|(?!${letterDigit})[^.\-])`,
  "gu",
)
const schemeCharacter = /[A-Za-z0-9+.-]/
const hostCharacter = /[\p{L}\p{Nd}._-]/u
const hostRun = new RegExp(`(?:${letterDigit}|[._-])*`, "uy")
const emptyLabel = /^[._-]|[._-]\.|\.[._-]|[._-]$/

// Signs and emoji may stand in an address, but blanks and quotation marks end it.
const symbol = String.raw`(?![\s\p{Pi}\p{Pf}])[©®\u2000-\u3300\u{1f000}-\u{1fbff}]`
const body = new RegExp(String.raw`(?:${letterDigit}|[\/:#?&%=~;$@\-_+!*'(){}.,\[\]]|${symbol})+`, "uy")

/** The web addresses of a text, with or without a scheme. */
export function findUrls(text: string): FoundUrl[] {
  const found: FoundUrl[] = []
  let from = 0
  candidate.lastIndex = 0
  for (let match = candidate.exec(text); match; match = candidate.exec(text)) {
    const [place, domain] = match
    if (domain && !topLevelDomains.has(domain.toUpperCase())) continue
    const after = match.index + place.length
    const url = domain ? urlByDomain(text, from, match.index, after) : urlByScheme(text, from, match.index)
    if (!url) {
      // A word that is no host doesn't become one further on.
      if (domain) candidate.lastIndex = endOfHost(text, after)
      continue
    }
    from = url.end
    candidate.lastIndex = from
    if (text.slice(url.start, url.end) !== "m.sc") found.push(url)
  }
  return found
}

/** The whole text is one address. */
export function isUrl(text: string): boolean {
  const [url, ...others] = findUrls(text)
  return others.length === 0 && url?.start === 0 && url.end === text.length
}

function urlByScheme(text: string, from: number, colon: number): FoundUrl | undefined {
  let start = colon
  while (start > from && schemeCharacter.test(text[start - 1]!)) start--
  while (start < colon && !/[A-Za-z]/.test(text[start]!)) start++
  // Somebody else may be writing a word right in front of it.
  start += text.slice(start, colon).match(/^[a-z\d]+(?=https?$)/i)?.[0].length ?? 0
  const scheme = text.slice(start, colon)
  if (!scheme || scheme.toLowerCase() === "javascript") return undefined
  const end = endOfBody(text, colon + 3)
  return end > colon + 3 ? { start, end, data: { href: text.slice(start, end) } } : undefined
}

function urlByDomain(text: string, from: number, dot: number, after: number): FoundUrl | undefined {
  let start = dot
  while (start > from && hostCharacter.test(text[start - 1]!)) start--
  if (start === dot || emptyLabel.test(text.slice(start, dot))) return undefined
  const end = text[after] === "/" ? endOfBody(text, after) : after
  return { start, end, data: { href: `http://${text.slice(start, end)}` } }
}

function endOfHost(text: string, start: number): number {
  hostRun.lastIndex = start
  hostRun.test(text)
  return hostRun.lastIndex
}

/** Where an address that goes on at the offset ends: without the stops and brackets of the sentence around it. */
function endOfBody(text: string, start: number): number {
  body.lastIndex = start
  // Without the look back, a long run of stops inside the address would be read again from each of them.
  const run = withoutStops(body.exec(text)?.[0] ?? "")
  const isInBrackets = run.endsWith(")") && isBalanced(run.slice(0, -1))
  return start + (isInBrackets ? withoutStops(run.slice(0, -1)) : run).length
}

const withoutStops = (run: string) => run.replace(/(?<![.,[\]])[.,[\]]+$/, "")

function isBalanced(text: string): boolean {
  let open = 0
  for (const [bracket] of text.matchAll(/[()]/g)) {
    if (bracket === "(") open++
    else if (open > 0) open--
  }
  return open === 0
}
