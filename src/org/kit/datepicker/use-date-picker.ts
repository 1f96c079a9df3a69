/*
 * Keeps the month shown and the page of years, and returns the data to draw with properties for
 * the buttons. Choosing a month or year goes through `show`, which moves both states together,
 * while the buttons for earlier and later years move only the page. A chosen date isn't stored: it
 * goes to the caller's `onClick`.
 */
import { type MouseEvent, useState } from "react"
import {
  type CalendarDay,
  type CalendarMonth,
  type CalendarYear,
  calendarOf,
  fullDateOf,
  monthsOf,
  weekDays,
  yearsFrom,
} from "./calendar"

type Choice = { onClick?: (event: MouseEvent, date: Date) => void }

/** The state of a date picker: what it shows, and the properties of its buttons. It starts at the selected date. */
export function useDatePicker({ selectedDates = [] }: { selectedDates?: Date[] } = {}) {
  const today = new Date()
  // Read on the first render only: a later change of `selectedDates` doesn't turn the page.
  const [shown, setShown] = useState(() => selectedDates[0] ?? today)
  const [firstYear, setFirstYear] = useState(() => decadeOf(shown))
  const [year, month] = [shown.getFullYear(), shown.getMonth()]

  const show = (date: Date) => {
    setShown(date)
    setFirstYear(decadeOf(date))
  }
  const turnTo = (label: string, turn: () => void) => ({ "aria-label": label, onClick: turn })

  return {
    data: {
      weekDays,
      calendars: [calendarOf(shown, today)],
      months: monthsOf(year, today),
      years: yearsFrom(firstYear, today),
    },
    propGetters: {
      dayButton: ({ $date, now }: CalendarDay, { onClick }: Choice = {}) => ({
        "aria-label": fullDateOf($date),
        "aria-current": now ? ("date" as const) : undefined,
        onClick: (event: MouseEvent) => onClick?.(event, $date),
      }),
      monthButton: ({ $date }: CalendarMonth, { onClick }: Choice = {}) => ({
        onClick(event: MouseEvent) {
          show($date)
          onClick?.(event, $date)
        },
      }),
      yearButton: ({ year, $date }: CalendarYear, { onClick }: Choice = {}) => ({
        onClick(event: MouseEvent) {
          // Keeps the open month: with April open, 2027 leads to April 2027, though the caller
          // gets January 1, 2027.
          show(new Date(year, month, 1))
          onClick?.(event, $date)
        },
      }),
      // From January, month -1 becomes December of the year before. Day 1 exists in every month,
      // so none is skipped.
      previousMonthButton: () => turnTo("Previous month", () => show(new Date(year, month - 1, 1))),
      nextMonthButton: () => turnTo("Next month", () => show(new Date(year, month + 1, 1))),
      previousYearsButton: () => turnTo("Earlier years", () => setFirstYear(firstYear - 10)),
      nextYearsButton: () => turnTo("Later years", () => setFirstYear(firstYear + 10)),
    },
    actions: {
      /** Shows the month of a date. */
      setMonth: show,
      /** Shows the year of a date, in the month that is open. */
      setYear: (date: Date) => show(new Date(date.getFullYear(), month, 1)),
    },
  }
}

/**
 * 2025 gives 2020.
 */
const decadeOf = (date: Date) => date.getFullYear() - (date.getFullYear() % 10)
