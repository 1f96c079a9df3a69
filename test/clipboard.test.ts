import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type Browser, chromium, type Page } from "playwright"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { findChromium } from "../scripts/find-chromium.mjs"
import { type Service, startService } from "../src/service"

let folder: string
let service: Service
let browser: Browser
let page: Page
let people = 0

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "plorin-clipboard-"))
  const pageFolder = process.env.PAGE ?? join(import.meta.dirname, "../dist/page")
  service = await startService({ port: 0, dataFolder: folder, pageFolder, passwordCost: 4, log: () => {} })
  browser = await chromium.launch({ executablePath: findChromium() })
})

afterAll(async () => {
  await browser?.close()
  await service?.close()
  rmSync(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  page = await openPage()
})

afterEach(() => page.context().close())

/** A page of somebody new, with one empty item. */
async function openPage(): Promise<Page> {
  const context = await browser.newContext()
  const email = `person${people++}@example.org`
  const post = (form: Record<string, string>) =>
    context.request.post(`${service.address}/api/auth`, { form, headers: { "X-Requested-With": "XMLHttpRequest" } })
  await post({ email, allowSignup: "true" })
  await post({ email, password: "correct horse" })
  const opened = await context.newPage()
  opened.on("console", m => process.env.LOG && console.log(m.text()))
  opened.on("pageerror", m => console.log(m))
  await opened.goto(service.address)
  await opened.waitForSelector(".project .project")
  return opened
}

/** Puts content on the clipboard as another program would. */
async function copyForeign(data: { html?: string; text?: string }) {
  await page.evaluate(({ html, text }) => {
    const write = (event: ClipboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (html !== undefined) event.clipboardData!.setData("text/html", html)
      if (text !== undefined) event.clipboardData!.setData("text/plain", text)
    }
    window.addEventListener("copy", write, { capture: true, once: true })
  }, data)
  await page.keyboard.press("Control+C")
}

async function pasteForeign(data: { html?: string; text?: string }) {
  await copyForeign(data)
  await page.keyboard.press("Control+V")
}

/** Fills an empty outline by a paste of its own. */
async function fill(text: string) {
  await focus("")
  await pasteForeign({ text })
}

/** Selects plain-text offsets of the name, or of the note, that has the text. */
async function focus(text: string, start = 0, end = start) {
  await page.evaluate(
    ([text, start, end]) => {
      const contents = [...document.querySelectorAll<HTMLElement>(".project .content")]
      const content = contents.find(each => each.textContent === text)!
      content.focus()
      const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
      const node = walker.nextNode() ?? content
      getSelection()!.setBaseAndExtent(node, start, node, end)
    },
    [text, start, end] as const,
  )
}

/** Writes the page as "a(b, c "note"), d" with "|" for the caret. */
function shown(): Promise<string> {
  return page.evaluate(() => {
    const selection = getSelection()!
    const mark = (content: Element | null | undefined) => {
      if (!content) return ""
      const text = content.textContent!
      if (!selection.rangeCount || document.activeElement !== content) return text
      const before = document.createRange()
      before.selectNodeContents(content)
      before.setEnd(selection.focusNode!, selection.focusOffset)
      const { length } = before.toString()
      return `${text.slice(0, length)}|${text.slice(length)}`
    }
    const write = (row: Element): string => {
      const part = (name: string) => row.querySelector(`:scope > .${name} > .content`)
      const below = [...row.querySelectorAll(":scope > .children > .project")].map(write).join(", ")
      const note = mark(part("notes"))
      return `${mark(part("name"))}${note && ` "${note}"`}${below && `(${below})`}`
    }
    return [...document.querySelectorAll(".page > .project > .children > .project")].map(write).join(", ")
  })
}

const list = "<ul><li>x<ul><li>y</li></ul></li><li><b>z</b></li></ul>"

test.each([
  { name: "a word over a selection", before: "one two", at: ["one two", 4, 7], html: "<i>big</i>", after: "one big|" },
  { name: "lines inside a name", before: "xy", at: ["xy", 1], text: "a\nb", after: "xa, b, |y" },
  { name: "lines at the end", before: "x\nz", at: ["x", 1], text: "a\nb", after: "xa, b|, z" },
  { name: "lines at an item with children", before: "x\n  y\nz", at: ["x", 1], text: "a\nb", after: "x(y), a, b|, z" },
  { name: "lines into the page's title", before: "x", zoom: true, at: ["x", 1], text: "a\nb", after: "a, b|" },
  { name: "a list", before: "w", at: ["w", 1], html: list, after: "wx(y), z|" },
  { name: "nothing over a selection", before: "one two", at: ["one two", 3, 7], html: "<p></p>", after: "one|" },
  {
    name: "OPML",
    before: "w",
    at: ["w", 1],
    text: '<opml><body><outline text="a" _note="n"><outline text="b"/></outline></body></opml>',
    after: 'wa "n"(b|)',
  },
] as const)("pastes $name, and takes it back", async ({ before, at, after, ...rest }) => {
  await fill(before)
  await page.waitForTimeout(100)
  if ("zoom" in rest) {
    await focus("x")
    await page.keyboard.press("Alt+ArrowRight")
    await page.waitForTimeout(1000)
  }
  await focus(...(at as [string, number, number?]))
  const start = await shown()
  await pasteForeign(rest)
  expect(await shown()).toBe(after)
  await page.keyboard.press("Control+Z")
  expect(await shown()).toBe(start)
  await page.keyboard.press("Control+Shift+Z")
  expect((await shown()).replace("|", "")).toBe(after.replace("|", ""))
})

/** Clicks the names with the key that selects items. */
async function select(names: string[]) {
  for (const name of names) {
    const content = page.locator(".project .project > .name > .content").getByText(name, { exact: true })
    await content.click({ modifiers: ["Control"] })
  }
}

/** The timers that follow a copy. */
const settle = () => page.waitForTimeout(50)

async function copyItems(key: "c" | "x" | "Alt+Shift+m", ...names: string[]) {
  await select(names)
  await page.keyboard.press(key.length === 1 ? `Control+${key}` : key)
  await settle()
}

const ids = () =>
  page.evaluate(() =>
    [...document.querySelectorAll(".project .project")].map(row => [
      row.querySelector(".name .content")!.textContent,
      row.getAttribute("projectid"),
    ]),
  )

test.each([
  { name: "after a name's end", at: ["d", 1], after: "a(b), c, d, a, c|, e(f)" },
  { name: "before a name's start", at: ["d", 0], after: "a(b), c, a, c|, d, e(f)" },
  { name: "below an open item", at: ["e", 1], after: "a(b), c, d, e(a, c|, f)" },
] as const)("pastes copied items $name", async ({ at, after }) => {
  await fill("a\n  b\nc\nd\ne\n  f")
  await copyItems("c", "a", "c")
  await focus(...at)
  const before = await shown()
  await page.keyboard.press("Control+V")
  expect(await shown()).toBe(after)
  await page.keyboard.press("Control+Z")
  expect(await shown()).toBe(before)
})

test("copied items take the place of an empty one", async () => {
  await fill("a\nb")
  await copyItems("c", "a")
  await focus("b", 1)
  await page.keyboard.press("Enter")
  await page.keyboard.press("Control+V")
  expect(await shown()).toBe("a, b, a|")
})

test("cut items move once, then they are copied", async () => {
  await fill("a\n  b\nc\nd")
  const id = new Map((await ids()) as [string, string][])
  await copyItems("x", "a")
  expect(await shown()).toBe("c, d")
  await focus("d", 1)
  await page.keyboard.press("Control+V")
  expect(await shown()).toBe("c, d, a|(b)")
  expect(new Map((await ids()) as [string, string][])).toEqual(id)
  await focus("c", 1)
  await page.keyboard.press("Control+V")
  console.log(await shown())
})

test("mirrors", async () => {
  await fill("a\n  b\nc")
  await copyItems("Alt+Shift+m", "a")
  await focus("c", 1)
  await page.keyboard.press("Control+V")
  console.log(await shown())
  await page.screenshot({ path: "/tmp/clip/a.png" })
})

test("another person's page takes copied items with what they showed", async () => {
  await fill("a\n  b <>\nc")
  await copyItems("c", "a", "c")
  const other = await openPage()
  const mine = page
  page = other
  await focus("")
  await page.keyboard.press("Control+V")
  console.log(await shown())
  await mine.context().close()
})

test("note", async () => {
  await fill("a")
  await focus("a", 1)
  await page.keyboard.press("Shift+Enter")
  await page.keyboard.type("xy")
  await page.keyboard.press("ArrowLeft")
  await pasteForeign({ text: "1\n\n2", html: "<p>1</p><p>2</p>" })
  console.log(await shown())
  await pasteForeign({ text: "1\n\n2", html: list })
  console.log(await shown())
})
