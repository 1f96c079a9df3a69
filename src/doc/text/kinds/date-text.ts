import dayjs from "dayjs"

/**
 * The data of a date in the text: "start" or "end", then Year, Month (1 to 12), Day, Hour or Minute, as far as they are
 * known; end values belong to a range. `snoozeTimestamp` is in milliseconds.
 */
export type DateAttributes = { [Key in DateAttributeName]?: number }
export type DateAttributeName = `${"start" | "end"}${"Year" | "Month" | "Day" | "Hour" | "Minute"}` | "snoozeTimestamp"

const fields = ["Year", "Month", "Day", "Hour", "Minute"] as const
const dateAttributeNames: DateAttributeName[] = [
  ...fields.flatMap((field): DateAttributeName[] => [`start${field}`, `end${field}`]),
  "snoozeTimestamp",
]

/** Reads the attributes of a date element. Midnight is 0, which counts. */
export function readDateAttributes(element: { getAttribute(name: string): string | null }): DateAttributes {
  const attributes: DateAttributes = {}
  for (const name of dateAttributeNames) {
    const value = Number.parseInt(element.getAttribute(name) ?? "", 10)
    if (!Number.isNaN(value)) attributes[name] = value
  }
  return attributes
}

/** The date or range, each end with its time if its hour is known. Nothing for attributes that name no date. */
export function dateAttributesText(
  attributes: DateAttributes,
  formatFor: (withTime: boolean) => string,
): string | undefined {
  const ends = (["start", "end"] as const).flatMap(end => {
    const [year, month, day, hour, minute] = fields.map(field => attributes[`${end}${field}`])
    if (fields.every(field => attributes[`${end}${field}`] === undefined)) return []
    const now = new Date()
    const date = new Date(year ?? now.getFullYear(), (month ?? 1) - 1, day ?? 1, hour ?? 12, minute ?? 0)
    return [formatDate(date, formatFor(hour !== undefined))]
  })
  return ends.length ? ends.join(" - ") : undefined
}

/** Writes an instant by one of the document's formats. "D[th]" gets the ending that the day has in English. */
export function formatDate(date: Date, format: string): string {
  return dayjs(date).format(format.replace("D[th]", `D[${ordinalEnding(date.getDate())}]`))
}

function ordinalEnding(day: number): string {
  if (day >= 11 && day <= 13) return "th"
  return ["th", "st", "nd", "rd"][day % 10] ?? "th"
}
