/*
 * Checks how the scripts launch programs and install packages, chiefly as they do on Windows,
 * whatever system the tests run on. Real processes are started, while a spy on the child process
 * module records the options they get. Tests that change the platform or silence stderr put the
 * old state back when they finish. The install test builds a small project in a temporary folder
 * and runs a copy of the scripts there.
 */
import { spawn, spawnSync } from "node:child_process"
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { startService, startWindow } from "./programs.mjs"
import { run } from "./setup.mjs"

// With `spy`, calls still reach the real functions and are only recorded, so programs do start.
vi.mock("node:child_process", { spy: true })

/**
 * Changes only what this process reads as its platform; child processes still run on the real
 * system.
 */
function pretendWindows() {
  const { platform } = process
  Object.defineProperty(process, "platform", { value: "win32" })
  onTestFinished(() => void Object.defineProperty(process, "platform", { value: platform }))
}

test("on Windows only Node's console is hidden, never a program's own window", async () => {
  await startWindow([process.execPath, "--eval", ""], {})
  expect(await startWindow(["no-such-electron"], {})).toMatchObject({ shown: false })
  // The comparison covers the spy's whole record, so no other spawn may come before these two.
  expect(vi.mocked(spawn).mock.calls.map(([, , options]) => options.windowsHide)).toEqual([true, false])
})

test("on Windows, too, a service that can't start says why before the command ends", async () => {
  pretendWindows()
  // The unspied function, so that starting the failing shell isn't recorded as a second call.
  const { spawn: start } = await vi.importActual<typeof import("node:child_process")>("node:child_process")
  // Its words arrive later than its exit.
  const failing = ["-c", "(sleep 0.2; echo The disk is full. >&2) & exit 3"]
  vi.mocked(spawn).mockImplementationOnce((_program, _args, options) => start("sh", failing, options))
  const said = vi.spyOn(process.stderr, "write").mockReturnValue(true)
  // Throwing keeps the test process alive, and the message captures what had been written by then.
  // Ending right at the child's exit would leave its quotes empty.
  const exit = vi.spyOn(process, "exit").mockImplementation(code => {
    throw new Error(`Ended with ${code} after "${said.mock.calls.join("").trim()}"`)
  })
  onTestFinished(() => [said, exit].forEach(spy => void spy.mockRestore()))
  await expect(startService({ port: 0, data: "" })).rejects.toThrow('Ended with 3 after "The disk is full."')
})

test("on Windows Node runs without the shell, which takes the blank in its path for the end of its name", () => {
  pretendWindows()
  expect(() => run(process.execPath, "--version")).not.toThrow()
})

test.each([
  { name: "stay", says: "" },
  { name: "are replaced when the list has changed", version: "2.0.0", says: "Installing packages…\n" },
  { name: "are replaced on another kind of machine", sqlite: "throw new Error()", says: "Installing packages…\n" },
])("packages that npm has installed by itself, as in an image, $name", ({ version = "1.0.0", sqlite = "", says }) => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-setup-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  cpSync(import.meta.dirname, join(folder, "scripts"), { recursive: true })
  // The lock file and npm's own list differ only in the version of vite: 2.0.0 against 1.0.0 in
  // the second row, and equal in the others.
  const list = (version: string) => JSON.stringify({ packages: { "": {}, "node_modules/vite": { version } } })
  const files = {
    "npm-cli.js": "",
    "package-lock.json": list(version),
    "node_modules/.package-lock.json": list("1.0.0"),
    "node_modules/vite/index.js": "",
    "node_modules/better-sqlite3/index.js": `module.exports = class { constructor() { ${sqlite} } }`,
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  const code = 'import("./scripts/setup.mjs").then(({ install }) => install())'
  const env = { ...process.env, npm_execpath: join(folder, "npm-cli.js") }
  const { stderr, status } = spawnSync(process.execPath, ["--eval", code], { cwd: folder, env, encoding: "utf8" })
  expect([stderr, status]).toEqual([says, 0])
})
