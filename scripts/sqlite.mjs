// Makes SQLite ready for this machine: the only package with a part that isn't JavaScript.
import { spawn, spawnSync } from "node:child_process"
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync } from "node:fs"
import { dirname, join } from "node:path"
import { claim } from "./instance.mjs"
import { exitOnFailure, Refusal } from "./settings.mjs"
import { cache, root, run } from "./setup.mjs"

const folder = join(root, "node_modules", "better-sqlite3")
const built = join(folder, "build", "Release", "better_sqlite3.node")

exitOnFailure(async () => {
  // One that outlives its command still writes to the same files.
  await claim(`SQLite of ${root}`, "wait", () => undefined)
  const { version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
  const { platform, arch, versions } = process
  const kept = join(cache, `sqlite-${version}-${versions.modules}-${platform}-${arch}.node`)
  if (existsSync(kept)) return copy(kept, built)

  const download = join(root, "node_modules", "prebuild-install", "bin.js")
  if (spawnSync(process.execPath, [download], { cwd: folder, stdio: "ignore" }).status !== 0) {
    console.error("Compiling SQLite, once for this machine (about a minute)…")
    try {
      await compile()
    } catch (error) {
      throw new Refusal(`${/** @type {Error} */ (error).message} With Node 22 and a network, SQLite comes ready-made.`)
    }
  }
  try {
    copy(built, kept)
  } catch {
    // Without a home folder to write to the next clone compiles again.
  }
})

/** Renamed when whole: another command may look for it meanwhile. @param {string} from @param {string} to */
function copy(from, to) {
  mkdirSync(dirname(to), { recursive: true })
  copyFileSync(from, `${to}.${process.pid}`)
  renameSync(`${to}.${process.pid}`, to)
}

async function compile() {
  // Node's own headers, where it brings them: else they are downloaded.
  const prefix = dirname(dirname(process.execPath))
  const headers = join(prefix, "include", "node")
  const hasHeaders = existsSync(join(headers, "node.h"))
  if (process.platform !== "linux" || !hasHeaders) {
    if (hasHeaders) process.env.npm_config_nodedir ??= prefix
    return run("npm", "rebuild", "better-sqlite3", "--loglevel=error")
  }

  // What npm would do, but without Python and make, which a machine may lack.
  const defines = readFileSync(join(folder, "deps", "defines.gypi"), "utf8").matchAll(/'([A-Z]\w+(=[^']*)?)'/g)
  const flags = ["-c", "-O3", "-DNDEBUG", "-fPIC", "-fvisibility=hidden", "-w"]
  const libraryFlags = Array.from(defines, ([, name]) => `-D${name}`)
  const addonFlags = ["-std=c++20", `-I${headers}`, "-Ideps/sqlite3"]
  const outputs = ["sqlite3.o", "better_sqlite3.o"].map(name => join(dirname(built), name))
  const [library = "", addon = ""] = outputs
  mkdirSync(dirname(built), { recursive: true })
  await Promise.all([
    compiler("cc", ...flags, ...libraryFlags, "deps/sqlite3/sqlite3.c", "-o", library),
    compiler("c++", ...flags, ...addonFlags, "src/better_sqlite3.cpp", "-o", addon),
  ])
  await compiler("c++", "-shared", "-Wl,-Bsymbolic", ...outputs, "-o", `${built}.new`)
  renameSync(`${built}.new`, built)
}

/** @param {string} program @param {string[]} args @returns {Promise<void>} */
function compiler(program, ...args) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { cwd: folder, stdio: ["ignore", 2, 2] })
    child.once("error", () => reject(new Refusal("Plorin needs a C++ compiler for its first start: install g++.")))
    child.once("exit", code => (code === 0 ? resolve() : reject(new Refusal("SQLite can't be compiled."))))
  })
}
