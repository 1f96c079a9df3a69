/*
 * Runs the start command as a real process and watches it from outside, through its output, exit
 * code, window and address. A test starts it with its own settings, waits for the address that it
 * reports, then closes the window, sends signals or breaks something, and checks what remains.
 * Each test gets a new installation, and several starts inside one test share its data folder.
 * Small scripts written there replace browsers or are loaded into the Node processes to cause
 * failures.
 */
import { execFileSync, spawnSync } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs"
import { request } from "node:http"
import { createServer } from "node:net"
import { join } from "node:path"
import Database from "better-sqlite3"
import type { Page } from "playwright"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { addressOf, Installation, READY_LINE, root, type Start, signUpByForm } from "../src/testing/app/command"

let installation: Installation
let data: string

beforeEach(() => {
  installation = new Installation()
  data = installation.data
})
afterEach(() => installation.remove())

/** Runs the command that "npm start" runs, so that signals reach it directly. */
const start = (env: Record<string, string> = {}, ...args: string[]) =>
  installation.start(process.execPath, ["scripts/start.mjs", ...args], env)

/** Into an outline without the first guide. */
async function signUp(page: Page) {
  // Set before the page loads again, so that the flag is already there when it starts.
  await page.evaluate(() => localStorage.setItem("PREVENT_ONBOARDING", "true"))
  await page.reload()
  await signUpByForm(page, "ann@example.org")
}

/**
 * Names in the order shown; the nested .project leaves out the item that is the page itself.
 */
const rowsOf = (page: Page) => page.locator(".page .project .project").allTextContents()

/**
 * A response with an error status counts as an answer too, because fetch fails only when no
 * response comes.
 */
const answers = (address: string) =>
  fetch(address).then(
    () => true,
    () => false,
  )

test("closing the window ends the service and the command", async () => {
  const started = start()
  const address = await addressOf(started)
  expect(await answers(address)).toBe(true)
  const page = await installation.window()
  await vi.waitFor(async () => expect(await page.title()).toBe("Plorin"))
  // Allows the ports 60000, 61000 and 62000.
  expect(page.url()).toMatch(/^http:\/\/localhost:6[012]000\//)
  await page.close()
  expect(await started.code).toBe(0)
  // The service is a process of its own, so the end of the command alone doesn't show that it has
  // ended.
  expect(await answers(address)).toBe(false)
  expect(started.out).toMatch(READY_LINE)
})

test("what was typed before the window closed is there at the next start", async () => {
  const first = start()
  await addressOf(first)
  const page = await installation.window()
  await signUp(page)
  await page.keyboard.type("milk")
  await page.keyboard.press("Enter")
  await page.keyboard.type("eggs")
  // Closes right after the last letter, without waiting for it to be stored, so closing has to
  // take care of that.
  await page.close()
  expect(await first.code).toBe(0)

  await addressOf(start())
  const again = await installation.window()
  await again.waitForSelector("text=eggs")
  expect(await rowsOf(again)).toEqual(["milk", "eggs"])
})

test("without its service the window says so, and keeps half a word until the service is back", async () => {
  // The service gets a data folder of its own, so that it can stop and return independently of the
  // window.
  const elsewhere = { PLORIN_SHELL: "none", PLORIN_DATA: join(data, "elsewhere") }
  const service = start(elsewhere)
  const address = await addressOf(service)
  const first = start({ PLORIN_SERVICE: address })
  await addressOf(first)
  const page = await installation.window()
  await signUp(page)
  service.child.kill("SIGINT")
  await service.code
  // Wait for the notice before typing: by then the service is gone, and "mil" can only be kept on
  // the window's side.
  await page.waitForSelector(".offlineNotice")
  await page.keyboard.type("mil")
  await page.close()
  expect(await first.code).toBe(0)

  // The service is still down, so the text that shows now was kept by the window itself.
  await addressOf(start({ PLORIN_SERVICE: address }))
  const again = await installation.window()
  await expect.poll(() => rowsOf(again)).toEqual(["mil"])
  // The port has to be the same, because the window was given that address.
  await addressOf(start({ ...elsewhere, PLORIN_PORT: new URL(address).port }))
  const database = new Database(join(elsewhere.PLORIN_DATA, "plorin.db"), { readonly: true })
  // Looks into the service's own database, as the window would show the word even if it had never
  // been sent.
  await expect.poll(() => database.prepare("select record from items").pluck().get()).toContain('"mil"')
  database.close()
})

test("a second start on the same data opens its link in the window and ends", async () => {
  const first = start()
  const address = await addressOf(first)
  const page = await installation.window()
  await signUp(page)
  await page.keyboard.type("milk")
  const id = await page.locator(".page .project .project").getAttribute("projectid")
  // The link has its own scheme in place of http and ends with the last twelve characters of the
  // item's id.
  const second = start({}, `${address.replace("http", "plorin")}/#/${id?.slice(-12)}`)
  expect(await second.code).toBe(0)
  expect(second.out).toBe("")
  // The first content of the page is its title, so "milk" here means that the item was opened.
  await expect.poll(() => page.locator(".page .content").first().textContent()).toBe("milk")
  // null means that the first command is still running.
  expect(first.child.exitCode).toBe(null)
})

test("Ctrl+C lets the page save before the window goes, and the service last", async () => {
  const started = start()
  const address = await addressOf(started)
  const page = await installation.window()
  await page.evaluate(() => {
    const scope = globalThis as any
    // Saved only when the service still answers.
    const finishAllBusiness = () => fetch("/ping").then(() => localStorage.setItem("saved", "yes"))
    // Replaces the page's hooks. The entry "saved" appears only if the page is asked to finish
    // while the service still responds.
    scope.apphooks = { finishAllBusiness, haveUnsavedChanges: () => false }
  })
  started.child.kill("SIGINT")
  expect(await started.code).toBe(0)
  expect(await answers(address)).toBe(false)

  const again = start()
  await addressOf(again)
  const next = await installation.window()
  // Stored entries belong to one address including its port, so this also needs the second start
  // to use the same one.
  await vi.waitFor(async () => expect(await next.evaluate(() => localStorage.getItem("saved"))).toBe("yes"))
})

test.each([
  { name: "command", run: start },
  {
    name: "npm",
    // The "true" at the end keeps the shell from turning into the node process itself. The kill
    // then hits the shell and leaves node without its parent.
    run: () => installation.start("sh", ["-c", "node scripts/start.mjs; true"], { npm_lifecycle_event: "start" }),
  },
])("a killed $name leaves nothing behind that stops the next one", async ({ run }) => {
  const first = run()
  const address = await addressOf(first)
  // This signal can't be caught, so the command has no chance to clean up.
  first.child.kill("SIGKILL")
  await first.code
  // Asks for the same port, which fails as long as something left over still holds it.
  const second = start({ PLORIN_PORT: new URL(address).port })
  expect(await addressOf(second)).toBe(address)
})

test("a closed terminal stops neither the start nor the end", async () => {
  const started = start()
  // From here on, what the command writes to this stream fails. The other stream is closed only
  // after the address was read from it.
  started.child.stderr?.destroy()
  await addressOf(started)
  started.child.stdout?.destroy()
  started.child.kill("SIGHUP")
  expect(await started.code).toBe(0)
  // Searches the command lines of running processes for the data folder. Status 1 means that none
  // matches, so no browser or service is left.
  await expect.poll(() => spawnSync("pgrep", ["-f", data]).status).toBe(1)
})

test("a service that is stopped by systemd, with two signals, still answers what is arriving", async () => {
  const started = start({ PLORIN_SHELL: "none" })
  // Announces 7 bytes: "email" brings 5 and "=a" the other 2. Until those arrive the service can't
  // answer.
  const arriving = request(`${await addressOf(started)}/api/auth`, { method: "POST", headers: { "content-length": 7 } })
  const answered = once(arriving, "response")
  // Resolves once the first part is handed over, so that the signals meet a request that is under
  // way.
  await new Promise(resolve => arriving.write("email", resolve))
  started.child.kill("SIGTERM")
  await new Promise(resolve => setTimeout(resolve, 100))
  started.child.kill("SIGTERM")
  await new Promise(resolve => setTimeout(resolve, 100))
  arriving.end("=a")
  const [response] = await answered
  // Reads the response to its end, so that the open connection doesn't hold up the exit.
  response.resume()
  expect(await started.code).toBe(0)
})

test("a service that fails starts again at its address", async () => {
  const started = start({ PLORIN_SHELL: "none" })
  const address = await addressOf(started)
  // Finds the child of the command. With two children the output would have two lines and Number
  // would give NaN.
  const service = Number(execFileSync("pgrep", ["-P", String(started.child.pid)], { encoding: "utf8" }))
  process.kill(service, "SIGKILL")
  // First sees the address go silent, so that the next answer comes from a new process.
  await vi.waitFor(async () => expect(await answers(address)).toBe(false))
  await vi.waitFor(async () => expect(await answers(address)).toBe(true))
})

test("one that ends right after each start ends the command, which says so", async () => {
  // NODE_OPTIONS reaches the command too, hence the check for service.js. The first output of the
  // service sets a timer that ends it with the code 3 after 100 ms. The timer object counts as
  // true, so the line itself is still written.
  const dying = `if (process.argv[1]?.endsWith("service.js")) {
    const { write } = process.stdout
    process.stdout.write = (...line) => setTimeout(() => process.exit(3), 100) && write.apply(process.stdout, line)
  }`
  writeFileSync(join(data, "dying.cjs"), dying)
  const started = start({ PLORIN_SHELL: "none", NODE_OPTIONS: `--require ${join(data, "dying.cjs")}` })
  expect(await started.code).toBe(1)
  expect(started.errors).toContain("The service ends right after each start, with the code 3.")
})

test("without a window it only serves, and tells other starts where", async () => {
  const first = start({ PLORIN_SHELL: "none" })
  const address = await addressOf(first)
  expect(await (await fetch(address)).text()).toContain("<title>Plorin</title>")
  for (const command of ["start", "dev"]) {
    const second = installation.start(process.execPath, [`scripts/${command}.mjs`])
    expect(await second.code).toBe(1)
    expect(second.errors).toBe(`Plorin already runs, without a window: open ${address}/ in a browser.\n`)
  }
})

test.each([
  { name: "a busy port", says: /Port \d+ is in use/ },
  { name: "a data folder that can't be made", says: /can't write to its data folder/ },
  { name: "a missing browser", says: /There is no Chromium or Chrome/ },
  { name: "a misspelt shell", says: /PLORIN_SHELL must be/ },
])("$name: one sentence and an exit code", async ({ name, says }) => {
  const other = createServer()
  // Port 0 lets the system choose a free port, which this server then keeps busy.
  await new Promise<void>(resolve => other.listen(0, "localhost", resolve))
  const { port } = other.address() as { port: number }
  // A plain file, so a folder below it can't be made.
  writeFileSync(join(data, "file"), "")
  // The keys have to match the names in the table above, or the start would get no settings and
  // run normally.
  const env: Record<string, Record<string, string>> = {
    "a busy port": { PLORIN_PORT: String(port) },
    "a data folder that can't be made": { PLORIN_DATA: join(data, "file", "folder") },
    "a missing browser": { CHROMIUM_PATH: join(data, "none") },
    "a misspelt shell": { PLORIN_SHELL: "chrome" },
  }
  const started = start(env[name])
  expect(await started.code).toBe(1)
  expect(started.out).toBe("")
  expect(started.errors).toMatch(says)
  // One line only, so no stack trace either.
  expect(started.errors.trim().split("\n")).toHaveLength(1)
  other.close()
})

/** Settings under which a shell script stands in for Electron. It leaves the file "tried" behind. */
function standInElectron(script: string): Record<string, string> {
  // The electron package notes here where its program lies within its folder. Without that file
  // the plain name is used.
  const pathFile = join(root, "node_modules", "electron", "path.txt")
  const program = join(data, "electron", existsSync(pathFile) ? readFileSync(pathFile, "utf8") : "electron")
  mkdirSync(join(program, ".."), { recursive: true })
  // Writes down the number of the channel to the parent process before the script runs, so the
  // file also proves that a start was tried.
  writeFileSync(program, `#!/bin/sh\necho "$NODE_CHANNEL_FD" > "${data}/tried"\n${script}\n`, { mode: 0o755 })
  return { PLORIN_SHELL: "", ELECTRON_OVERRIDE_DIST_PATH: join(data, "electron") }
}

/** A browser that finds no screen. It leaves a line for each start behind. */
function screenlessBrowser() {
  const program = join(data, "browser")
  const log = join(data, "starts")
  // Each start adds one line break, so the length of the file is the number of starts.
  writeFileSync(program, `#!/bin/sh\necho >> "${log}"\nsleep 0.5\nexit 1\n`, { mode: 0o755 })
  return { program, starts: () => (existsSync(log) ? readFileSync(log, "utf8").length : 0) }
}

async function stop({ child, code }: Start) {
  child.kill("SIGINT")
  expect(await code).toBe(0)
}

test("an Electron that can't start gives way to Chromium, and the data folder stays with the window that works", async () => {
  // The shell ends itself by a signal, as a crashing program would.
  const broken = standInElectron("kill -TRAP $$")
  const first = start(broken)
  await addressOf(first)
  await installation.window()
  expect(first.errors).toContain("Electron can't open its window here, so Plorin uses Chromium.")
  // Without a channel the file holds a blank line, which Number turns into 0.
  expect(Number(readFileSync(join(data, "tried"), "utf8")), "the descriptor of the channel").toBeGreaterThan(4)
  await stop(first)

  // Removed so that the file can only come back if the next start tries Electron again.
  rmSync(join(data, "tried"))
  // This one works: it reports "ready" over the channel and ends on the first message. exec keeps
  // the process, and with it the channel.
  const working = standInElectron(
    `exec "${process.execPath}" -e 'process.send("ready"); process.on("message", () => process.exit())'`,
  )
  const second = start(working)
  await addressOf(second)
  // Electron would work by now, but this data folder stays with Chromium, whose window opened
  // before.
  expect(existsSync(join(data, "tried"))).toBe(false)
  await stop(second)

  const { program, starts } = screenlessBrowser()
  const third = start({ ...working, CHROMIUM_PATH: program })
  await addressOf(third)
  // A try takes at least half a second, so 11 tries one after the other are 5.5 seconds or a
  // little more.
  expect(starts(), "a few seconds of trying").toBeLessThan(12)
  expect(third.errors).toContain("Chromium can't open its window here, so Plorin uses Electron.")
  await stop(third)
})

test("Ctrl+C also ends a window that doesn't open", async () => {
  const { program, starts } = screenlessBrowser()
  const started = start({ CHROMIUM_PATH: program })
  // The count is 0 until the first start and then true enough to go on.
  await vi.waitUntil(starts, { timeout: 180_000 })
  await stop(started)
  const before = starts()
  // Three times as long as one try takes, so another one would show in the count.
  await new Promise(resolve => setTimeout(resolve, 1_500))
  expect(starts()).toBe(before)
})

test("Ctrl+C also ends a service that hears nothing while it starts", async () => {
  const beats = join(data, "beats")
  const busy = join(data, "busy.cjs")
  // Blocks the service before its own code runs: up to 300 waits of 100 ms, about 30 seconds, in
  // which it can handle neither messages nor signals. Each round adds a dot to the file.
  writeFileSync(
    busy,
    `for (let beat = 0; process.argv[1]?.endsWith("service.js") && beat < 300; beat++) {
      require("node:fs").appendFileSync(${JSON.stringify(beats)}, ".")
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
    }`,
  )
  const started = start({ PLORIN_SHELL: "none", NODE_OPTIONS: `--require ${busy}` })
  await vi.waitUntil(() => existsSync(beats), { timeout: 180_000 })
  await stop(started)
  const before = readFileSync(beats).length
  // A service that was still alive would add about ten dots in this time.
  await new Promise(resolve => setTimeout(resolve, 1_000))
  expect(readFileSync(beats)).toHaveLength(before)
})

test("when no window works the address still does, unless a window was asked for by name", async () => {
  // Neither window can open: Electron ends at once, and the browser's path leads nowhere.
  const broken = { ...standInElectron("exit 1"), CHROMIUM_PATH: join(data, "none") }
  // Asked for by name, Electron is required, so its failure ends the command. Without the name the
  // same failure only leads to a message.
  const asked = start({ ...broken, PLORIN_SHELL: "electron" })
  expect(await asked.code).toBe(1)
  const started = start(broken)
  expect(await answers(await addressOf(started))).toBe(true)
  expect(started.errors).toContain("Electron can't open its window here: open the address below in a browser.")
})

test("a download of Electron that failed says so at each start, and is tried again later", async () => {
  const env = {
    PLORIN_SHELL: "",
    HOME: data,
    CHROMIUM_PATH: join(data, "none"),
    ELECTRON_OVERRIDE_DIST_PATH: join(data, "none"),
    // Its installer fails before it does anything.
    NODE_OPTIONS: `--require ${join(data, "offline.cjs")}`,
  }
  writeFileSync(join(data, "offline.cjs"), 'if (process.argv[1]?.endsWith("install.js")) throw new Error("offline")')
  // Returns the messages after the command has ended, so that nothing written late is missed.
  const errorsOfStart = async () => {
    const started = start(env)
    await addressOf(started)
    await stop(started)
    return started.errors
  }
  expect(await errorsOfStart()).toContain("can't be downloaded (Error: offline)")
  expect(await errorsOfStart()).toContain("a short while ago")
  const cache = join(data, ".cache", "plorin")
  // Dates the files to one second after the start of 1970, so that the failure noted there no
  // longer counts as recent.
  for (const name of readdirSync(cache)) utimesSync(join(cache, name), 1, 1)
  expect(await errorsOfStart()).toContain("Downloading Electron")
})
