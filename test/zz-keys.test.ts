import { test } from "vitest"
import { openOutline } from "./outline-page"
test("x", async () => {
  const o = await openOutline("a")
  await o.set("a / ✓ b| / c")
  const show = async () => { for (let i = 0; i < 8; i++) { console.log(await o.show(), await o.page.evaluate(() => [...document.querySelectorAll(".page .project")].map(r => r.className).join("|"))); await new Promise(r => setTimeout(r, 60)) } }
  await o.press("Control+o"); await show()
  await o.press("Control+o"); await show()
  await o.set("a / [ab|c / c"); await o.press("Shift+ArrowDown"); console.log(await o.show())
  await o.set("a / a|bc / c"); await o.press("Shift+ArrowDown"); console.log(await o.show())
  await o.set("a / |abc / c"); await o.press("Shift+ArrowUp"); console.log(await o.show())
  await o.close()
})
