/*
 * Tries inline objects in a real page: how they are drawn, stored, selected, deleted and repaired.
 * A sample object is registered once together with the providers, and each test gets a new
 * editable element to fill from markup. A test then moves the page's own selection or calls an
 * editor hook by hand, and compares the resulting text. `drawn` writes its marks into the page, so
 * whoever goes on after it has to show the markup again.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { Attribute, registerAttribute } from "../../doc/text/attribute-registry"
import { contentTextFromElement, parseContentText } from "../../doc/text/content-text"
import type { App } from "../../metal/app"
import { hooks, ioc } from "../../metal/registries"
import { setCaretInContent } from "../caret"
import caretServices from "../core/caret-services"
import { DomNode } from "../nodes"
import monoliths, { Monolith } from "."
import { repairGuardsOnAndroid } from "./android-guard-repair"

/** An inline object as a feature would add it. */
class Chip extends Attribute {
  override matches = (id: number) => id === this.value
  /**
   * An HTML element reports its tag name in capitals, hence the lower case before the comparison.
   */
  override matchesElement = ({ tagName }: { tagName: string }) => tagName.toLowerCase() === "chip"
  override dataByElement = (): [number, true] => [this.value, true]
  override toElement = (_value: true, children: Node[]) => Monolith.make("chip", children).node
  /**
   * Guards among the children are dropped here, so the markup comes back as it was written.
   */
  override toMarkup = (_value: true, children: string[]) => `<chip>${children.join("").replaceAll("\ufeff", "")}</chip>`
}

let content: HTMLElement
/**
 * The browser announces a changed selection only after the running script, so tests wait a moment
 * before they read where the caret ended up.
 */
const nextSelection = () => new Promise(resolve => setTimeout(resolve, 20))

beforeAll(() => {
  registerAttribute("TestChip", Chip, { isAtomic: true })
  for (const provider of [caretServices, monoliths]) provider.register!(ioc as unknown as App)
  // The provider starts this only where `platformFlags.android` is set; called by hand, it runs in
  // a desktop browser as well.
  repairGuardsOnAndroid()
})

beforeEach(() => {
  content = document.createElement("div")
  content.className = "content"
  content.contentEditable = "true"
  content.style.whiteSpace = "pre-wrap"
  document.body.append(content)
  content.focus()
})

afterEach(() => content.remove())

/**
 * Replaces all nodes, so a chip or text looked up before this call is no longer in the page.
 */
const show = (markup: string) => content.replaceChildren(parseContentText(markup).getContentFragment())

/** The text with "‹›" around objects and "|" for the selection's ends, its moving end as "^". Guards are left out. */
function drawn(): string {
  // Read before any mark goes in, because inserting one splits texts and shifts the selection.
  const { anchorNode, anchorOffset, focusNode, focusOffset } = window.getSelection()!
  const place = (node: Node | null, offset: number, mark: string) => {
    const range = document.createRange()
    range.setStart(node!, offset)
    range.insertNode(document.createTextNode(mark))
  }
  // A range follows changes of the page. If "^" splits the text in front of the anchor, the range
  // still knows where "|" belongs.
  const marks = document.createRange()
  marks.setStart(anchorNode!, anchorOffset)
  place(focusNode, focusOffset, "^")
  if (anchorNode !== focusNode || anchorOffset !== focusOffset) place(marks.startContainer, marks.startOffset, "|")
  // The brackets go inside the element, so a caret within the object is drawn between them, as in
  // ‹^date›, and one beside it outside.
  for (const chip of content.querySelectorAll("chip")) {
    chip.prepend("‹")
    chip.append("›")
  }
  return content.textContent!.replaceAll("\ufeff", "")
}

const inner = () => content.querySelector(".content-wrapper")!.firstChild!

// Where no text adjoins the object, an outer guard joins the inner one, which makes two on that
// side. In the last row the neighbour is an element, so a guard goes between the object and the
// bold b.
test.each([
  ["<chip>x</chip>", "\ufeff\ufeffx\ufeff\ufeff"],
  ["a<chip>x</chip>b", "a\ufeffx\ufeffb"],
  ["<chip>x</chip><b>b</b>", "\ufeff\ufeffx\ufeff\ufeffb"],
])("%s has a text on each side and is stored without guards", (markup, text) => {
  show(markup)
  expect(content.textContent).toBe(text)
  expect(contentTextFromElement([content]).getText()).toBe(markup)
})

test("a click on an object leaves the caret behind it, and its left guard sends it before", async () => {
  show("ab<chip>date</chip>cd")
  await userEvent.click(content.querySelector("chip")!)
  await nextSelection()
  expect(drawn()).toBe("ab‹date›^cd")

  show("ab<chip>date</chip>cd")
  // From the object's start to this place there is only the guard. Without it nothing has been
  // passed, so `leaveObject` puts the caret in front.
  window.getSelection()!.collapse(content.querySelector("chip")!.firstChild, 1)
  await nextSelection()
  expect(drawn()).toBe("ab^‹date›cd")

  // Where a click to the left of a text that begins with it lands.
  show("<chip>date</chip>cd")
  window.getSelection()!.collapse(inner(), 0)
  await nextSelection()
  expect(drawn()).toBe("^‹date›cd")
})

test("no offset puts the caret into an object, where a quick letter would be lost", () => {
  for (const markup of ["ab<chip>date</chip>cd", "<chip>date</chip>"]) {
    show(markup)
    for (let offset = 0; offset <= content.textContent!.length; offset++) {
      setCaretInContent(content, offset)
      // Allowed are a caret right before the object, one behind it with at most cd between, or one
      // at the start with at most an a before it. A caret between the brackets fits none of these.
      expect(drawn()).toMatch(/\^‹date›|‹date›(cd?)?\^|^a?\^/)
      show(markup)
    }
  }
})

test.each([
  {
    name: "forward",
    // The anchor behind the a stays; only the moving end, two letters into date, is pushed past
    // the object.
    select: (s: Selection, text: Node, _after: Node) => s.setBaseAndExtent(text, 1, inner(), 2),
    drawn: "a|b‹date›^cd",
  },
  {
    name: "backward",
    // Here the moving end is the start of the range. It goes in front of the object, and the
    // selection still runs backward.
    select: (s: Selection, _text: Node, after: Node) => s.setBaseAndExtent(after, 1, inner(), 2),
    drawn: "ab^‹date›c|d",
  },
  { name: "inside", select: (s: Selection) => s.setBaseAndExtent(inner(), 0, inner(), 3), drawn: "ab|‹date›^cd" },
])("a selection that goes $name into an object takes all of it", async ({ select, drawn: expected }) => {
  show("ab<chip>date</chip>cd")
  const chip = content.querySelector("chip")!
  select(window.getSelection()!, chip.previousSibling!, chip.nextSibling!)
  await nextSelection()
  expect(drawn()).toBe(expected)
})

test("finds the guard that the caret stands in, and moves typed text out of it", () => {
  show("<chip>x</chip>")
  const chip = content.querySelector("chip")!
  const right = chip.lastChild as Text
  right.insertData(0, "typed")
  window.getSelection()!.collapse(right, 5)
  // `Monolith.from` needs nothing but `closest`, so an object that offers the chip to the test is
  // enough.
  const monolith = Monolith.from({ closest: test => (test(chip) ? chip : null) })!
  expect(Monolith.guard.active?.node).toBe(right)
  // The guard's text is typed plus the guard character. `squeeze` puts the typed part behind the
  // object and resets the guard to its single character.
  monolith.guard.right.squeeze()
  expect(contentTextFromElement([content]).getText()).toContain("<chip>x</chip>typed")
})

test("no guard stays behind a word that was composed in front of it", () => {
  show("<chip>x</chip>")
  const { lastChild } = content.querySelector(".innerContentContainer")!
  ;(lastChild as Text).insertData(0, "word")
  // The guard is now at index 4 of its text and no longer touches the object, so `repairGuards`
  // takes it out. The word itself is text enough for the caret.
  hooks("editor:compositionend", { editor: { root: content } } as never, undefined)
  expect(content.textContent).toBe("\ufeff\ufeffx\ufeffword")
})

test("a word that is composed right behind an object has a place for the caret in front of it", () => {
  show("ab<chip>x</chip>cd")
  window.getSelection()!.collapse(content.querySelector("chip")!.nextSibling, 0)
  hooks("editor:compositionstart", {} as never, undefined)
  expect(drawn()).toBe("ab‹x›^cd")
})

test("an object goes whole when words are composed over it, or an Android keyboard deletes its last character", () => {
  const input = (inputType: string) =>
    hooks("editor:beforeinput", { editor: { root: content }, event: { inputType } } as never, undefined)
  show("ab<chip>x</chip>cd")
  const { previousSibling, nextSibling } = content.querySelector("chip")!
  window.getSelection()!.setBaseAndExtent(previousSibling!, 1, nextSibling!, 0)
  // The selection covers b and the object. Only the object goes; b is left for the input method to
  // replace.
  input("insertCompositionText")
  expect(drawn()).toBe("a|b^cd")

  show("ab<chip>x</chip>cd")
  const guard = content.querySelector("chip")!.lastChild!
  window.getSelection()!.setBaseAndExtent(guard, 0, guard, 1)
  input("deleteContentBackward")
  expect(drawn()).toBe("ab^cd")
})

test("a key right after an Android keyboard has deleted a guard finds the caret behind the object", () => {
  show("<chip>x</chip>yz")
  const text = content.querySelector("chip")!.nextSibling as Text
  text.insertData(0, "\ufeff")
  window.getSelection()!.collapse(text, 1)
  // A change made by script fires no input events, so the hooks are called by hand in the order of
  // a real deletion: before it, the deletion, after it.
  hooks("editor:beforeinput", { event: { inputType: "deleteContentBackward" } } as never, undefined)
  text.deleteData(0, 1)
  hooks("editor:input", { editor: { root: content } } as never, undefined)

  const keys: string[] = []
  content.addEventListener("keydown", ({ key }) => keys.push(key))
  // Sent to whatever holds the focus at this moment, as a real key would be. The content must hear
  // it exactly once.
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true, cancelable: true }))
  expect(keys).toEqual(["a"])
  expect(document.activeElement).toBe(content)
  expect(drawn()).toBe("‹x›^yz")
})

test("purges broken objects and keeps whole ones", () => {
  show("<chip>x</chip> <chip>y</chip>")
  // A whole object has three children: guard, wrapper, guard. With two left it falls below the
  // limit of `purge`.
  content.querySelector("chip")!.lastChild!.remove()
  Monolith.purge(content)
  expect(content.textContent!.replaceAll("\ufeff", "")).toBe(" y")
})

test("an injected object gets a guard before it, any other element none", () => {
  show("ab")
  const plain = document.createElement("i")
  const { node } = Monolith.make("chip", [document.createTextNode("x")])
  content.append(plain, node)
  // The empty i has no character, so the search before the object goes on to the b of ab. The
  // guard still lands right at the object, because it is inserted where the search began.
  for (const element of [plain, node]) hooks("monolith:inject", { node: DomNode.wrap(element) }, undefined)
  expect(content.textContent).toBe("ab\ufeff\ufeffx\ufeff")
})
