import { join } from "node:path"
import { app, dialog, utilityProcess } from "electron"
import { openDataFolder, readSettings } from "../../scripts/settings.mjs"
import { setLauncher } from "./launcher"
import { ownServiceLauncher, type PackagedApp } from "./own-service-launcher"

const packagedApp: PackagedApp = {
  run(env) {
    const child = utilityProcess.fork(join(import.meta.dirname, "service.js"), [], {
      env: { ...process.env, ...env },
      serviceName: "Plorin Service",
    })
    // "exit" follows. Without a listener the event would be thrown.
    child.on("error", (type, location) => console.error(`The service failed: ${type} in ${location}`))
    return {
      report: new Promise(resolve => child.once("message", resolve)),
      exitCode: new Promise(resolve => child.once("exit", resolve)),
      askToEnd: () => child.postMessage("end"),
      // A service that hangs doesn't hear the signal that `child.kill` sends.
      kill: () => (child.pid ? process.kill(child.pid, "SIGKILL") : child.kill()),
    }
  },
  onQuit({ begins, last }) {
    app.on("before-quit", begins)
    app.on("will-quit", event => {
      event.preventDefault()
      last().finally(() => app.exit(0))
    })
  },
  exit: code => app.exit(code),
}

// Electron gets ready only when this module has run: nothing awaited here may wait for that.
try {
  const settings = readSettings()
  const data = openDataFolder(settings.data)
  // The shell keeps the window's own data in this folder, and has to say so before Electron is ready.
  process.env.PLORIN_DATA = data
  setLauncher(ownServiceLauncher(packagedApp, { ...settings, data }))
  await import("./electron")
} catch (error) {
  app
    .whenReady()
    .then(() => dialog.showMessageBox({ type: "error", message: (error as Error).message }))
    .finally(() => app.exit(1))
}
