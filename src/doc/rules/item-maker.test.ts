import { expect, test } from "vitest"
import { makesAnew } from "./item-maker"

const button = "a #use-template:0123456789ab"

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
