// Plain Node: nothing is installed yet when this runs.
import { spawn, spawnSync } from "node:child_process"
import { createHash } from "node:crypto"
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { findChromium } from "./find-chromium.mjs"
import { claim } from "./instance.mjs"
import { Refusal } from "./settings.mjs"

export const root = resolve(import.meta.dirname, "..")
export const cache = join(homedir(), ".cache", "plorin")

/** Runs a program with its output on standard error. @param {string} program @param {string[]} args */
export function run(program, ...args) {
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    stdio: ["ignore", 2, 2],
    // On Windows npm is a script of the shell, which would take the blank in "Program Files" for the end of Node's name.
    shell: process.platform === "win32" && program !== process.execPath,
  })
  if (error || status !== 0) {
    throw new Refusal(`"${[program, ...args].join(" ")}" failed${error ? `: ${error.message}` : ""}.`)
  }
}

/** Runs a tool that is installed here. @param {string} name @param {string[]} args */
export const tool = (name, ...args) => run("npx", "--no-install", name, ...args)

/** Two commands that install or build at once would do it over each other: the second waits here. @param {() => Promise<void>} action */
async function inTurn(action) {
  const { release } = await claim(`setup of ${root}`, "wait", () => undefined)
  try {
    await action()
  } finally {
    release?.()
  }
}

/**
 * Installs and builds what changed.
 * @param {() => void} [meanwhile] Further work with the packages, done while SQLite compiles.
 */
export const prepare = meanwhile =>
  inTurn(async () => {
    await packages()
    const sqliteReady = sqlite()
    // Together, compiling and building take more than a gigabyte, which small servers lack.
    if (process.availableMemory() < 1.5e9) await sqliteReady
    try {
      meanwhile?.()
      build()
    } finally {
      await sqliteReady
    }
  })

/** Installs the packages alone, for the commands that only read the sources. */
export const install = () => inTurn(packages)

/** Types, style and imports. */
export function check() {
  tool("biome", "check")
  tool("tsc")
  for (const name of ["check-layers", "check-waits"]) run(process.execPath, join("scripts", `${name}.mjs`))
}

/** Installs the packages, when the list of them, Node or the kind of machine changed. */
async function packages() {
  const stamp = join(root, "node_modules", ".installed")
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .update(process.version + process.platform + process.arch)
    // Alpine has another C library than most Linux systems, so it needs other packages.
    .update(existsSync("/etc/alpine-release") ? "alpine" : "")
    .digest("hex")
  if (readStamp(stamp) === wanted) return
  if (!areInstalled()) {
    console.error("Installing packages…")
    rmSync(stamp, { force: true })
    // Where NODE_ENV is "production", as in many containers, npm would leave out what builds Plorin.
    await npm("ci", "--include=dev", "--ignore-scripts", "--no-audit", "--no-fund", "--loglevel=error")
  }
  writeFileSync(stamp, wanted)
}

/** Whether the packages are those of the list, as after "npm ci" in an image, and were made for this kind of machine. */
function areInstalled() {
  const [wanted, found] = ["package-lock.json", join("node_modules", ".package-lock.json")].map(
    file => JSON.parse(readStamp(join(root, file)) ?? "{}").packages ?? {},
  )
  for (const [place, { version, optional }] of Object.entries(wanted)) {
    if (place && !optional && found[place]?.version !== version) return false
  }
  const load = 'new (require("better-sqlite3"))(":memory:"); import("vite")'
  return spawnSync(process.execPath, ["--eval", load], { cwd: root }).status === 0
}

/** Runs npm, which ends with this command: left running after Ctrl+C, it would disturb the next start. @param {string[]} args */
async function npm(...args) {
  // Named by npm itself, which has started this command. Its own program on the PATH may be a script of the shell.
  const program = process.env.npm_execpath
  if (!program?.endsWith("npm-cli.js")) return run("npm", ...args)
  // At other signals it would first undo what it has installed, for ten seconds and more.
  const endWithParent = new URL("end-with-parent.mjs?SIGKILL", import.meta.url).href
  const child = spawn(process.execPath, ["--import", endWithParent, program, ...args], {
    cwd: root,
    stdio: ["ignore", 2, 2, "ipc"],
  })
  const code = await new Promise(resolve => child.once("exit", resolve))
  if (code !== 0) throw new Refusal(`"npm ${args.join(" ")}" failed.`)
}

/** Compiles SQLite in a process of its own, unless it is there. @returns {Promise<void>} */
async function sqlite() {
  if (existsSync(join(root, "node_modules", "better-sqlite3", "build", "Release", "better_sqlite3.node"))) return
  const child = spawn(process.execPath, [join(root, "scripts", "sqlite.mjs")], { stdio: ["ignore", 2, 2] })
  const code = await new Promise(resolve => child.once("exit", resolve))
  // It has said why.
  if (code !== 0) process.exit(1)
}

/** Builds the page and the programs, when a source changed. */
function build() {
  const stamp = join(root, "dist", ".built")
  const wanted = sourceHash()
  if (readStamp(stamp) === wanted) return
  console.error("Building…")
  rmSync(stamp, { force: true })
  // Tests start Plorin too, and theirs would leave a page with the slow libraries that are meant for development.
  delete process.env.NODE_ENV
  tool("vite", "build", "--app", "--logLevel", "warn")
  writeFileSync(stamp, wanted)
}

/** A digest of all that goes into the build. */
function sourceHash() {
  const hash = createHash("sha256")
  const files = ["src", "public", "scripts"].flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map(entry => join(entry.parentPath ?? entry.path, entry.name)),
  )
  for (const name of ["index.html", "vite.config.ts", "package-lock.json"]) files.push(join(root, name))
  for (const file of files.sort()) hash.update(file.slice(root.length)).update("\0").update(readFileSync(file))
  return hash.digest("hex")
}

/** @param {string} file */
const readStamp = file => (existsSync(file) ? readFileSync(file, "utf8") : undefined)

/** The tests need a Chromium. On Debian root can install it. */
export function chromium() {
  if (findChromium()) return
  if (process.getuid?.() !== 0 || !existsSync("/etc/debian_version")) {
    throw new Refusal("The tests need Chromium or Chrome: install it, or name it in CHROMIUM_PATH.")
  }
  run("apt-get", "update", "-qq")
  // The last two are Safari's engine and a display for it: one test opens the page there, too, where they are installed.
  const packages = ["chromium", "chromium-headless-shell", "webkit2gtk-driver", "xvfb"]
  run("apt-get", "install", "-y", "-qq", "--no-install-recommends", ...packages)
}

/**
 * The installed Electron program, downloaded when it isn't there yet. A download may hang for minutes, so one that
 * failed is tried again after an hour, or when Electron is asked for by name.
 * @param {boolean} wanted
 */
export function electronProgram(wanted) {
  const folder = join(root, "node_modules", "electron")
  const { version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
  const failed = join(cache, `electron-${version}-failed`)
  const program = () => {
    const name = readStamp(join(folder, "path.txt")) ?? "electron"
    const file = join(process.env.ELECTRON_OVERRIDE_DIST_PATH ?? join(folder, "dist"), name)
    return existsSync(file) ? file : undefined
  }
  if (program()) return program()
  if (!wanted && Date.now() - (statSync(failed, { throwIfNoEntry: false })?.mtimeMs ?? 0) < 3_600_000) {
    console.error("Electron couldn't be downloaded a short while ago. PLORIN_SHELL=electron tries again at once.")
    return undefined
  }
  console.error("Downloading Electron, once for this machine…")
  const { status, stderr, error } = spawnSync(process.execPath, [join(folder, "install.js")], {
    stdio: ["ignore", "ignore", "pipe"],
    encoding: "utf8",
    timeout: 300_000,
  })
  if (status !== 0) {
    const reason = error?.message ?? /^\w*Error\b.*/m.exec(stderr)?.[0].slice(0, 200) ?? `exit code ${status}`
    console.error(`Electron can't be downloaded (${reason}). PLORIN_SHELL=electron tries again.`)
    try {
      mkdirSync(cache, { recursive: true })
      writeFileSync(failed, "")
    } catch {}
  }
  return program()
}
