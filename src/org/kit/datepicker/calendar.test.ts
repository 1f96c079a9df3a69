/*
 * Checks the calendar's pages of days, months and years against a fixed present day.
 */
import { expect, test } from "vitest"
import { calendarOf, monthsOf, yearsFrom } from "./calendar"

/**
 * An afternoon hour, so that a day is marked by its date and not by an equal time.
 */
const today = new Date(2025, 0, 6, 15, 30)

test("a month shows six weeks from Sunday on, with today marked once", () => {
  // January 2025 starts on a Wednesday, so three December days come first, from the 29th on.
  const { year, month, days } = calendarOf(new Date(2025, 0, 31), today)
  expect([year, month, days.length]).toEqual([2025, "January", 42])
  expect(days[0]).toEqual({ $date: new Date(2024, 11, 29), day: "29", now: false, inCurrentMonth: false })
  expect(days.filter(day => day.now).map(day => day.day)).toEqual(["06"])
  expect(days.filter(day => day.inCurrentMonth)).toHaveLength(31)
})

test("every day of every month is a local midnight, whatever the clocks do", () => {
  for (const { $date } of monthsOf(2025, today)) {
    const { days } = calendarOf($date, today)
    expect(days.every(day => day.$date.getHours() === 0)).toBe(true)
    // 42 different dates: none is doubled or skipped where the clocks change.
    expect(new Set(days.map(day => day.$date.toDateString())).size).toBe(42)
  }
})

test("the present month and year are marked", () => {
  expect(monthsOf(2025, today).filter(({ now }) => now)).toMatchObject([{ month: "January" }])
  expect(monthsOf(2026, today).some(({ now }) => now)).toBe(false)
  expect(yearsFrom(2020, today).map(({ year }) => year)).toEqual(Array.from({ length: 12 }, (_, n) => 2020 + n))
})
