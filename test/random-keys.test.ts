import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

const keys = [
  ..."Enter Enter Enter Backspace Backspace Delete Tab Tab Shift+Tab Home End Shift+Enter Control+Enter".split(" "),
  ..."ArrowUp ArrowDown ArrowDown ArrowLeft ArrowRight Control+Home Control+End Alt+ArrowRight Alt+ArrowLeft".split(
    " ",
  ),
  ..."Shift+ArrowUp Shift+ArrowDown Shift+ArrowLeft Shift+ArrowRight Control+a Control+b Control+i".split(" "),
  ..."Alt+Shift+ArrowUp Alt+Shift+ArrowDown Alt+Shift+ArrowLeft Alt+Shift+ArrowRight".split(" "),
  ..."Control+ArrowUp Control+ArrowDown Control+Space Alt+Shift+D Control+Shift+Backspace".split(" "),
  ..."Alt+Control+1 Alt+Control+3 Alt+Control+8 Alt+Control+9 Control+u Control+o Alt+Shift+9 Alt+Shift+0".split(" "),
  "Control+c ArrowDown Control+v",
  "Control+x",
  "' #tag '",
  "' https://example.org '",
  "'a'",
  "'b c'",
  "' '",
]

const slash = (label: string) => () => choose(`' /${label.slice(0, 5)}'`, label)

/** What takes more than a key. Each begins with the caret in a name, and leaves no menu open. */
const menus: Record<string, () => Promise<unknown>> = {
  "/board": slash("Board"),
  "/to-do": slash("To-do"),
  "/heading": slash("Heading 2"),
  "/duplicate": slash("Duplicate"),
  "/complete": slash("Complete"),
  "/comment": slash("Add comment"),
  "((": () => choose("' ((seven'", "seven"),
  "[[": () => choose("' [[five'", "five"),
  async date() {
    await outline.press("' tomorrow'")
    await settle()
    await outline.press("Tab")
  },
  async colour() {
    await outline.press("Shift+Home Control+Alt+h")
    await settle()
    await outline.press("ArrowRight Enter")
  },
  async mirror() {
    await outline.press("Alt+Shift+M")
    await settle()
    await outline.press("Control+End Enter Control+v")
  },
  async move() {
    await outline.press("Alt+Control+m")
    await choose("'six'", "six")
  },
  async search() {
    await outline.press("Escape 'e' Enter")
    await settle()
    await outline.press("Tab")
  },
}

/** Types, and takes the entry if a menu offers it at this place. */
async function choose(typed: string, label: string) {
  await settle()
  await outline.press(typed)
  await settle()
  const menu = outline.page.locator(".suggestMenu, .popper-container")
  const entry = menu.getByText(label, { exact: true }).first()
  if (await entry.isVisible()) await entry.click()
  else if (await menu.count()) await outline.press("Escape")
}

/** Waits until the page has stopped changing: menus open after a pause, and their commands run in a later task. */
const settle = () =>
  outline.page.evaluate(async () => {
    let isQuiet = false
    const observer = new MutationObserver(() => {
      isQuiet = false
    })
    observer.observe(document.body, { subtree: true, childList: true })
    while (!isQuiet) {
      isQuiet = true
      await new Promise(resolve => setTimeout(() => requestAnimationFrame(resolve), 250))
    }
    observer.disconnect()
  })

/** All that undo takes back: texts, completion, types and mirrors, but not the caret, the zoom or what is folded. */
async function stored(): Promise<string> {
  await outline.show()
  return outline.page.evaluate(() => {
    const write = (item: any): string => {
      // What lies below a mirror is made only when it is looked at.
      if (item.isMirror()) return `(mirror of ${item.toDestination().id})`
      const { nm = "", no, cp, ch } = item
      const { layoutMode } = item.metadata
      const marks = `${cp === undefined ? "" : "✓ "}${layoutMode ? `(${layoutMode}) ` : ""}`
      return `${marks}${nm}${no ? ` // ${no}` : ""}${ch.length ? `{${ch.map(write).join(" / ")}}` : ""}`
    }
    return write(document.querySelector<any>(".page .content").editor.item.projectTree.rootProject)
  })
}

/** Numbers that look random and are the same for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed * 7919
  return below => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

let outline: OutlinePage
const errors: string[] = []
beforeAll(async () => {
  outline = await openOutline("a")
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  outline.page.on("pageerror", error => errors.push(`${error.stack}`))
})
afterAll(() => outline?.close())

/** A seed that failed once goes into this list. PLORIN_SEEDS=300 tries that many more. */
const seeds = [1, 2, 3, 4, 5, 10, 22]
for (let more = 0; more < Number(process.env.PLORIN_SEEDS ?? 0); more++) seeds.push(11 + more)

test.each(seeds)("any keys and menus can be taken back and done again, seed %i", async seed => {
  const random = randomFrom(seed)
  const pick = (list: string[]) => list[random(list.length)]!
  const pressed = Array.from({ length: 15 }, () => pick(random(3) ? keys : Object.keys(menus)))
  const story = pressed.join(" ")
  await outline.set("one|{two{<b>th</b>ree} / four // note} / five / + six{seven}")
  const before = await stored()

  for (const key of pressed) {
    const menu = menus[key]
    if (!menu) await outline.press(key)
    else {
      await settle()
      if (await outline.page.locator(".page .name > .content:focus").count()) await menu()
      await settle()
    }
  }
  await settle()
  // The search box keeps Ctrl+Z for its own text.
  await outline.page.locator("#srch-input").blur()
  const after = await stored()
  expect(await outline.mistakes(), story).toEqual([])

  let steps = 0
  while ((await stored()) !== before && steps < 80) {
    await outline.press("Control+z")
    steps += 1
  }
  expect(await stored(), story).toBe(before)
  for (let step = 0; step < steps; step++) await outline.press("Control+y")
  expect(await stored(), story).toBe(after)
  expect(errors.splice(0), story).toEqual([])
})
