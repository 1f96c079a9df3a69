import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { findChromium } from "../../scripts/find-chromium.mjs"
import { chromiumShell } from "./chromium"
import { startHost } from "./main"

vi.spyOn(console, "error").mockImplementation(() => {})

const folder = mkdtempSync(join(tmpdir(), "plorin-chromium-"))
let service: Server | undefined
afterEach(() => {
  service?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
})

const page = `<!doctype html><title>Plorin</title><iframe srcdoc="<script>
  parent.inFrame = 'hostMessenger' in window
</script>"></iframe><script>
const tell = (...data) => fetch("/told", { method: "POST", body: JSON.stringify(data) })
apphooks = {
  finishAllBusiness: () => tell("finishAllBusiness"),
  haveUnsavedChanges: () => false,
  navigateToInternalLink: link => tell("link", link),
}
hostMessenger.on("app-version", (event, version) => tell("version", version))
onload = () => {
  tell("bounds", screenX, screenY, outerWidth, outerHeight)
  tell("bridge", Object.keys(hostMessenger), inFrame, Object.keys(window).filter(name => /binding/i.test(name)))
  hostMessenger.send("app-started")
}
</script>`

test("a real window: its place on a second display, the bridge, a link, and its end", async () => {
  const told: unknown[][] = []
  service = createServer((request, response) => {
    request.on("data", body => told.push(JSON.parse(String(body))))
    request.on("end", () => response.end("{}"))
  })
  await new Promise<void>(resolve => service?.listen(0, "localhost", resolve))
  const address = `http://localhost:${(service.address() as AddressInfo).port}`
  mkdirSync(join(folder, "data"))
  writeFileSync(join(folder, "index.html"), page)
  const settingsFile = join(folder, "data", "settings.json")
  writeFileSync(settingsFile, JSON.stringify({ winBounds: { x: 1900, y: 900, width: 800, height: 600 } }))

  const exit = vi.fn()
  const link = `plorin://plorin.test/#/"a'b\\c(d)</script>`
  const shell = chromiumShell({
    program: findChromium() ?? "",
    flags: ["--headless=new", "--screen-info={1920x1080}{1920,0 1280x1024}"],
    dataFolder: join(folder, "data"),
    args: [link],
    version: "1.2.3",
    exit,
  })
  const host = await startHost(shell, { folder, service: address, publicAddress: address, ports: [0] })
  await vi.waitFor(() => expect(told.length).toBe(4), 5_000)
  expect(told).toContainEqual(["bounds", 1920, 424, 800, 600])
  expect(told).toContainEqual(["bridge", ["send", "on"], false, []])
  expect(told).toContainEqual(["version", "1.2.3"])
  expect(told).toContainEqual(["link", link.replace("plorin:", "https:")])

  await host?.stop()
  expect(told.at(-1)).toEqual(["finishAllBusiness"])
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0), 5_000)
  const { winBounds } = JSON.parse(readFileSync(settingsFile, "utf8"))
  expect(winBounds).toEqual({ x: 1920, y: 424, width: 800, height: 600 })
}, 20_000)
