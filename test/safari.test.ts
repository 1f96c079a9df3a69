import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync } from "node:fs"
import { expect, onTestFinished, test, vi } from "vitest"
import { openOutline, PATIENCE } from "../src/testing/app/outline-page"

/** Of Debian's packages "webkit2gtk-driver" and "xvfb". */
const [driver, display] = ["/usr/bin/WebKitWebDriver", "/usr/bin/Xvfb"]
/** WebDriver's names of keys. Pressed again, Shift is released. */
const [SHIFT, ENTER] = ["\uE008", "\uE007"]

test.skipIf(!existsSync(driver) || !existsSync(display))("what one writes in Safari's engine is saved", async () => {
  const outline = await openOutline("milk / bread")
  const safari = await openWebKit()
  const { address } = outline.client
  // A cookie can only be set on a page of its site.
  await safari("/url", { url: `${address}/robots.txt` })
  for (const { name, value } of await outline.context.cookies()) await safari("/cookie", { cookie: { name, value } })
  await safari("/url", { url: address })

  const find = (xpath: string) => safari("/element", { using: "xpath", value: xpath })
  const [milk] = Object.values(await find("//*[@contenteditable='true'][.='milk']"))
  await safari(`/element/${milk}/click`, {})
  await safari(`/element/${milk}/value`, { text: `${SHIFT}${ENTER}${SHIFT}two litres` })
  await expect.poll(() => outline.client.show()).toBe("milk // two litres / bread")
  await outline.close()
})

/** Opens a window on a display that nobody sees, and answers with a function that gives it commands of WebDriver. */
async function openWebKit() {
  const screen = spawn(display, ["-displayfd", "3", "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  })
  // Without it the window ends, too.
  onTestFinished(() => void screen.kill())
  const [number] = await once(screen.stdio[3]!, "data")
  // Below the ports that the system gives to any connection.
  const port = 10_000 + Math.floor(Math.random() * 20_000)
  // Its sandbox can't start in a container, and the page is ours.
  const env = { ...process.env, DISPLAY: `:${String(number).trim()}`, WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: "1" }
  const server = spawn(driver, [`--port=${port}`], { stdio: "ignore", env })
  onTestFinished(() => void server.kill())

  const ask = async (path: string, body: object) => {
    const reply = await fetch(`http://127.0.0.1:${port}/session${path}`, { method: "POST", body: JSON.stringify(body) })
    const { value } = (await reply.json()) as { value: any }
    if (!reply.ok) throw new Error(value.message)
    return value
  }
  const capabilities = { alwaysMatch: { timeouts: { implicit: PATIENCE } } }
  const { sessionId } = await vi.waitFor(() => ask("", { capabilities }), PATIENCE)
  return (path: string, body: object) => ask(`/${sessionId}${path}`, body)
}
