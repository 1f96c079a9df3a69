/*
 * Pins the exact text that rulesOf makes from a record, mostly through a table whose entries each
 * run as a test with the selector ".a". The other tests cover at-rules given as the selector, the
 * sharing of classes, and rules written out as text. Strings are compared whole, so the order of
 * properties and the spaces count.
 */
import { expect, test } from "vitest"
import { bodyScopedCssText, classNames, cssClass } from "./css-class"
import { rulesOf, type StyleRecord } from "./style-record"

const cases: { name: string; record: StyleRecord; rules: string[] }[] = [
  { name: "numbers are pixels", record: { borderRadius: 4, margin: 0 }, rules: [".a{border-radius:4px;margin:0}"] },
  {
    name: "some properties take plain numbers",
    record: { lineHeight: 24, zIndex: 3, opacity: 0.5, fontWeight: 500, flexGrow: 1 },
    rules: [".a{line-height:24;z-index:3;opacity:0.5;font-weight:500;flex-grow:1}"],
  },
  {
    name: "names may be prefixed, hyphenated or custom",
    record: { WebkitTapHighlightColor: "red", "-webkit-text-size-adjust": "100%", "--sat": 2 },
    rules: [".a{-webkit-tap-highlight-color:red;-webkit-text-size-adjust:100%;--sat:2}"],
  },
  {
    name: "what Safari knows by its own name gets that, too",
    record: { top: 1, userSelect: "text" },
    rules: [".a{top:1px;-webkit-user-select:text;user-select:text}"],
  },
  {
    name: "missing values have no effect",
    record: { color: null, width: undefined, height: false, top: 1 },
    rules: [".a{top:1px}"],
  },
  {
    name: "nested selectors stand for the current one or below it",
    record: { color: "red", "&:hover": { color: "blue" }, "div,p": { top: 1 }, ".menu:focus &": { left: 2 } },
    rules: [".a{color:red}", ".a:hover{color:blue}", ".a div,.a p{top:1px}", ".menu:focus .a{left:2px}"],
  },
  {
    name: "commas inside brackets separate nothing",
    record: { "&:not(.b, .c)": { top: 1, "em, i": { top: 2 } } },
    rules: [".a:not(.b, .c){top:1px}", ".a:not(.b, .c) em,.a:not(.b, .c) i{top:2px}"],
  },
  {
    name: "at-rules stand around what they hold",
    record: { "@media print": { top: 1, "&:hover": { top: 2 } } },
    rules: ["@media print{.a{top:1px}}", "@media print{.a:hover{top:2px}}"],
  },
]

test.each(cases)("$name", ({ record, rules }) => {
  // The order of the list counts too: a record's own declarations come before its nested rules,
  // since the later of two rules with equal weight wins.
  expect(rulesOf(".a", record)).toEqual(rules)
})

test("page-wide rules may be at-rules themselves", () => {
  // The at-rule becomes the wrapper and leaves no selector inside, so the declarations stand
  // directly in its braces.
  expect(rulesOf("@font-face", { fontFamily: "x", src: "url(y)" })).toEqual(["@font-face{font-family:x;src:url(y)}"])
  // Without a parent selector the key is taken as it stands and keeps the space after its comma;
  // below a parent it would be split and joined again without one.
  expect(rulesOf("@media print", { "#app, p": { top: 1 } })).toEqual(["@media print{#app, p{top:1px}}"])
})

test("equal records share a class, which stands after the extra names", () => {
  const name = cssClass({ top: 1, "&:hover": { top: 2 } })
  // This record is a new object, so the class has to be found by content, not by identity.
  expect(cssClass({ top: 1, "&:hover": { top: 2 } }, "iconButton")).toBe(`iconButton ${name}`)
  expect(cssClass({ top: 2 })).not.toBe(name)
})

test("names whose values are true", () => {
  // Any truthy value counts, so "yes" does and 0 doesn't; the empty name is dropped although its
  // value is true.
  expect(classNames({ on: true, "": true, off: 0, wide: "yes" })).toBe("on wide")
})

test("a rule as text for pages elsewhere", () => {
  expect(bodyScopedCssText("&, .note", { color: "red", fontSize: 12 })).toBe(
    "body,body .note { color:red; font-size:12px; }",
  )
})
