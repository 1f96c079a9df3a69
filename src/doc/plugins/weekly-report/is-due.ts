const DAY = 86_400_000
const MONDAY = 1
const FIRST_REPORT = Date.UTC(2014, 9, 27)

export interface ReportDates {
  /** When the user signed up, as a date text. */
  cohort: string
  /** The last report that the service knows of, as a date text. */
  lastKnown: string
  /** When this machine last showed one, in milliseconds. */
  lastShown: string | null
}

/** A week after the last report; on a Monday sooner, so that reports drift to the start of the week. */
export function isReportDue({ cohort, lastKnown, lastShown }: ReportDates, now: number): boolean {
  const times = [Date.parse(lastKnown), Number.parseInt(lastShown ?? "", 10)].filter(Number.isFinite)
  if (now <= FIRST_REPORT || !(weeksSince(cohort, now) > 0) || !times.length) return false
  return daysSince(Math.max(...times), now) > (new Date(now).getDay() === MONDAY ? 2 : 6)
}

export const weeksSince = (date: string, now: number): number => Math.round(daysSince(Date.parse(date), now) / 7)

const daysSince = (time: number, now: number) => Math.round((now - time) / DAY)
