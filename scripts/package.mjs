// Makes the installable app for this system in the folder "release". Arguments go to electron-builder.
import { spawn } from "node:child_process"
import { closeSync, mkdirSync, mkdtempSync, openSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { stripVTControlCharacters } from "node:util"
import { exitOnFailure, Refusal } from "./settings.mjs"
import { prepare, root } from "./setup.mjs"
import { stage, updateFeed } from "./stage.mjs"

exitOnFailure(async () => {
  const feed = updateFeed()
  await prepare()
  const output = join(root, "release")
  mkdirSync(output, { recursive: true })
  const folder = mkdtempSync(join(tmpdir(), "plorin-package-"))
  process.on("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  stage(folder, { output, feed })

  const log = join(output, "package.log")
  console.error("Packaging, which downloads Electron and may compile SQLite (a few minutes)…")
  if (!(await electronBuilder(folder, log))) {
    throw new Refusal(`Packaging failed${causeIn(readFileSync(log, "utf8"))}: the whole report is in ${log}.`)
  }
  console.log(
    feed
      ? `The app is in ${output}. To offer it as an update, put its files and the latest*.yml at ${feed}/`
      : `The app is in ${output}. It has no feed for updates, since PLORIN_UPDATE_FEED isn't set.`,
  )
})

/** Tells whether it succeeded. @param {string} folder @param {string} log @returns {Promise<boolean>} */
function electronBuilder(folder, log) {
  const file = openSync(log, "w")
  const child = spawn("npx", ["--yes", "electron-builder@26", "--publish", "never", ...process.argv.slice(2)], {
    cwd: folder,
    env: {
      ...process.env,
      // Where npm is told to use Node's own headers, SQLite would be compiled for Node again, without a word.
      npm_package_config_node_gyp_nodedir: "",
      // GCC before 13 can't read the deprecations in Electron's headers.
      CXXFLAGS: `${process.env.CXXFLAGS ?? ""} -UV8_DEPRECATION_WARNINGS`,
    },
    stdio: ["ignore", file, file],
    shell: process.platform === "win32",
  })
  closeSync(file)
  // Ctrl+C reaches it too, and this command then clears up.
  process.on("SIGINT", () => {})
  return new Promise((resolve, reject) => {
    child.once("error", () => reject(new Refusal("Packaging needs npx, which comes with Node.")))
    child.once("exit", code => resolve(code === 0))
  })
}

/** The first error that electron-builder or npm names, without its details. @param {string} report */
function causeIn(report) {
  const [, cause] = /^\s*(?:⨯|npm error) (.+?)\.?(?: {2}.*)?$/m.exec(stripVTControlCharacters(report)) ?? []
  return cause ? ` (${cause})` : ""
}
