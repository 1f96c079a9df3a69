import { join } from "node:path"
import { readPageSettings } from "../org/util/global-settings"
import { type Host, type HostOptions, startHost } from "./main"
import type { Shell } from "./shell"

/** What the environment says about the host, also when no command started it. @param folder where the programs lie */
export function hostOptions(folder: string, env = process.env): HostOptions {
  const service = env.PLORIN_SERVICE || `http://localhost:${env.PLORIN_PORT || 7420}`
  return {
    folder: join(folder, "..", "page"),
    ...readPageSettings(env),
    service,
    publicAddress: env.PLORIN_ADDRESS || service,
    developmentPage: env.IS_LIVE ? env.PLORIN_DEVELOPMENT_PAGE || "http://localhost:5173/" : undefined,
    platformTag: env.APP,
    helpCentre: env.PLORIN_HELP_CENTRE,
    supportPage: env.PLORIN_SUPPORT_PAGE,
    pushSenderId: env.PLORIN_PUSH_SENDER,
  }
}

/** Sees to what must happen before and around the window, and opens it with `open`. */
export type Launcher = (
  shell: Shell,
  open: (shell: Shell, env: NodeJS.ProcessEnv) => Promise<Host | undefined>,
) => Promise<void>

/** Obeys the command that started this program, if one did: it keeps the service and passes on launches and Ctrl+C. */
let launcher: Launcher = async (shell, open) => {
  const host = await open(shell, process.env)
  if (host) obeyCommand({ launch: host.secondLaunch, stop: host.stop })
}

/** For a program that has no command behind it. To be called before the shell's entry is loaded. */
export function setLauncher(own: Launcher) {
  launcher = own
}

/** Runs the host in a shell. @param folder where the programs lie */
export async function runHost(shell: Shell, folder: string) {
  // One failure must not take the window, and what is being typed in it, along.
  let report: (error: unknown) => void = console.error
  // The terminal was closed: each report of that would fail the same way, without end.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {})
  process.on("uncaughtException", error => report(error))
  process.on("unhandledRejection", error => report(error))
  await launcher(shell, async (shell, env) => {
    const host = await startHost(shell, hostOptions(folder, env))
    if (host) report = host.logError
    return host
  }).catch(fail)
}

export function obeyCommand(host: { launch(args: string[]): void; stop(): void }) {
  if (!process.send) return
  process.on("message", (message: { type: "launch"; args: string[] } | { type: "stop" }) => {
    if (message.type === "launch") host.launch(message.args)
    else host.stop()
  })
  // The command was killed: what it started ends in good order.
  process.on("disconnect", host.stop)
  if (process.connected) process.send("ready")
  else host.stop()
}

export function fail(error: unknown): never {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
}
