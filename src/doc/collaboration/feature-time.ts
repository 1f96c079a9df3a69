import type { Item } from "../classes/item"

/** Whole seconds since 18 May 2022. Unlike a client timestamp, it means the same moment in every tree. */
export type FeatureTs = number

const EPOCH_IN_SECONDS = 1_652_832_000

/** The clock of change stamps, mentions and read marks. */
export class FeatureTime {
  toFeatureTimestamp(time: Date | number = Date.now()): FeatureTs {
    return Math.floor(Number(time) / 1000) - EPOCH_IN_SECONDS
  }

  toDate(timestamp: FeatureTs): Date {
    return new Date((EPOCH_IN_SECONDS + timestamp) * 1000)
  }

  convertClientToFeature(item: Item, clientTimestamp: number): FeatureTs {
    return Math.floor(item.projectTreeOrThrow.dateJoinedTimestampInSeconds + clientTimestamp) - EPOCH_IN_SECONDS
  }
}

export const featureTime = new FeatureTime()

const DAY = 86_400

/** A unit is used while the rounded count stays below its limit. */
const units = [
  { seconds: 60, limit: 45, one: "1m", suffix: "m" },
  { seconds: 3600, limit: 22, one: "1h", suffix: "h" },
  { seconds: DAY, limit: 26, one: "1d", suffix: "d" },
  { seconds: 30.44 * DAY, limit: 11, one: "1M", suffix: "M" },
  { seconds: 365.25 * DAY, limit: Number.POSITIVE_INFINITY, one: "1y", suffix: "Y" },
]

/** The short wording of annotations and comments: "5m ago", "in 2d". */
export function formatRelativeTime(date: Date, now = Date.now()): string {
  const elapsed = Math.round((now - date.getTime()) / 1000)
  const distance = Math.abs(elapsed)
  let text = `${Math.max(1, distance)}s`
  if (distance >= 45) {
    const { seconds, one, suffix } = units.find(unit => Math.round(distance / unit.seconds) < unit.limit)!
    const count = Math.round(distance / seconds)
    text = count > 1 ? `${count}${suffix}` : one
  }
  return elapsed < 0 ? `in ${text}` : `${text} ago`
}
