import { spawn } from "node:child_process"
import { createServer } from "node:net"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { Refusal } from "./settings.mjs"
import { root } from "./setup.mjs"

/** @typedef {import("node:child_process").ChildProcess} ChildProcess */

/**
 * Starts a program in a process group of its own, so that Ctrl+C reaches only the command. It ends with the command.
 * @param {string} program @param {string[]} args @param {Record<string, string>} env
 */
function start(program, args, env) {
  // On Windows a detached program can't write to the console that it inherits.
  const errors = process.platform === "win32" ? "pipe" : "inherit"
  const child = spawn(program, args, {
    cwd: root,
    env: { ...process.env, ...env },
    // Electron is a Chromium, which takes the descriptors 3 and 4 for itself.
    stdio: ["ignore", "pipe", errors, "ignore", "ignore", "ipc"],
    detached: true,
    // It hides Node's console, but of Electron it would hide the window.
    windowsHide: program === process.execPath,
  })
  child.stderr?.pipe(process.stderr)
  return child
}

/** @param {ChildProcess} child @returns {Promise<number>} */
export const exitOf = child =>
  new Promise(resolve => {
    if (child.exitCode !== null || child.signalCode !== null) resolve(child.exitCode ?? 1)
    else child.once("exit", code => resolve(code ?? 1))
  })

/** Starts the service and waits until it answers. @param {{ port: number, data: string, publicAddress?: string }} settings */
export async function startService({ port, data, publicAddress }) {
  const child = start(
    process.execPath,
    ["--import", new URL("end-with-parent.mjs", import.meta.url).href, join(root, "dist", "node", "service.js")],
    { PLORIN_PORT: String(port), PLORIN_DATA: data, ...(publicAddress && { PLORIN_ADDRESS: publicAddress }) },
  )
  // While it brings a large database up to date, it doesn't hear of this command's end.
  const giveUp = () => kill(child)
  process.once("exit", giveUp)
  /** @type {string | undefined} */
  const address = await new Promise(resolve => {
    const lines = createInterface({ input: /** @type {import("node:stream").Readable} */ (child.stdout) })
    lines.on("line", line => {
      const [, found] = /^service ready (\S+)$/.exec(line) ?? []
      if (found) resolve(found.replace(/\/$/, ""))
      else console.error(line)
    })
    // Not at its exit, when its last words may still be on their way.
    child.once("close", () => resolve(undefined))
    child.once("error", () => resolve(undefined))
  })
  process.off("exit", giveUp)
  if (!address) {
    // Else it has said why.
    if (child.signalCode) console.error(`The service was ended by ${child.signalCode} while it started.`)
    process.exit(child.exitCode || 1)
  }
  return { child, address }
}

/**
 * Starts the program that shows the window and waits until it does, or has ended. One that hangs is ended.
 * @param {string[]} program with its arguments
 * @param {Record<string, string>} env
 */
export async function startWindow([program = "", ...args], env) {
  const child = start(program, args, env)
  child.stdout?.pipe(process.stderr)
  // A message to a window that is just ending fails. Its exit says all there is to say.
  child.on("error", () => {})
  const giveUp = () => kill(child)
  const late = setTimeout(giveUp, 120_000)
  // It hears of this command's end only once it has opened its window.
  process.once("exit", giveUp)
  const shown = await new Promise(resolve => {
    child.once("message", () => resolve(true))
    child.once("exit", () => resolve(false))
    child.once("error", () => resolve(false))
  })
  clearTimeout(late)
  process.off("exit", giveUp)
  return { child, shown }
}

/** Kills a program with all that it started. @param {ChildProcess | undefined} child */
export function kill(child) {
  if (!child?.pid || child.exitCode !== null || child.signalCode !== null) return
  if (process.platform === "win32") child.kill()
  else process.kill(-child.pid, "SIGKILL")
}

/** Fails when another program answers on the port. @param {number} port */
export async function checkPort(port) {
  // A service whose command was just killed needs a moment to end.
  for (let tries = 20; ; tries--) {
    if (await isFree(port)) return
    if (!tries) throw new Refusal(`Port ${port} is in use by another program. Name a free one in PLORIN_PORT.`)
    await new Promise(resolve => setTimeout(resolve, 100))
  }
}

/** @param {number} port */
function isFree(port) {
  const probe = createServer()
  return new Promise((resolve, reject) => {
    probe.once("error", error => {
      const { code } = /** @type {NodeJS.ErrnoException} */ (error)
      if (code === "EADDRINUSE") resolve(false)
      else reject(new Refusal(`Plorin can't listen on port ${port} (${code}). Name another one in PLORIN_PORT.`))
    })
    probe.listen(port, "localhost", () => probe.close(() => resolve(true)))
  })
}
