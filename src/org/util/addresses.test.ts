/*
 * Tables of examples for the small text helpers: hash parsing, email checks, random ids and slugs.
 */
import { expect, test } from "vitest"
import { generateGuid } from "./guid"
import { isValidEmail } from "./is-valid-email"
import { parseHash } from "./parse-hash"
import { generateRandomId } from "./random-id"
import { slugify } from "./slugify"

// A repeated parameter keeps its last value, which ends at a second "=", so "x=1&&x=2=3" gives
// "2". A broken escape such as "100%" stays as it is.
test.each([
  ["#/abc/def?q=a+b%21&install=x", ["abc", "def"], { q: "a b!", install: "x" }],
  ["", [], {}],
  ["#?flag", [], { flag: "" }],
  ["/a//b?x=1&&x=2=3", ["a", "b"], { x: "2" }],
  ["#/a?q=100%", ["a"], { q: "100%" }],
])("parseHash %s", (hash, pathNames, parameters) => {
  expect(parseHash(hash)).toEqual({ pathNames, parameters })
})

test.each([
  [" ann.lee@mail.example.org ", true],
  ['"any @ text"@[127.0.0.1]', true],
  ["ann@localhost", false],
  ["ann@mail.x", false],
  ["ann..lee@mail.org", false],
  ["ann@mail.org, bob@mail.org", false],
])("isValidEmail %s", (text, valid) => {
  expect(isValidEmail(text)).toBe(valid)
})

test("ids have their full length and their own alphabet", () => {
  // Ids are random, so a fault such as a lost leading zero would show only in some of them; hence
  // many rounds.
  for (let count = 0; count < 200; count++) {
    expect(generateGuid()).toMatch(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
    expect(generateRandomId(16)).toMatch(/^[A-Za-z0-9]{16}$/)
  }
  expect(generateRandomId(0)).toBe("")
})

// The first slug is cut to 19 characters, in the middle of "2024". Text without usable letters
// gives an empty slug.
test.each([
  ["  Crème brûlée & Co. -- 2024 edition", "creme-brulee-co-202"],
  ["日記 / 旅", ""],
  ["?!", ""],
])("slugify %s", (text, slug) => {
  expect(slugify(text)).toBe(slug)
})
