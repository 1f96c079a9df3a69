export interface CalendarDay {
  /** Local midnight. */
  $date: Date
  /** Two digits. */
  day: string
  /** It is today. */
  now: boolean
  inCurrentMonth: boolean
}

export interface CalendarMonth {
  $date: Date
  /** The long name. */
  month: string
  now: boolean
}

export interface CalendarYear {
  $date: Date
  year: number
  now: boolean
}

export interface Calendar {
  year: number
  month: string
  /** Six weeks from Sunday on, with days of the neighbouring months. */
  days: CalendarDay[]
}

/** A page of years shows more than the ten that it moves by, so that neighbouring pages overlap. */
const YEARS_ON_PAGE = 12

const dayNames = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"]

export const weekDays = dayNames.map(name => name.slice(0, 3))

export const monthNames = [
  "January",
  "February",
  "March",
  "April",
  "May",
  "June",
  "July",
  "August",
  "September",
  "October",
  "November",
  "December",
]

/** "Monday, April 22, 2030". `toLocaleDateString` takes longer for a month of days than rendering the whole page. */
export const fullDateOf = (date: Date): string =>
  `${dayNames[date.getDay()]}, ${monthNames[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}`

/** The month that holds a date. */
export function calendarOf(shown: Date, today: Date): Calendar {
  const [year, month] = [shown.getFullYear(), shown.getMonth()]
  const before = new Date(year, month, 1).getDay()
  const days = Array.from({ length: 42 }, (_, place) => {
    // By the day's number, not by adding hours: some days have 23 or 25.
    const $date = new Date(year, month, 1 - before + place)
    return {
      $date,
      day: String($date.getDate()).padStart(2, "0"),
      now: $date.toDateString() === today.toDateString(),
      inCurrentMonth: $date.getMonth() === month,
    }
  })
  return { year, month: monthNames[month]!, days }
}

export function monthsOf(year: number, today: Date): CalendarMonth[] {
  return monthNames.map((month, index) => ({
    $date: new Date(year, index, 1),
    month,
    now: today.getFullYear() === year && today.getMonth() === index,
  }))
}

export function yearsFrom(first: number, today: Date): CalendarYear[] {
  return Array.from({ length: YEARS_ON_PAGE }, (_, place) => {
    const year = first + place
    return { $date: new Date(year, 0, 1), year, now: today.getFullYear() === year }
  })
}
