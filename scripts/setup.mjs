// Plain Node: nothing is installed yet when this runs.
import { spawnSync } from "node:child_process"
import { createHash } from "node:crypto"
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { homedir } from "node:os"
import { dirname, join, resolve } from "node:path"
import { findChromium } from "./find-chromium.mjs"
import { claim } from "./instance.mjs"
import { Refusal } from "./settings.mjs"

export const root = resolve(import.meta.dirname, "..")
const cache = join(homedir(), ".cache", "plorin")

/** Runs a program with its output on standard error. @param {string} program @param {string[]} args */
export function run(program, ...args) {
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    stdio: ["ignore", 2, 2],
    shell: process.platform === "win32",
  })
  if (error || status !== 0) {
    throw new Refusal(`"${[program, ...args].join(" ")}" failed${error ? `: ${error.message}` : ""}.`)
  }
}

/** Runs a tool that is installed here. @param {string} name @param {string[]} args */
export const tool = (name, ...args) => run("npx", "--no-install", name, ...args)

/** Two commands at once would install and build over each other: the second waits here. @param {() => void} work */
export async function alone(work) {
  const { release } = await claim(`setup of ${root}`, "wait", () => undefined)
  try {
    work()
  } finally {
    release?.()
  }
}

/** Installs the packages, when the list of them or Node changed. */
export function packages() {
  const stamp = join(root, "node_modules", ".installed")
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .update(process.version)
    .digest("hex")
  if (readStamp(stamp) === wanted) return
  console.error("Installing packages…")
  run("npm", "ci", "--ignore-scripts", "--no-audit", "--no-fund", "--loglevel=error")
  sqlite()
  writeFileSync(stamp, wanted)
}

/** Compiles SQLite, the only package with a part for this machine, or takes the copy kept from before. */
function sqlite() {
  const folder = join(root, "node_modules", "better-sqlite3")
  const built = join(folder, "build", "Release", "better_sqlite3.node")
  const { version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
  const { platform, arch, versions } = process
  const kept = join(cache, `sqlite-${version}-${versions.modules}-${platform}-${arch}.node`)
  if (!existsSync(kept)) {
    console.error("Compiling SQLite, once for this machine (about a minute)…")
    // Node's own headers, where it brings them: else they are downloaded.
    const prefix = dirname(dirname(process.execPath))
    if (existsSync(join(prefix, "include", "node", "node.h"))) process.env.npm_config_nodedir ??= prefix
    run("npm", "rebuild", "better-sqlite3", "--loglevel=error")
    keep(built, kept)
    return
  }
  mkdirSync(dirname(built), { recursive: true })
  copyFileSync(kept, built)
}

/** Without a home folder to write to the next clone compiles again. @param {string} file @param {string} kept */
function keep(file, kept) {
  try {
    mkdirSync(cache, { recursive: true })
    // Renamed when whole: another clone may look for it meanwhile.
    copyFileSync(file, `${kept}.${process.pid}`)
    renameSync(`${kept}.${process.pid}`, kept)
  } catch {}
}

/** Builds the page and the programs, when a source changed. */
export function build() {
  const stamp = join(root, "dist", ".built")
  const wanted = sourceHash()
  if (readStamp(stamp) === wanted) return
  console.error("Building…")
  rmSync(stamp, { force: true })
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
  run("apt-get", "install", "-y", "-qq", "--no-install-recommends", "chromium")
}

/**
 * The installed Electron program, downloaded when it isn't there yet. A download that failed is tried again only for
 * another version or when asked for by name.
 * @param {boolean} wanted
 */
export function electronProgram(wanted) {
  const folder = join(root, "node_modules", "electron")
  const { version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
  const failed = join(cache, `electron-${version}-failed`)
  const program = () => {
    const name = readStamp(join(folder, "path.txt"))
    const file = name && join(process.env.ELECTRON_OVERRIDE_DIST_PATH ?? join(folder, "dist"), name)
    return file && existsSync(file) ? file : undefined
  }
  if (program() || (existsSync(failed) && !wanted)) return program()
  console.error("Downloading Electron, once for this machine…")
  const { status } = spawnSync(process.execPath, [join(folder, "install.js")], { stdio: "ignore", timeout: 300_000 })
  if (status !== 0) {
    console.error("Electron can't be downloaded.")
    try {
      mkdirSync(cache, { recursive: true })
      writeFileSync(failed, "")
    } catch {}
  }
  return program()
}
