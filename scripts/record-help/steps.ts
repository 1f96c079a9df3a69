import type { Locator, Page } from "playwright"
import { nameOf } from "../../src/testing/app/mouse"
import { FRAME, type Point, type Take } from "./take"

export type Step = (take: Take) => Promise<unknown>
type Target = (page: Page) => Locator

/** How long the film stays on the result of an action. */
const LOOK = 880

export const text =
  (words: string | RegExp): Target =>
  page =>
    page.getByText(words, { exact: true }).filter({ visible: true }).first()
export const css =
  (selector: string): Target =>
  page =>
    page.locator(selector).filter({ visible: true }).first()
export const role =
  (kind: Parameters<Page["getByRole"]>[0], name?: string | RegExp): Target =>
  page =>
    page.getByRole(kind, { name }).first()
export const button = (name: string | RegExp) => role("button", name)
export const entry = (name: string | RegExp) => role("menuitem", name)
export const bullet =
  (name: string): Target =>
  page =>
    nameOf(page, name).locator("> .bullet").first()

/** The caption, until the next one. */
export const say =
  (caption: string): Step =>
  async take => {
    take.show({ caption })
    await take.film(Math.min(1200, (caption.length + 1) * FRAME))
  }

export const wait =
  (duration: number): Step =>
  take =>
    take.hold(duration)

/** Until the film is that long. */
export const until =
  (time: number): Step =>
  take => {
    const filmed = take.frames.reduce((sum, { duration }) => sum + duration, 0)
    if (filmed > time) throw new Error(`The film is ${filmed} ms long, and should be at most ${time}`)
    return take.hold(time - filmed)
  }

export const all =
  (...steps: Step[]): Step =>
  async take => {
    for (const step of steps) await step(take)
  }

export const point =
  (target: Target): Step =>
  async take =>
    take.moveTo(await middleOf(take, target))

export const click =
  (target: Target, look = LOOK): Step =>
  async take => {
    await point(target)(take)
    await take.setButton(true)
    await take.setButton(false)
    await take.hold(look)
  }

/** The arrow and the menu button show only while the pointer is on their row. */
export const clickArrow = (name: string, look = LOOK) =>
  all(
    point(bullet(name)),
    click(page => nameOf(page, name).locator("> .expand"), look),
  )
export const openMenu = (name: string) => all(point(bullet(name)), click(button("Item menu"), 480))

/** Presses on one thing and lets go on another, or that far from its middle. */
export const drag =
  (from: Target, to: Target, dx = 0, dy = 0): Step =>
  async take => {
    await point(from)(take)
    await take.setButton(true)
    const { x, y } = await middleOf(take, to)
    await take.moveTo({ x: x + dx, y: y + dy })
    await take.hold(480)
    await take.setButton(false)
    await take.hold(LOOK)
  }

export const selectText =
  (words: string): Step =>
  async take => {
    const { x, y, width, height } = (await text(words)(take.page).boundingBox())!
    await take.moveTo({ x: x + 1, y: y + height / 2 })
    await take.setButton(true)
    await take.moveTo({ x: x + width + 4, y: y + height / 2 })
    await take.setButton(false)
    await take.hold(LOOK)
  }

export const type =
  (words: string, look = 480): Step =>
  async take => {
    for (const character of words) {
      await take.page.keyboard.type(character)
      await take.film(2 * FRAME)
    }
    await take.hold(look)
  }

const keyCaps: Record<string, string> = {
  Control: "Ctrl",
  Escape: "Esc",
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
}

/** Presses the keys and shows them. `macKeys` is needed where ⌘ doesn't just stand for Ctrl. */
export const press =
  (combination: string, macKeys?: string, look = LOOK): Step =>
  async take => {
    const keys = combination.split("+").map(key => keyCaps[key] ?? (key.length === 1 ? key.toUpperCase() : key))
    const usual = keys[0] === "Ctrl" ? ["⌘", ...keys.slice(1)].join(" ") : ""
    take.show({ keys, macKeys: macKeys ?? usual })
    await take.film(8 * FRAME)
    await take.page.keyboard.press(combination)
    await take.hold(look)
    take.show({ keys: [], macKeys: "" })
  }

/** A check, and a way to wait for what comes from the service. */
export const shows =
  (target: Target): Step =>
  take =>
    target(take.page).waitFor()
export const lacks =
  (target: Target): Step =>
  take =>
    target(take.page).waitFor({ state: "hidden" })

/** Checks the outline, written as tests write it but without the caret. */
export const outlineIs =
  (wanted: string | RegExp): Step =>
  async take => {
    const found = (await take.outline.show()).replace(/[[|]/g, "")
    if (typeof wanted === "string" ? found !== wanted : !wanted.test(found)) {
      throw new Error(`The outline should be ${wanted}, and is ${found}`)
    }
  }

async function middleOf(take: Take, target: Target): Promise<Point> {
  const element = target(take.page)
  while (await element.evaluate(scrollCloser)) await take.film()
  const { x, y, width, height } = (await element.boundingBox())!
  return { x: x + Math.min(width / 2, 60), y: y + height / 2 }
}

/** In the page: scrolls the menu or dialog around the element a little, unless that is well in sight. */
function scrollCloser(element: Element): boolean {
  for (let box = element.parentElement; box && box !== document.body; box = box.parentElement) {
    if (!/auto|scroll/.test(getComputedStyle(box).overflowY)) continue
    if (element.getBoundingClientRect().bottom <= box.getBoundingClientRect().bottom - 8) return false
    const { scrollTop } = box
    box.scrollTop += 24
    if (box.scrollTop > scrollTop) return true
  }
  return false
}
