/*
 * Walks and jumps through 300 rows and prints, at each stop, the text around the `|` mark, the
 * number of rendered `.project` elements and the scroll position. It asserts nothing; the output
 * is for reading.
 */
import { test } from "vitest"
import { openOutline } from "./outline-page"
test("x", async () => {
  const o = await openOutline("a")
  const rows = Array.from({ length: 300 }, (_, index) => `r${index}`).join(" / ")
  // Without Math.max, a mark at index 3 would give slice(-5, 11), which counts from the end.
  const where = async (what: string) => { const t = await o.show(); const i = t.indexOf("|"); console.log(what, t.slice(Math.max(0, i - 8), i + 8), await o.page.evaluate(() => [document.querySelectorAll(".page .project").length, scrollY, document.activeElement?.getBoundingClientRect().top])) }
  await o.set(`|${rows}`)
  for (let i = 0; i < 250; i++) await o.press("ArrowDown")
  await where("down 250")
  await o.set(`|${rows}`)
  await o.press("Control+End"); await where("ctrl+end")
  await o.press("Enter 'x'"); await where("enter")
  await o.press("Control+Home"); await where("ctrl+home")
  await o.close()
})
