/*
 * Stages the app into a temporary folder and checks that the result works without the repository
 * around it. The service, the updater and the picture library are each run in a process of their
 * own, with the staged folder as the place where packages are found. The last tests follow the
 * update feed into package.json and run the packaging script with a false npx, to see what a
 * failure prints and leaves behind.
 */
import { spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest"
import { stage, updateFeed } from "../scripts/stage.mjs"

const root = join(import.meta.dirname, "..")
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "plorin-staged-"))
})
afterEach(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20 }))

/**
 * Fills the folder anew and returns the package.json written there, in which the tests look up
 * paths and build settings.
 */
function staged(feed?: string) {
  stage(folder, { output: "out", feed })
  return JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
}

test("the service runs from the staged files alone, once SQLite is compiled", async () => {
  staged()
  const compiled = "node_modules/better-sqlite3/build/Release/better_sqlite3.node"
  // Staging leaves the compiled addon out, so the test brings the one from the repository, which
  // fits the Node that runs here.
  expect(existsSync(join(folder, compiled))).toBe(false)
  cpSync(join(root, compiled), join(folder, compiled))

  // The environment is given whole and not added to the current one, so no setting of the test run
  // can help the service.
  const service = spawn(process.execPath, [join(folder, "dist/node/service.js")], {
    env: { PLORIN_PORT: "0", PLORIN_DATA: join(folder, "data") },
    stdio: ["ignore", "pipe", "inherit"],
  })
  onTestFinished(() => void service.kill("SIGKILL"))
  // If the service dies early, the exit wins the race and the fetch fails on the exit code as an
  // address, where waiting for output alone would hang.
  const [line] = await Promise.race([once(service.stdout, "data"), once(service, "exit")])
  const page = await fetch(String(line).replace("service ready ", "").trim())
  expect(await page.text()).toContain("<title>Plorin</title>")
})

test("the window's files and packages are staged, the page's packages and the tools are not", () => {
  const { main, build } = staged()
  const icons = [build.mac, build.win, build.linux].map(({ icon }) => join(build.directories.buildResources, icon))
  for (const file of [main, "dist/node/preload.cjs", ...icons]) expect(existsSync(join(folder, file)), file).toBe(true)

  // Code given by --eval finds packages from the working directory. That is a temporary folder
  // outside the repository, so a package that was not staged is not found by accident.
  const loaded = spawnSync(process.execPath, ["--eval", 'require("electron-updater")'], { cwd: folder, env: {} })
  expect(String(loaded.stderr)).toBe("")
  // sharp lists emscripten among its versions when it runs as WebAssembly. That is expected on
  // Linux and not on other systems.
  const preview = `import("sharp").then(({ default: sharp }) =>
    sharp("icons/linux.png").resize(9).webp().toBuffer().then(() => console.log(!!sharp.versions.emscripten)))`
  const pictures = spawnSync(process.execPath, ["--eval", preview], { cwd: folder, env: {} })
  expect(String(pictures.stderr)).toBe("")
  expect(String(pictures.stdout)).toBe(`${process.platform === "linux"}\n`)
  const versionOf = (name: string) =>
    JSON.parse(readFileSync(join(root, "node_modules", name, "package.json"), "utf8")).version
  // The WebAssembly build is a package of its own, so its version could drift from that of sharp.
  expect(versionOf("@img/sharp-wasm32")).toBe(versionOf("sharp"))
  const packages = readdirSync(join(folder, "node_modules"))
  expect(packages.filter(name => ["react", "mobx", "electron", "vite"].includes(name))).toEqual([])
})

test.each([
  { setting: "", publish: null },
  { setting: "https://example.org/plorin/", publish: { provider: "generic", url: "https://example.org/plorin" } },
])("the update feed $setting goes into the app", ({ setting, publish }) => {
  // The slash at the end is dropped, and an empty setting turns into null, not into an empty
  // address.
  expect(staged(updateFeed({ PLORIN_UPDATE_FEED: setting })).build.publish).toEqual(publish)
})

// The dot doesn't match a line break, so the first two patterns allow one line and nothing else.
// The third leaves its start open for the progress printed before.
test.each([
  { feed: "example.org", says: /^PLORIN_UPDATE_FEED must be an address .*\.\n$/ },
  { feed: "http://example.org", says: /^PLORIN_UPDATE_FEED must begin with https:.*\.\n$/ },
  { feed: "", says: /…\nPackaging failed \(no way out\): the whole report is in .*package\.log\.\n$/ },
])("a failure with the feed $feed is one sentence", ({ feed, says }) => {
  const report = "  • packaging\n  ⨯ no way out  stackTrace=Error: no way out\n    at download (got.js:1:1)"
  writeFileSync(join(folder, "npx"), `#!/bin/sh\necho "${report}"\nexit 1\n`, { mode: 0o755 })
  const { status, stderr } = spawnSync(process.execPath, [join(root, "scripts/package.mjs")], {
    env: { ...process.env, PATH: folder + delimiter + process.env.PATH, TMPDIR: folder, PLORIN_UPDATE_FEED: feed },
    encoding: "utf8",
  })
  expect(stderr).toMatch(says)
  expect(status).toBe(1)
  // TMPDIR points here too, so temporary files that the script left behind would show up beside
  // npx.
  expect(readdirSync(folder)).toEqual(["npx"])
})
