import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Browser, Page } from "playwright"
import { launchBrowser, OutlineClient, OutlinePage, openPage } from "../../src/testing/app/outline-page"
import { readOutline } from "../../src/testing/app/outline-text"

export interface Frame {
  png: Buffer
  /** In milliseconds. */
  duration: number
}

export interface Point {
  x: number
  y: number
}

/** What is drawn over the page. */
interface Overlay extends Point {
  isPressed: boolean
  caption: string
  keys: string[]
  /** The same keys on a Mac, where they differ. */
  macKeys: string
}

export const FRAME = 40
const SCALE = 1.5
const names = ["ada", "ben", "cleo", "dev", "eva", "finn", "gia", "hugo"]
let accounts = 0

export const launchStudio = (): Promise<Browser> =>
  launchBrowser([
    // With a scale that is only emulated, each screenshot makes the page take the pointer to be somewhere else.
    `--force-device-scale-factor=${SCALE}`,
    // Else pixels of a zoom that was moved on by hand can stay behind.
    "--disable-partial-raster",
  ])

/**
 * One scene being filmed, in an account of its own. The film keeps its own time: each frame is a screenshot with a
 * duration, and the page's animations stand still until a frame moves them on. A busy machine only takes longer.
 */
export class Take {
  readonly frames: Frame[] = []
  readonly page: Page
  private overlay: Overlay

  private constructor(
    readonly outline: OutlinePage,
    start: Point,
  ) {
    this.page = outline.page
    this.overlay = { ...start, isPressed: false, caption: "", keys: [], macKeys: "" }
  }

  /** The narrower the window, the larger its text in the film. */
  static async start(browser: Browser, address: string, written: string, width = 640): Promise<Take> {
    const viewport = { width, height: (width * 9) / 16 }
    const context = await browser.newContext({ viewport, deviceScaleFactor: SCALE, locale: "en-US" })
    await context.addInitScript(holdTimeoutsWhileMoving)
    await context.addInitScript(replaceSystemFont, { normal: readFont("normal"), italic: readFont("italic") })
    const client = new OutlineClient(context, address)
    const count = accounts++
    await client.signUp(`${names[count % names.length]}${count < names.length ? "" : count}@example.org`)
    const items = readOutline(written)
    await client.pushOutline(items)
    const outline = new OutlinePage(context, await openPage(context, address), client)
    const devtools = await outline.devtools()
    await outline.page.locator("#loadingScreen").waitFor({ state: "hidden" })
    await outline.page.addStyleTag({ content: "* { caret-animation: manual }" })
    await outline.place(items)
    outline.page.setDefaultTimeout(15_000)

    const take = new Take(outline, { x: width * 0.8, y: viewport.height * 0.6 })
    await take.settle()
    take.frames.length = 0
    await devtools.send("Animation.setPlaybackRate", { playbackRate: 0 })
    return take
  }

  show(change: Partial<Overlay>): void {
    Object.assign(this.overlay, change)
  }

  /** Films the page as it is, for one frame or longer. */
  async film(duration = FRAME): Promise<void> {
    await this.advance(duration)
    this.add(await this.screenshot(), duration)
  }

  /** Films until the page has come to rest, and stays on that. */
  async hold(duration: number): Promise<void> {
    this.add(await this.settle(), duration)
  }

  /** Glides there, slowly at both ends. */
  async moveTo({ x, y }: Point): Promise<void> {
    const from = { ...this.overlay }
    const distance = Math.hypot(x - from.x, y - from.y)
    const steps = Math.ceil(Math.sqrt(distance) * 0.7)
    for (let step = 1; step <= steps; step++) {
      const done = (1 - Math.cos((Math.PI * step) / steps)) / 2
      this.show({ x: from.x + (x - from.x) * done, y: from.y + (y - from.y) * done })
      await this.page.mouse.move(this.overlay.x, this.overlay.y)
      await this.film()
    }
  }

  async setButton(isPressed: boolean): Promise<void> {
    this.show({ isPressed })
    // The ring first: some controls act on the press, and a long one would count as holding.
    if (isPressed) await this.film(4 * FRAME)
    await (isPressed ? this.page.mouse.down() : this.page.mouse.up())
  }

  /** Films what moves, and gives the picture that stays. What only waits for a timer takes no time in the film. */
  private async settle(): Promise<Buffer> {
    for (let round = 0; round < 100; round++) {
      if (await this.advance(FRAME)) this.add(await this.screenshot(), FRAME)
      else if (await this.page.evaluate(staysStill)) return this.screenshot()
    }
    throw new Error("The page doesn't come to rest")
  }

  private advance(time: number): Promise<boolean> {
    return this.page.evaluate(advance, { time, ...this.overlay })
  }

  /** Playwright's own takes twice as long. */
  private async screenshot(): Promise<Buffer> {
    const devtools = await this.outline.devtools()
    const { data } = await devtools.send("Page.captureScreenshot", { optimizeForSpeed: true })
    return Buffer.from(data, "base64")
  }

  private add(png: Buffer, duration: number) {
    const last = this.frames.at(-1)
    if (last?.png.equals(png)) last.duration += duration
    else this.frames.push({ png, duration })
  }
}

const fonts = join(import.meta.dirname, "../../node_modules/@fontsource-variable/inter/files")
const readFont = (style: string) => readFileSync(join(fonts, `inter-latin-wght-${style}.woff2`), "base64")

// The functions below run in the page.

/** So that the films look the same whichever machine makes them. The page asks for this family before the generic one. */
function replaceSystemFont(files: Record<string, string>) {
  for (const [style, file] of Object.entries(files)) {
    const bytes = Uint8Array.from(atob(file), character => character.charCodeAt(0))
    document.fonts.add(new FontFace("Segoe UI", bytes, { style, weight: "100 900" }))
  }
}

/** The page gives up on a transition soon after its duration, and filming one takes longer. */
function holdTimeoutsWhileMoving() {
  const { setTimeout, clearTimeout } = window
  const waiting = new Set<number>()
  const isMoving = () => document.getAnimations().some(animation => animation instanceof CSSTransition)
  Object.assign(window, {
    setTimeout(action: (...values: unknown[]) => void, delay = 0, ...values: unknown[]) {
      if (delay <= 100) return setTimeout(action, delay, ...values)
      const run = () => (isMoving() ? setTimeout(run, 200) : waiting.delete(id) && action(...values))
      const id = Number(setTimeout(run, delay))
      waiting.add(id)
      return id
    },
    clearTimeout(id: number) {
      waiting.delete(id)
      clearTimeout(id)
    },
  })
}

function staysStill(): Promise<boolean> {
  return new Promise(resolve => {
    const end = (isStill: boolean) => {
      observer.disconnect()
      resolve(isStill)
    }
    const observer = new MutationObserver(() => end(false))
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
    // Not `setTimeout`, which waits while anything moves.
    AbortSignal.timeout(250).onabort = () =>
      end(!document.getAnimations().some(animation => animation instanceof CSSTransition))
  })
}

/** Draws the overlay and moves the page's animations on. Says whether there were any. */
function advance({ time, x, y, isPressed, caption, keys, macKeys }: Overlay & { time: number }): boolean {
  const root = document.documentElement
  const layer = root.querySelector(":scope > aside") ?? root.appendChild(document.createElement("aside"))
  // In hundredths of the window's width: the same size in every film.
  const box = "position: fixed; z-index: 2147483647; pointer-events: none"
  const cap = "padding: .1vw 1vw; border-radius: .7vw; background: #fff; color: #222; font-weight: 600"
  const words = [
    caption && `<span>${caption}</span>`,
    ...keys.map(key => `<span style="${cap}">${key}</span>`),
    macKeys && `<span style="opacity: .75">Mac: ${macKeys}</span>`,
  ].join("")
  const band = `${box}; bottom: 2vw; left: 50%; translate: -50%; display: flex; gap: 1vw; align-items: center;
    padding: .9vw 1.8vw; border-radius: 1.4vw; background: #2a3135; color: #fff; white-space: nowrap;
    font: 500 2.5vw/3.4vw 'Segoe UI', sans-serif`
  layer.innerHTML = `
    ${words && `<div style="${band}">${words}</div>`}
    <svg viewBox="-20 -20 40 48" style="${box}; left: ${x}px; top: ${y}px; width: 6.5vw; margin: -3.25vw">
      <circle r="14" fill="#49baf2" opacity="${isPressed ? 0.45 : 0}"/>
      <path d="M0 0v18l4.5-4 3 7 3-1.3-3-6.7h6z" fill="#111" stroke="#fff" stroke-width="1.4"/>
    </svg>`

  let isMoving = false
  for (const animation of document.getAnimations()) {
    const end = Number(animation.effect?.getComputedTiming().endTime)
    const now = Number(animation.currentTime)
    if (animation.playState !== "running" || end === Number.POSITIVE_INFINITY) continue
    isMoving = true
    if (now + time < end) animation.currentTime = now + time
    else animation.finish()
  }
  return isMoving
}
