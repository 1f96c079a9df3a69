import { accessSync, constants } from "node:fs"
import { delimiter, join } from "node:path"

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "chrome",
  "chrome.exe",
  "msedge.exe",
]
const usualPlaces = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Google\\Chrome\\Application\\chrome.exe",
  `${process.env.LOCALAPPDATA}\\Google\\Chrome\\Application\\chrome.exe`,
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
  "C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe",
]

/**
 * An installed Chromium or Chrome: the one that CHROMIUM_PATH names, else the first on the PATH. The headless shell does
 * without the browser's own window, which is a third of its work, but draws fonts otherwise.
 * @param {{ mayBeShell?: boolean }} [options]
 * @returns {string | undefined}
 */
export function findChromium({ mayBeShell = false } = {}) {
  const named = process.env.CHROMIUM_PATH
  if (named) return isProgram(named) ? named : undefined
  const wanted = mayBeShell ? ["chromium-headless-shell", ...names] : names
  const onPath = (process.env.PATH ?? "").split(delimiter).flatMap(folder => wanted.map(name => join(folder, name)))
  return [...onPath, ...usualPlaces].find(isProgram)
}

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}
