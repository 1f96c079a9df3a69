/*
 * Checks how spans merge, cut and displace one another as attributes are set, and how ranges,
 * carets and single characters are queried. The helper below applies its spans in the order given,
 * and showSpans turns the outcome into text to compare. The import of the kinds has to run before
 * the ids are read, because AttributeType starts as an empty object that registration fills.
 */
import { expect, test } from "vitest"
import { AttrString } from "./attr-string"
import { AttributeType } from "./attribute-registry"
import "./kinds/register-kinds"
import { showSpans } from "../../testing/show-spans"

/**
 * Date gets another name here, as it would otherwise hide the global Date.
 */
const { Bold, Link, Tag, ColoredText, ColoredBackground, Date: DateId } = AttributeType

/** Sets attributes one after another on twelve letters. */
function string(...spans: [id: number, start: number, end: number, value?: any][]) {
  const built = new AttrString("abcdefghijkl")
  // A value left out arrives as undefined and becomes true by the default of setAttribute; 0 stays
  // 0.
  for (const [id, start, end, value] of spans) built.setAttribute(start, end, id, value)
  return built
}

test.each([
  {
    name: "overlapping bold grows",
    spans: [
      [Bold, 0, 3],
      [Bold, 2, 6],
    ],
    result: "Bold 0-6",
  },
  {
    name: "touching bold grows",
    spans: [
      [Bold, 3, 6],
      [Bold, 0, 3],
    ],
    result: "Bold 0-6",
  },
  {
    name: "red (value 0) next to blue",
    spans: [
      [ColoredText, 5, 8, 4],
      [ColoredText, 0, 5, 0],
    ],
    result: "ColoredText 0-5, ColoredText 5-8",
  },
  {
    name: "a text colour takes the background off",
    spans: [
      [ColoredBackground, 0, 8, 1],
      [ColoredText, 2, 4, 0],
    ],
    result: "ColoredBackground 0-2, ColoredText 2-4, ColoredBackground 4-8",
  },
  {
    name: "a date removes a tag that touches it",
    spans: [
      [Tag, 0, 5, { tag: "#" }],
      [DateId, 5, 8, {}],
    ],
    result: "Date 5-8",
  },
  {
    name: "a date keeps a tag further off",
    spans: [
      [Tag, 0, 4, { tag: "#" }],
      [DateId, 5, 8, {}],
    ],
    result: "Tag 0-4, Date 5-8",
  },
] as { name: string; spans: [number, number, number, any?][]; result: string }[])("$name", ({ spans, result }) => {
  expect(showSpans(string(...spans))).toBe(result)
})

test("equal links side by side stay two", () => {
  const link = (text: string) => {
    const built = new AttrString(text)
    built.setAttribute(0, text.length, Link, { href: "x" })
    return built
  }
  // The lengths 4 and 5 put the border at offset 4. Bold spans would have merged into 0-9.
  expect(showSpans(link("abcd").concatenate(link("efghi")))).toBe("Link 0-4, Link 4-9")
})

test("cuts spans with the text and joins them again", () => {
  const bold = string([Bold, 0, 3], [AttributeType.Italic, 4, 6])
  // Bold 0-3 is clipped to 2-3 and moved back by 2. Italic starts at 4, where the cut ends, and
  // drops out.
  expect(showSpans(bold.substring(2, 4))).toBe("Bold 0-1")
  expect(showSpans(bold.substring(0, 2).concatenate(bold.substring(2)))).toBe("Bold 0-3, Italic 4-6")
})

test("a caret belongs to the character before it", () => {
  expect(string([Bold, 0, 5]).hasAttribute(5, 5, Bold)).toBe(true)
  expect(string([Bold, 5, 9]).hasAttribute(5, 5, Bold)).toBe(false)
  expect(string([Bold, 0, 3], [Bold, 4, 9]).hasAttribute(1, 6, Bold)).toBe(false)
  expect(string([ColoredText, 0, 5, 0]).hasAttribute(1, 4, ColoredText, 0)).toBe(true)
})

test("reads the attributes of one character", () => {
  const colours = string([ColoredText, 0, 5, 0], [ColoredText, 5, 8, 4])
  expect(colours.getAttributesAt(0)).toEqual({ [ColoredText]: 0 })
  // Offset 5 closes one colour and opens the next; the opening is read last and wins.
  expect(colours.getAttributesAt(5)).toEqual({ [ColoredText]: 4 })
  expect(colours.getAttributesAt(-1)).toEqual({})
  expect(colours.getAttributesAt(12)).toEqual({})
})

test("toggles formats, but no inline objects", () => {
  const bold = string([Bold, 0, 8])
  bold.toggleAttribute(2, 4, Bold)
  expect(showSpans(bold)).toBe("Bold 0-2, Bold 4-8")
  // An empty range takes nothing off, though offset 6 lies inside bold 4-8.
  bold.extractAttributes(6, 6, [Bold])
  expect(showSpans(bold)).toBe("Bold 0-2, Bold 4-8")
  expect(() => bold.toggleAttribute(0, 5, Link)).toThrow("Can’t toggle an atomic attribute")
})
