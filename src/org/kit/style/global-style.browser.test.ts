/*
 * Checks in a real browser how page-wide rules fare in the cascade, against each other, against a
 * component's class and after a selector that the browser rejects. The rules stay in the sheet
 * from test to test, so each test uses a selector of its own.
 */
import { expect, onTestFinished, test } from "vitest"
import { cssClass } from "./css-class"
import { putGlobalStyle } from "./global-style"

function element(className: string) {
  const element = document.createElement("div")
  element.className = className
  document.body.append(element)
  onTestFinished(() => element.remove())
  return getComputedStyle(element)
}

const ruleCount = () => [...document.styleSheets].reduce((count, { cssRules }) => count + cssRules.length, 0)

test("going back to a former theme brings its page-wide rules back", () => {
  const shown = element("page-wide")
  const themes = ["rgb(1, 1, 1)", "rgb(2, 2, 2)"]
  for (const color of themes) putGlobalStyle(".page-wide", { color })
  // Both rules are in the sheet by now, so each put below must move one to the end and add none.
  const count = ruleCount()
  for (const color of [...themes, ...themes, themes[0]!]) {
    putGlobalStyle(".page-wide", { color })
    expect(shown.color).toBe(color)
  }
  expect(ruleCount()).toBe(count)
})

test("a component's look wins over a page-wide rule, whichever came first", () => {
  const shown = element(`lines ${cssClass({ lineHeight: "24px" })}`)
  putGlobalStyle(".lines", { fontSize: 10, lineHeight: 3 })
  expect(shown.lineHeight).toBe("24px")
  // A bare 3 is a factor: 3 times the font size of 10px gives 30px.
  expect(element("lines").lineHeight).toBe("30px")
})

test("a rule that this browser doesn't know takes no other along", () => {
  putGlobalStyle("::-unknown-engine-part", { color: "red" })
  putGlobalStyle(".known", { color: "rgb(3, 3, 3)" })
  expect(element("known").color).toBe("rgb(3, 3, 3)")
})
