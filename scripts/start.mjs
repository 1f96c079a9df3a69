// Installs, builds and opens Plorin. Standard output gets one line: where it runs.
import { join } from "node:path"
import { findChromium } from "./find-chromium.mjs"
import { RELAUNCH } from "./instance.mjs"
import { checkPort, exitOf, startService, startWindow } from "./programs.mjs"
import {
  claimDataFolder,
  exitOnFailure,
  openDataFolder,
  Refusal,
  readSettings,
  windowEnvironment,
} from "./settings.mjs"
import { electronProgram, prepare, root } from "./setup.mjs"

/** @typedef {import("./programs.mjs").ChildProcess} ChildProcess */

/** @type {ChildProcess | undefined} */
let window
/** @type {ChildProcess | undefined} */
let service
/** @type {"starting" | "open" | "serving" | "ending"} */
let stage = "starting"
/** Arguments of launches that came before the window. @type {string[][]} */
const waiting = []

exitOnFailure(async () => {
  const settings = readSettings()
  const data = openDataFolder(settings.data)
  const args = process.argv.slice(2)

  // Asked first: installing and building would disturb the one that runs.
  const { answer } = await claimDataFolder(data, args, takeLaunch)
  if (answer === "starting") return console.error("Plorin is already starting on this data folder.")
  if (answer) return console.error("Plorin already runs on this data folder. Its window is in front now.")

  if (settings.shell === "chromium") chromiumProgram(true)
  if (!settings.service && settings.port) await checkPort(settings.port)
  await prepare()
  const program = windowProgram(settings.shell)
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, interrupt)
  // A closed terminal takes no more lines. That must not end this command before the page has saved.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {})

  const address = settings.service ?? (await keepService({ ...settings, data }))
  const frontend =
    program ?? (settings.service ? [process.execPath, join(root, "dist", "node", "serve.js")] : undefined)
  if (frontend) await openWindow(frontend, args, windowEnvironment({ ...settings, data }, address))
  stage = program ? "open" : "serving"
  console.log(`Plorin is running at ${address}/`)
})

/**
 * Opens the window. This command ends with it, unless it asks to be opened again.
 * @param {string[]} program @param {string[]} args @param {Record<string, string>} env
 */
async function openWindow(program, args, env) {
  const { child, shown } = await startWindow([...program, ...args], env)
  // It has said why.
  if (!shown) return end(child.exitCode || 1)
  window = child
  exitOf(child).then(code => (code === RELAUNCH && stage !== "ending" ? openWindow(program, [], env) : end(code)))
  for (const args of waiting.splice(0)) child.send({ type: "launch", args })
}

/** Another start on the same data folder. While this one ends it gets no answer, waits and takes over. @param {string[]} args */
function takeLaunch(args) {
  if (stage === "ending") return undefined
  if (stage === "open" && window?.connected) window.send({ type: "launch", args })
  else if (stage !== "serving") waiting.push(args)
  return stage
}

/**
 * The program that shows the window, with its arguments; undefined when there is none to show.
 * @param {import("./settings.mjs").ShellName | undefined} shell
 */
function windowProgram(shell) {
  if (shell === "none") return undefined
  if (shell === "chromium") return chromiumProgram(true)
  if (!shell && !hasScreen()) {
    console.error("There is no screen for a window: open the address below in a browser.")
    return undefined
  }
  const electron = electronProgram(shell === "electron")
  if (electron) return [electron, ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []), root]
  if (shell)
    throw new Refusal("Electron can't be had here. Try PLORIN_SHELL=chromium, with Chromium or Chrome installed.")
  const chromium = chromiumProgram(false)
  if (!chromium) console.error("There is no Electron, Chromium or Chrome: open the address below in a browser.")
  return chromium
}

/** @param {boolean} wanted */
function chromiumProgram(wanted) {
  if (findChromium()) {
    if (!wanted || hasScreen()) return [process.execPath, join(root, "dist", "node", "host.js")]
    throw new Refusal("There is no screen for the window. Set PLORIN_SHELL=none to serve the page to a browser.")
  }
  if (wanted) throw new Refusal("There is no Chromium or Chrome: install one, or name it in CHROMIUM_PATH.")
}

const hasScreen = () =>
  process.platform !== "linux" ||
  Boolean(
    process.env.DISPLAY || process.env.WAYLAND_DISPLAY || process.env.PLORIN_CHROMIUM_FLAGS?.includes("--headless"),
  )

/**
 * Starts the service, and again should it fail later: the page goes on meanwhile and sends what it kept.
 * @param {Parameters<typeof startService>[0]} settings
 */
async function keepService(settings) {
  const { child, address } = await startService(settings)
  const since = Date.now()
  service = child
  child.once("exit", () => {
    if (stage === "ending") return
    if (Date.now() - since < 1_000) return end(1)
    console.error("The service ended unexpectedly and starts again.")
    keepService({ ...settings, port: Number(new URL(address).port) })
  })
  return address
}

let interrupted = false
/** Ctrl+C: the window closes by itself once its page has saved. A second one doesn't wait. */
function interrupt() {
  if (interrupted) {
    for (const child of [window, service]) kill(child)
    process.exit(130)
  }
  interrupted = true
  end(0)
}

/** Ends the window, then the service, then this command. Never returns. @param {number} code @returns {Promise<never>} */
async function end(code) {
  if (stage === "ending") return new Promise(() => {})
  stage = "ending"
  if (window) {
    if (window.connected) window.send({ type: "stop" })
    await ended(window)
  }
  if (service) {
    service.kill("SIGTERM")
    await ended(service)
  }
  process.exit(code)
}

/** Waits for a program to end, but not for ever. @param {ChildProcess} child */
async function ended(child) {
  const late = setTimeout(() => kill(child), 10_000)
  await exitOf(child)
  clearTimeout(late)
}

/** Kills a program with all that it started. @param {ChildProcess | undefined} child */
function kill(child) {
  if (!child?.pid || child.exitCode !== null || child.signalCode !== null) return
  if (process.platform === "win32") child.kill()
  else process.kill(-child.pid, "SIGKILL")
}
