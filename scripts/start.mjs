// Installs, builds and opens Plorin. Standard output gets one line: where it runs.
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { findChromium } from "./find-chromium.mjs"
import { RELAUNCH } from "./instance.mjs"
import { checkPort, exitOf, kill, startService, startWindow } from "./programs.mjs"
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

const titles = { electron: "Electron", chromium: "Chromium" }

/** @type {ChildProcess | undefined} */
let window
/** @type {ChildProcess | undefined} */
let service
/** @type {"starting" | "open" | "serving" | "ending"} */
let stage = "starting"
/** Where people reach the page. */
let pageAddress = ""
/** Arguments of launches that came before the window. @type {string[][]} */
const waiting = []
const parent = process.ppid

exitOnFailure(async () => {
  const settings = readSettings()
  // Not refused: in a container, root often runs what belongs to a user of the machine around it.
  if (!process.env.PLORIN_DATA && process.getuid?.() === 0 && statSync(root).uid !== 0) {
    console.error("This folder is another user's. If he uses Plorin, start it as him, or his outlines don't show.")
  }
  const data = openDataFolder(settings.data)
  const args = process.argv.slice(2)

  // Asked first: installing and building would disturb the one that runs.
  const { answer } = await claimDataFolder(data, args, takeLaunch)
  if (answer === "starting") return console.error("Plorin is already starting on this data folder.")
  if (answer) return console.error("Plorin already runs on this data folder. Its window is in front now.")

  if (settings.shell === "chromium") requireChromium()
  if (!settings.service && settings.port) await checkPort(settings.port)
  await prepare()
  const windows = windowsToTry(settings.shell, data)
  // Found before the signals are taken over: Ctrl+C must be able to end a download.
  const first = windows.next().value
  setInterval(endWithNpm, 1_000).unref()
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, interrupt)
  // A closed terminal takes no more lines. That must not end this command before the page has saved.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {})

  const address = settings.service ?? (await keepService({ ...settings, data }))
  const env = windowEnvironment({ ...settings, data }, address)
  pageAddress = `${env.PLORIN_ADDRESS}/`
  let choice = first
  while (choice && !(await openWindow(choice.program, args, env))) {
    if (settings.shell) {
      console.error(`${titles[choice.shell]} can't open its window here.`)
      return end(1)
    }
    const failed = titles[choice.shell]
    choice = windows.next().value
    const instead = choice ? `, so Plorin uses ${titles[choice.shell]}` : ": open the address below in a browser"
    console.error(`${failed} can't open its window here${instead}.`)
  }
  if (choice) noteShell(data, choice.shell)
  else if (settings.service && !(await openWindow(nodeProgram("serve.js"), args, env))) return end(1)
  stage = choice ? "open" : "serving"
  // Others than this one are refused.
  console.log(`Plorin is running at ${pageAddress}`)
})

/**
 * Opens the window, and tells whether it shows. This command ends with it, unless it asks to be opened again.
 * @param {string[]} program @param {string[]} args @param {Record<string, string>} env
 */
async function openWindow(program, args, env) {
  const { child, shown } = await startWindow([...program, ...args], env)
  // It was interrupted, or has handed its launch to a window that is open already.
  if (!shown && (stage === "ending" || child.exitCode === 0)) return end(0)
  if (!shown) return false
  window = child
  exitOf(child).then(async code => {
    if (code !== RELAUNCH || stage === "ending") end(code)
    else if (!(await openWindow(program, [], env))) end(1)
  })
  for (const args of waiting.splice(0)) child.send({ type: "launch", args })
  return true
}

/** Another start on the same data folder. While this one ends it gets no answer, waits and takes over. @param {string[]} args */
function takeLaunch(args) {
  endWithNpm()
  if (stage === "ending") return undefined
  if (stage === "serving") return { address: pageAddress }
  if (stage === "open" && window?.connected) window.send({ type: "launch", args })
  else waiting.push(args)
  return stage
}

/**
 * The programs that may show the window, the best first. Electron is downloaded only when its turn comes.
 * @param {import("./settings.mjs").ShellName | undefined} wanted @param {string} data
 * @returns {Generator<{ shell: keyof typeof titles, program: string[] }, undefined>}
 */
function* windowsToTry(wanted, data) {
  if (wanted === "none") return
  if (!wanted && !hasScreen()) {
    console.error("There is no screen for a window: open the address below in a browser.")
    return
  }
  /** @type {(keyof typeof titles)[]} */
  const order = lastShell(data) === "chromium" ? ["chromium", "electron"] : ["electron", "chromium"]
  let hasAny = false
  for (const shell of wanted ? [wanted] : order) {
    const program = shell === "electron" ? electronWithApp(Boolean(wanted)) : findChromium() && nodeProgram("host.js")
    if (!program) continue
    hasAny = true
    yield { shell, program }
  }
  if (hasAny) return
  if (wanted) {
    throw new Refusal("Electron can't be had here. Try PLORIN_SHELL=chromium, with Chromium or Chrome installed.")
  }
  console.error("There is no Electron, Chromium or Chrome: open the address below in a browser.")
}

/** @param {boolean} wanted */
function electronWithApp(wanted) {
  const electron = electronProgram(wanted)
  // Root can't have the sandbox. Everybody else keeps it, and gets another window where it doesn't work.
  return electron && [electron, ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []), root]
}

/** @param {string} name */
const nodeProgram = name => [process.execPath, join(root, "dist", "node", name)]

/** Each kind of window keeps its own log-in and unsent edits, so a data folder stays with its last one. @param {string} data */
function lastShell(data) {
  const note = join(data, "window", "shell")
  return existsSync(note) ? readFileSync(note, "utf8") : undefined
}

/** @param {string} data @param {string} shell */
function noteShell(data, shell) {
  if (lastShell(data) === shell) return
  mkdirSync(join(data, "window"), { recursive: true, mode: 0o700 })
  writeFileSync(join(data, "window", "shell"), shell)
}

function requireChromium() {
  if (!findChromium()) throw new Refusal("There is no Chromium or Chrome: install one, or name it in CHROMIUM_PATH.")
  if (!hasScreen()) {
    throw new Refusal("There is no screen for the window. Set PLORIN_SHELL=none to serve the page to a browser.")
  }
}

const hasScreen = () =>
  process.platform !== "linux" ||
  Boolean(
    process.env.DISPLAY || process.env.WAYLAND_DISPLAY || process.env.PLORIN_CHROMIUM_FLAGS?.includes("--headless"),
  )

/** How often in a row the service has ended right after its start. */
let shortLives = 0

/**
 * Starts the service, and again should it fail later: the page goes on meanwhile and sends what it kept.
 * @param {Parameters<typeof startService>[0]} settings
 */
async function keepService(settings) {
  const { child, address } = await startService(settings)
  const since = Date.now()
  service = child
  child.once("exit", (code, signal) => {
    if (stage === "ending") return
    shortLives = Date.now() - since < 1_000 ? shortLives + 1 : 0
    if (shortLives === 3) {
      const how = signal ? `by ${signal}` : `with the code ${code}`
      console.error(`The service ends right after each start, ${how}. So Plorin ends, too.`)
      return end(1)
    }
    console.error("The service ended unexpectedly and starts again.")
    keepService({ ...settings, port: Number(new URL(address).port) })
  })
  return address
}

/** A signal to npm ends it and the shell between them, but doesn't reach this command. */
function endWithNpm() {
  if (process.env.npm_lifecycle_event && process.ppid !== parent) end(0)
}

let interrupted = false
/**
 * Ctrl+C: the window closes by itself once its page has saved. A second one doesn't wait. systemd sends SIGTERM twice.
 * @param {NodeJS.Signals} signal
 */
function interrupt(signal) {
  if (interrupted && signal === "SIGINT") {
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
