/*
 * Runs the searches for web addresses, e-mail addresses and phone numbers over short texts, then
 * over long ones to see how their cost grows. In each table a row is a text followed by the
 * matches expected from it, in order; a row with the text alone expects none.
 */
import { expect, test } from "vitest"
import { findEmails, findPhoneNumbers } from "./find-contacts"
import { findUrls, isUrl } from "./find-urls"

test.each([
  ["see example.org.", "example.org"],
  ["notes.txt, e.g. this"],
  ["Example.ORG x.com2 x.comä", "Example.ORG"],
  ["example.org:8080 example.org?a=1", "example.org", "example.org"],
  ["example.org/a/b.html. Next", "example.org/a/b.html"],
  ["a.b.co.uk/x, and", "a.b.co.uk/x"],
  ["(http://x.y/a_(b))", "http://x.y/a_(b)"],
  ["(see http://x.y/a.html.)", "http://x.y/a.html"],
  ["“https://x.y/a” https://x.y/ä😀.", "https://x.y/a", "https://x.y/ä😀"],
  ["JavaScript://x :// 12://x.org", "x.org"],
  ["boohttps://x.org git+https://x.org", "https://x.org", "git+https://x.org"],
  ["-x.org a..org"],
  ["See bit.ly, BIT.LY, Example.De", "bit.ly", "BIT.LY", "Example.De"],
  ["m.sc M.SC", "M.SC"],
])("addresses in %s", (text, ...urls) => {
  const found = findUrls(text)
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(urls)
  for (const { start, end, data } of found) {
    const written = text.slice(start, end)
    expect(data.href).toBe(written.includes("://") ? written : `http://${written}`)
  }
})

test("one address and nothing else", () => {
  expect(["x.org", " x.org", "x.org ", "x.org y.org", ""].map(isUrl)).toEqual([true, false, false, false, false])
})

test.each([
  ["write to a.b+c@mail.example.org, please", "a.b+c@mail.example.org"],
  ["a@b @x.org a@b.c@d.e", "a@b.c"],
])("e-mail addresses in %s", (text, ...addresses) => {
  expect(findEmails(text).map(({ data }) => data)).toEqual(addresses)
})

// The second row fails on blanks as separators, an area code that begins with 1, and a letter
// right before the number.
test.each([
  ["+1-212-555-0123 1.212.555.0123 (212)-555-0123", "+1-212-555-0123", "1.212.555.0123", "(212)-555-0123"],
  ["212 555 0123, 112-555-0123, x212-555-0123, (212) 555-0123"],
])("phone numbers in %s", (text, ...numbers) => {
  expect(findPhoneNumbers(text).map(({ data }) => data)).toEqual(numbers)
})

test("long texts without a match cost little", () => {
  // Processor time, unlike the clock, leaves out waiting for other programs.
  const timeFor = (length: number) => {
    const started = process.cpuUsage()
    for (const part of ["a", "a.", "@", ".com", "a-", "1-", "a@", "-a.co."]) {
      const text = part.repeat(length)
      findUrls(text)
      findEmails(text)
      findPhoneNumbers(text)
    }
    return process.cpuUsage(started).user
  }
  // Ten times the length may take ten times as long, not a hundred times.
  const short = Math.max(timeFor(5_000), timeFor(5_000))
  // Between the two: linear work gives a factor near 10, quadratic work one near 100.
  expect(timeFor(50_000)).toBeLessThan(50 * short)
})
