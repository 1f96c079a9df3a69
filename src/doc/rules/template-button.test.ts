import { expect, test } from "vitest"
import { withWholeButtons } from "./template-button"

const button = "a #use-template:0123456789ab"

test.each([
  ["a #use<b></b>-template:0123456789ab", button],
  ["a #use-template:0123<b>456789ab</b>", button],
  ["a #use\ufeff-temp\u0001late:0123456789ab", button],
  ["<b>a</b> #use-template:0123456789ab", "<b>a</b> #use-template:0123456789ab"],
  [
    '<a href="#use-template:0123456789ab">a &lt;</a> #b<i>c</i>',
    '<a href="#use-template:0123456789ab">a &lt;</a> #b<i>c</i>',
  ],
  ["a #b <", "a #b <"],
])("%j has its buttons whole as %j", (name, whole) => {
  expect(withWholeButtons(name)).toBe(whole)
})
