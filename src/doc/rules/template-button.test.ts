import { expect, test } from "vitest"
import { makesAnew, withWholeButtons } from "./template-button"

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

test.each([
  ["nothing", "", true],
  ["another template", "a #use-template:ba9876543210", true],
  ["the same button", `more ${button}`, false],
  ["its id behind another's", `<i title="#use-template:ba9876543210">a</i> ${button}`, false],
  ["its id with a slip", "a #use template: 0123-4567.89AB", false],
  ["its id between tags", "a 01234<b>56789ab</b>", false],
  ["its id in an attribute", '<a href="/x/0123456789ab">a</a>', false],
])("whoever makes a button of what held %s has made it: %s", (_name, former, isMaker) => {
  expect(makesAnew({ name: button }, former)).toBe(isMaker)
})
