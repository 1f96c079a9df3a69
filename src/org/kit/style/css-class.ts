import { declarationsOf, rulesOf, type Style, type StyleRecord, splitSelectors } from "./style-record"
import { StyleSheet } from "./style-sheet"

const sheet = new StyleSheet("classes")
const namesByRecord = new WeakMap<object, string>()
const namesByContent = new Map<string, string>()

/**
 * The class for a style record, after the extra class names. Records of equal content share one class and one rule.
 *
 * A record must not change once it was given: its class is remembered.
 */
export function cssClass(record: Style, extraClassNames?: string): string {
  let name = namesByRecord.get(record)
  if (!name) {
    name = named("c", JSON.stringify(record), made => {
      for (const rule of rulesOf(`.${made}`, record)) sheet.append(rule)
    })
    namesByRecord.set(record, name)
  }
  return extraClassNames ? `${extraClassNames} ${name}` : name
}

/** Registers an animation from its stops ("0%", "100%") and returns its name, for the `animation` property. */
export function cssKeyframes(stops: Record<string, Style>): string {
  return named("k", JSON.stringify(stops), made => {
    const frames = Object.entries(stops).map(([stop, record]) => `${stop}{${declarationsOf(record).join(";")}}`)
    sheet.append(`@keyframes ${made}{${frames.join("")}}`)
  })
}

export function important(value: string | number): string {
  return `${value} !important`
}

/** The keys whose values are truthy, joined by blanks. */
export function classNames(record: Record<string, unknown>): string {
  return Object.keys(record)
    .filter(name => name && record[name])
    .join(" ")
}

/** One rule as text, scoped under the page body ("&" is the body itself): for formatted text that leaves the page. */
export function bodyScopedCssText(selector: string, record: StyleRecord): string {
  const scoped = splitSelectors(selector).map(part =>
    part.includes("&") ? part.replaceAll("&", "body") : `body ${part}`,
  )
  return [`${scoped.join(",")} {`, ...declarationsOf(record).map(declaration => `${declaration};`), "}"].join(" ")
}

function named(prefix: string, content: string, write: (name: string) => void): string {
  const key = prefix + content
  let name = namesByContent.get(key)
  if (!name) {
    name = `${prefix}${namesByContent.size.toString(36)}-k`
    namesByContent.set(key, name)
    write(name)
  }
  return name
}
