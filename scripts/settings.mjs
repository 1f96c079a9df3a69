import { accessSync, constants, mkdirSync, realpathSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { claim } from "./instance.mjs"

/** A failure that the user can mend. Only its sentence is shown. */
export class Refusal extends Error {}

/** @typedef {"electron" | "chromium" | "none"} ShellName */

/** What the environment says about this start, checked. */
export function readSettings(env = process.env) {
  const port = Number(env.PLORIN_PORT || 7420)
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new Refusal(`PLORIN_PORT must be a port number from 0 to 65535, not "${env.PLORIN_PORT}".`)
  }
  const shell = env.PLORIN_SHELL || undefined
  if (shell && !["electron", "chromium", "none"].includes(shell)) {
    throw new Refusal(`PLORIN_SHELL must be electron, chromium or none, not "${shell}".`)
  }
  return {
    port,
    shell: /** @type {ShellName | undefined} */ (shell),
    /** The address of a service elsewhere. */
    service: serviceAddress("PLORIN_SERVICE", env.PLORIN_SERVICE),
    /** The address under which others reach the service started here. */
    publicAddress: serviceAddress("PLORIN_ADDRESS", env.PLORIN_ADDRESS),
    data: resolve(env.PLORIN_DATA || usualDataFolder(env)),
  }
}

/**
 * What the window's program must know of the settings.
 * @param {ReturnType<typeof readSettings>} settings @param {string} service the address at which the service answers
 */
export const windowEnvironment = (settings, service) => ({
  PLORIN_DATA: settings.data,
  PLORIN_SERVICE: service,
  PLORIN_ADDRESS: settings.service ?? settings.publicAddress ?? service,
})

/** The page asks for its files at the root of its address. @param {string} name @param {string | undefined} text */
function serviceAddress(name, text) {
  const given = address(name, text)
  if (!given || new URL(given).pathname === "/") return given
  throw new Refusal(`${name} can't have a path: Plorin needs a host name of its own.`)
}

/** The web address in a setting, if it is set. @param {string} name @param {string | undefined} text */
export function address(name, text) {
  if (!text) return undefined
  if (!URL.canParse(text) || !/^https?:$/.test(new URL(text).protocol)) {
    throw new Refusal(`${name} must be an address such as https://plorin.example.org, not "${text}".`)
  }
  return text.replace(/\/+$/, "")
}

/** The platform's folder for a user's application data. @param {NodeJS.ProcessEnv} env */
function usualDataFolder(env) {
  if (process.platform === "win32") return join(env.APPDATA || join(homedir(), "AppData", "Roaming"), "Plorin")
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Plorin")
  return join(env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "plorin")
}

/** Makes the data folder, readable by its user only, and gives its one true path. @param {string} folder */
export function openDataFolder(folder) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK | constants.X_OK)
    return realpathSync(folder)
  } catch (error) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (error)
    throw new Refusal(`Plorin can't write to its data folder ${folder} (${code}). Name another one in PLORIN_DATA.`)
  }
}

/**
 * Claims the data folder for this start, or hands the launch's arguments to the Plorin that has it and gives its answer.
 * @param {string} data @param {string[]} args
 * @param {(args: string[]) => "starting" | "open" | { address: string } | undefined} takeLaunch answers later launches. One
 * without a window gives the address at which it serves the page.
 */
export async function claimDataFolder(data, args, takeLaunch) {
  const claimed = await claim(`Plorin on ${data}`, args, takeLaunch)
  const { address } = /** @type {{ address?: string }} */ (claimed.answer ?? {})
  if (address) throw new Refusal(`Plorin already runs, without a window: open ${address} in a browser.`)
  return claimed
}

/** Runs a command. A failure ends it with one sentence instead of a stack. @param {() => Promise<void>} command */
export function exitOnFailure(command) {
  command().catch(error => {
    console.error(error instanceof Refusal || !process.env.DEBUG ? error.message : error)
    process.exit(1)
  })
}
