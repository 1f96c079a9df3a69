import type { CSSProperties } from "react"

type StyleValue = string | number | null | undefined | false

/**
 * The look of an element: properties in camel case, nested selectors (`"&:hover"`, `"div,p"`) and at-rules.
 *
 * A number is a length in pixels, except for the properties that take plain numbers. So `lineHeight: 24` means 24 times
 * the font size: write "24px" for pixels.
 */
export interface StyleRecord extends KnownProperties {
  [key: string]: StyleValue | StyleRecord
}

type KnownProperties = { [K in keyof CSSProperties]?: StyleValue }

export type Style = StyleRecord | CSSProperties

/** The text of the rules that a record makes for a selector, one entry a rule, in the order of the cascade. */
export function rulesOf(selector: string, record: Style): string[] {
  // An at-rule on its own, such as "@font-face" or "@media print", has no selector inside.
  const [around, inside] = selector.startsWith("@") ? [[selector], ""] : [[], selector]
  const rules: string[] = []
  collect(inside, around, record as StyleRecord, rules)
  return rules
}

/** "name:value" for every property of the record itself, without those of nested selectors. */
export function declarationsOf(record: Style): string[] {
  const declarations: string[] = []
  for (const [key, value] of Object.entries(record as StyleRecord)) {
    if (value === null || value === undefined || value === false || value === "" || typeof value === "object") continue
    const name = propertyName(key)
    const declaration = `${name}:${typeof value === "number" ? number(name, value) : value}`
    if (prefixedInSafari.has(name)) declarations.push(`-webkit-${declaration}`)
    declarations.push(declaration)
  }
  return declarations
}

/** Splits at commas, but not at those inside brackets, as in ":not(.a, .b)". */
export function splitSelectors(selector: string): string[] {
  const parts: string[] = []
  let depth = 0
  let start = 0
  for (let index = 0; index < selector.length; index++) {
    const character = selector[index]
    if (character === "(" || character === "[") depth++
    else if (character === ")" || character === "]") depth--
    else if (character === "," && depth === 0) {
      parts.push(selector.slice(start, index).trim())
      start = index + 1
    }
  }
  parts.push(selector.slice(start).trim())
  return parts
}

function collect(selector: string, around: string[], record: StyleRecord, rules: string[]): void {
  const declarations = declarationsOf(record).join(";")
  if (declarations) {
    const rule = selector ? `${selector}{${declarations}}` : declarations
    rules.push(around.reduceRight((inner, atRule) => `${atRule}{${inner}}`, rule))
  }
  for (const [key, value] of Object.entries(record)) {
    if (!value || typeof value !== "object") continue
    if (key.startsWith("@")) collect(selector, [...around, key], value, rules)
    else collect(nested(selector, key), around, value, rules)
  }
}

function nested(parent: string, key: string): string {
  if (!parent) return key
  const parents = splitSelectors(parent)
  return splitSelectors(key)
    .flatMap(part => parents.map(one => (part.includes("&") ? part.replaceAll("&", one) : `${one} ${part}`)))
    .join(",")
}

function propertyName(key: string): string {
  if (key.includes("-")) return key
  return key.replace(/^ms(?=[A-Z])/, "Ms").replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
}

function number(name: string, value: number): string {
  return value === 0 || name.startsWith("--") || plainNumbers.has(name) ? String(value) : `${value}px`
}

/** Some versions of Safari know these by that name alone. */
const prefixedInSafari = new Set(["backdrop-filter", "text-size-adjust", "user-select"])

const plainNumbers = new Set([
  "animation-iteration-count",
  "aspect-ratio",
  "border-image-outset",
  "border-image-slice",
  "border-image-width",
  "column-count",
  "columns",
  "fill-opacity",
  "flex",
  "flex-grow",
  "flex-shrink",
  "flood-opacity",
  "font-weight",
  "grid-area",
  "grid-column",
  "grid-column-end",
  "grid-column-start",
  "grid-row",
  "grid-row-end",
  "grid-row-start",
  "line-clamp",
  "line-height",
  "opacity",
  "order",
  "orphans",
  "scale",
  "stop-opacity",
  "stroke-dasharray",
  "stroke-dashoffset",
  "stroke-miterlimit",
  "stroke-opacity",
  "stroke-width",
  "tab-size",
  "widows",
  "z-index",
  "zoom",
  "-webkit-box-flex",
  "-webkit-box-ordinal-group",
  "-webkit-line-clamp",
])
