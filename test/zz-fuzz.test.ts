/*
 * Presses pseudo-random keys in one outline page, shared by all seeds, and looks for broken
 * states. Each seed starts from the same outline, then undoes until the starting text is back and
 * redoes as many steps, which must give the end text again. Findings are printed with the seed and
 * its keys, not asserted, so the run goes on to the next seed.
 */
import { test } from "vitest"
import { openOutline } from "./outline-page"
import { readOutline, writeOutline } from "./outline-text"

/**
 * The product stays below 2 ** 53 (at most about 7.1e15), so the arithmetic is exact and a seed
 * repeats its keys.
 */
function random(seed: number) { let s = seed; return () => { s = (s * 1664525 + 1013904223) >>> 0; return s / 2 ** 32 } }
/**
 * Repeats are weights: Enter has 3 of 41 chances. Adding or moving an entry changes what every
 * seed presses.
 */
const keys = ["'a'", "'b c'", "' '", "Enter", "Enter", "Enter", "Backspace", "Backspace", "Delete", "Tab", "Tab", "Shift+Tab", "ArrowUp", "ArrowDown", "ArrowDown", "ArrowLeft", "ArrowRight", "Shift+ArrowDown", "Shift+ArrowUp", "Shift+ArrowLeft", "Shift+ArrowRight", "Control+b", "Control+i", "Control+Shift+ArrowUp", "Control+Shift+ArrowDown", "Control+Shift+ArrowRight", "Control+Shift+ArrowLeft", "Control+ArrowUp", "Control+ArrowDown", "Control+Space", "Alt+ArrowRight", "Alt+ArrowLeft", "Control+a", "Home", "End", "Shift+Enter", "Control+Enter", "Alt+Shift+D", "Control+Shift+Backspace", "Control+Home", "Control+End"]
/**
 * Drops the caret and resets zoom, selection and folding at each depth, so that texts differ only
 * in what undo is compared on.
 */
const strip = (text: string) => { const f = (items: any[]): any[] => items.map(({ caret: _, ...i }) => ({ ...i, zoomed: false, selected: false, collapsed: false, children: f(i.children) })); return writeOutline(f(readOutline(text))) }

test("fuzz", async () => {
  const o = await openOutline("a")
  const errors: string[] = []
  o.page.on("pageerror", e => errors.push(String(e.stack)))
  o.page.on("console", m => m.type() === "error" && errors.push(m.text()))
  // SEED=7 COUNT=1 plays seed 7 alone.
  const from = Number(process.env.SEED ?? 1), count = Number(process.env.COUNT ?? 40)
  for (let seed = from; seed < from + count; seed++) {
    const r = random(seed * 7919)
    for (let i = 0; i < 5; i++) r()
    await o.set("one|{two{three} / four // note} / five / six{seven}")
    const start = strip(await o.show())
    const pressed: string[] = []
    let bad = ""
    for (let i = 0; i < 14; i++) {
      const key = keys[Math.floor(r() * keys.length)]!
      pressed.push(key)
      await o.press(key)
      if (process.env.FAST) continue
      const mistakes = await o.mistakes()
      if (mistakes.length) { bad = `mistakes ${mistakes}`; break }
      const focus = await o.page.evaluate(() => document.activeElement?.classList.contains("content") || !!document.querySelector(".addedToSelection"))
      // Focus may come back late, so it counts as lost only if a second look after 400 ms fails
      // too.
      if (!focus) { await new Promise(r => setTimeout(r, 400)); if (!(await o.page.evaluate(() => document.activeElement?.classList.contains("content") || !!document.querySelector(".addedToSelection")))) { bad = "focus lost"; break } }
    }
    if (process.env.FAST) { await new Promise(r => setTimeout(r, 300)); const m = await o.mistakes(); if (m.length) bad = `mistakes ${m}` }
    const end = strip(await o.show())
    if (!bad) {
      let n = 0
      // One undo may cover several keys, so the steps are counted here and redo uses that count.
      while (strip(await o.show()) !== start && n < 60) { await o.press("Control+z"); n++ }
      if (n === 60) bad = `undo never got back: ${await o.show()}`
      else { for (let i = 0; i < n; i++) await o.press("Control+y"); if (strip(await o.show()) !== end) bad = `redo ${n}: ${await o.show()}\n      not ${end}` }
    }
    // Emptying the list keeps these errors from being reported for the next seed as well.
    if (errors.length) bad += ` errors ${errors.splice(0).join("\n").slice(0, 600)}`
    if (bad) console.log(seed, pressed.join(" "), "\n   ", end, "\n   ", bad)
  }
  await o.close()
}, 600_000)
