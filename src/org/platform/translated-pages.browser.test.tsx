/*
 * Redraws React roots in a real page after changing their texts the way translators do, and
 * compares what the page then shows. The patch goes onto the DOM prototypes once, before the first
 * root exists, and both tests run under it. One helper replaces each text on its own, the other
 * wraps a whole line first. Both end by waiting a microtask, because the patch learns of
 * translations through a mutation observer.
 */
import { flushSync } from "react-dom"
import { createRoot } from "react-dom/client"
import { expect, test } from "vitest"
import { tolerateTranslators } from "./translated-pages"

tolerateTranslators()

/** Until observers have been told of the changes. */
const seen = () => Promise.resolve()

/** Puts capitals in the place of the texts: in one step, or in two. */
async function translate(page: HTMLElement, inOneStep: boolean) {
  const walker = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  // The texts are gathered before the first change: the walker would otherwise stand on a removed
  // node or meet the translations.
  for (const text of texts) {
    const translation = document.createElement("font")
    translation.textContent = text.data.toUpperCase()
    // In two steps, the record of the removal has no added node, so the translation is found only
    // as the previous sibling.
    if (!inOneStep) text.before(translation)
    if (inOneStep) text.replaceWith(translation)
    else text.remove()
  }
  await seen()
}

/** As Edge does: the whole line goes into one element, where its texts are changed or replaced once they are translated. */
async function translateLine(line: HTMLElement, replaces: boolean) {
  const font = document.createElement("font")
  line.prepend(font)
  // The new element is already the first child, so the slice leaves it out. The array is a copy,
  // as `childNodes` shrinks with each move.
  font.append(...[...line.childNodes].slice(1))
  await seen()
  const walker = document.createTreeWalker(font, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    // A string makes a new text node, and React's own is left outside the page. The other branch
    // keeps React's node and changes its data.
    if (replaces) text.replaceWith(text.data.toUpperCase())
    else text.data = text.data.toUpperCase()
  }
  await seen()
}

test.each([true, false])("React goes on in a line that was translated as one (texts replaced: %s)", async replaces => {
  const page = document.createElement("div")
  document.body.append(page)
  const root = createRoot(page)
  const draw = (name: string, isIn = true, isNew = false) =>
    flushSync(() =>
      root.render(
        <p>
          {isNew && <i>new </i>}
          {name}
          {isNew && <i> new </i>}
          {isIn && " in "}
          <b>notes</b>
        </p>,
      ),
    )
  draw("milk")
  const line = page.firstElementChild as HTMLElement
  // Lower case, since texts that React leaves alone stay translated: here the page really holds
  // "tea IN NOTES".
  const shown = () => page.textContent.toLowerCase()
  await translateLine(line, replaces)
  await translateLine(line, replaces)
  expect(page.textContent).toBe("MILK IN NOTES")
  // The second translation wrapped the first one's element, so React's nodes now lie two levels
  // below the line.
  expect(page.querySelectorAll("font font b")).toHaveLength(1)
  draw("tea")
  // Changing a text's data calls no patched method. Only the observer brings the text back, so
  // this check must wait.
  await seen()
  expect(shown()).toBe("tea in notes")
  draw("tea", true, true)
  // No wait here: inserting before a text unwraps it within the call. The two spaces come from "
  // new " followed by " in ".
  expect(shown()).toBe("new tea new  in notes")
  await translateLine(line, replaces)
  draw("tea", false)
  expect(shown()).toBe("teanotes")
  flushSync(() => root.render(null))
  expect(page.textContent).toBe("")
  page.remove()
})

test.each([true, false])("React goes on in a translated page (replaced in one step: %s)", async inOneStep => {
  const page = document.createElement("div")
  document.body.append(page)
  const root = createRoot(page)
  const draw = (count: number, name?: string) =>
    flushSync(() =>
      root.render(
        <p>
          {name}
          {count} rows{count > 1 && " in all"}
          <b>!</b>
        </p>,
      ),
    )
  draw(2)
  await translate(page, inOneStep)
  expect(page.textContent).toBe("2 ROWS IN ALL!")
  draw(1)
  await seen()
  expect(page.textContent).toBe("1 ROWS!")
  await translate(page, inOneStep)
  draw(1, "milk: ")
  // The new text goes before the "1", which comes back for that, while " ROWS" keeps its
  // translation.
  expect(page.textContent).toBe("milk: 1 ROWS!")
  flushSync(() => root.render(null))
  expect(page.textContent).toBe("")
  page.remove()
})
