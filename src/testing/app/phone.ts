import { devices, type Locator } from "playwright"
import { type OutlinePage, openOutline } from "./outline-page"

export const phones = {
  android: { ...devices["Pixel 7"], viewport: { width: 360, height: 720 }, screen: { width: 360, height: 800 } },
  iphone: { ...devices["iPhone 13"], viewport: { width: 320, height: 568 }, screen: { width: 320, height: 640 } },
}

type Point = { x: number; y: number }

/** Opens an outline in Chromium's emulation of a phone. `prepare` runs in the page before it starts. */
export async function openPhone(outline: string, kind: keyof typeof phones, prepare?: () => void): Promise<Phone> {
  return new Phone(await openOutline(outline, { device: phones[kind], prepare }))
}

/** An outline that is driven by real touches. */
export class Phone {
  constructor(readonly outline: OutlinePage) {}

  get page() {
    return this.outline.page
  }

  /** The name of the row that reads so. */
  name(text: string): Locator {
    const content = this.page.locator("> .content").and(this.page.locator(`:has-text(${JSON.stringify(text)})`))
    return this.page.locator("[projectid] > .name").filter({ has: content }).first()
  }

  /** Taps behind the end of a name, which brings the caret there. */
  async edit(text: string): Promise<void> {
    const content = this.name(text).locator("> .content")
    const { width, height } = (await content.boundingBox())!
    await content.tap({ position: { x: width - 20, y: height - 8 } })
    await this.page.locator(".content:focus").waitFor()
  }

  /** Taps the button or menu entry with this name. */
  async tap(name: string): Promise<void> {
    const byRole = (role: "button" | "menuitem" | "menuitemcheckbox") =>
      this.page.getByRole(role, { name, exact: true })
    await byRole("button").or(byRole("menuitem")).or(byRole("menuitemcheckbox")).last().tap()
  }

  /** Moves a finger sideways over a name. Unless it stays down, it is lifted at the end. */
  async swipe(text: string, distance: number, { staysDown = false } = {}): Promise<void> {
    const { y } = await this.middleOf(this.name(text))
    const x = distance > 0 ? 100 : 280
    await this.touch("touchStart", { x, y })
    await this.move({ x, y }, { x: x + distance, y })
    if (!staysDown) await this.touch("touchEnd")
  }

  async move(from: Point, to: Point, steps = 8): Promise<void> {
    for (let step = 1; step <= steps; step++) {
      const between = (start: number, end: number) => start + ((end - start) * step) / steps
      await this.touch("touchMove", { x: between(from.x, to.x), y: between(from.y, to.y) })
    }
  }

  async touch(type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel", point?: Point): Promise<void> {
    await (await this.outline.devtools()).send("Input.dispatchTouchEvent", { type, touchPoints: point ? [point] : [] })
  }

  /** Of the text in a name. */
  async middleOf(name: Locator): Promise<Point> {
    await name.evaluate(element => void element.scrollIntoView({ block: "nearest" }))
    // A scroll event that came after the finger would end its swipe.
    await this.page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
    const { x, y, width, height } = (await name.locator("> .content").boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
}
