/*
 * Starts the desktop host on an installed Chromium or Chrome: finds the browser, wraps it as a
 * shell and hands that to the host together with this folder.
 */
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { findChromium } from "../../scripts/find-chromium.mjs"
import { openDataFolder, readSettings } from "../../scripts/settings.mjs"
import { chromiumShell } from "./chromium"
import { fail, runHost } from "./launcher"

const folder = import.meta.dirname
const program = findChromium()
if (!program) fail("There is no Chromium or Chrome: install one, or name it in CHROMIUM_PATH.")

/**
 * Flags are split at white space, so none can contain a space; an unset variable gives an empty
 * list.
 */
const shell = chromiumShell({
  program,
  flags: process.env.PLORIN_CHROMIUM_FLAGS?.split(/\s+/).filter(Boolean) ?? [],
  dataFolder: join(openDataFolder(readSettings().data), "window"),
  args: process.argv.slice(2),
  version: JSON.parse(readFileSync(join(folder, "..", "..", "package.json"), "utf8")).version,
  exit: code => process.exit(code),
})
runHost(shell, folder)
