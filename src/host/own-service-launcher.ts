import { checkPort } from "../../scripts/programs.mjs"
import { claimDataFolder, type readSettings, windowEnvironment } from "../../scripts/settings.mjs"
import type { Launcher } from "./launcher"
import type { Host } from "./main"
import { OwnService, type OwnServiceOptions } from "./own-service"

/** What the launcher needs of the packaged app beyond its shell. */
export interface PackagedApp extends Omit<OwnServiceOptions, "onLost"> {
  /** `begins` runs when the app is asked to quit, `last` when its window is gone. The app ends when `last` is done. */
  onQuit(steps: { begins(): void; last(): Promise<void> }): void
  exit(code: number): void
}

/** Does for the packaged app what "npm start" does for a checkout: one instance, the service first and last. */
export function ownServiceLauncher(app: PackagedApp, settings: ReturnType<typeof readSettings>): Launcher {
  return async (shell, open) => {
    const service = new OwnService({
      ...app,
      onLost: reason => shell.tell(`${reason} Plorin keeps your changes and goes on trying to start its service.`),
    })
    let host: Host | undefined
    let ending = false
    /** Arguments of the last launch that came before the window. */
    let waiting: string[] | undefined
    let release: (() => void) | undefined

    const begins = () => {
      ending = true
    }
    const last = () => {
      begins()
      return service.stop()
    }
    app.onQuit({ begins, last })

    // While this one ends, another launch gets no answer, waits and takes over. An update starts the new version so.
    const takeLaunch = (args: string[]) => {
      if (ending) return undefined
      if (host) host.secondLaunch(args)
      else if (args.length) waiting = args
      return host ? "open" : "starting"
    }

    const startService = async () => {
      if (settings.port) await checkPort(settings.port)
      await shell.ready()
      return service.start(settings.port, settings.data)
    }

    try {
      const claimed = await claimDataFolder(settings.data, shell.args, takeLaunch)
      if (claimed.answer) return app.exit(0)
      release = claimed.release
      const address = settings.service ?? (await startService())
      if (ending) return
      host = await open(
        // A relaunch skips the steps of quitting, and the next instance needs the port and the database.
        { ...shell, relaunch: () => void last().then(() => shell.relaunch()) },
        // Not written into the environment: a relaunched app would inherit it and start no service.
        { ...process.env, ...windowEnvironment(settings, address) },
      )
      if (waiting) host?.secondLaunch(waiting)
    } catch (error) {
      if (ending) return
      await last()
      // Lets another launch take over: the user may mend the cause while this box is still open.
      release?.()
      await shell.tell((error as Error).message)
      app.exit(1)
    }
  }
}
