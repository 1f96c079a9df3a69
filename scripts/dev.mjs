// The page as a developer works on it: Vite serves it and shows each change at once, in front of a service of its own.
import { spawn } from "node:child_process"
import { join } from "node:path"
import { checkPort, startService } from "./programs.mjs"
import { claimDataFolder, exitOnFailure, openDataFolder, Refusal, readSettings } from "./settings.mjs"
import { prepare, root } from "./setup.mjs"

exitOnFailure(async () => {
  const settings = readSettings()
  const data = openDataFolder(settings.data)
  let address = ""
  const takeLaunch = () => (address ? { address } : "starting")
  const { answer } = await claimDataFolder(data, process.argv.slice(2), takeLaunch)
  if (answer) throw new Refusal("Plorin already runs on this data folder: end it, or name another in PLORIN_DATA.")

  if (!settings.service && settings.port) await checkPort(settings.port)
  await prepare()
  // It ends with this command.
  address = settings.service ?? (await startService({ ...settings, data })).address
  const program = join(root, "node_modules", "vite", "bin", "vite.js")
  const env = { ...process.env, PLORIN_SERVICE: address }
  const vite = spawn(process.execPath, [program, ...process.argv.slice(2)], { cwd: root, stdio: "inherit", env })
  // Ctrl+C reaches Vite too, whose end is ours.
  process.on("SIGINT", () => {})
  process.on("SIGTERM", () => vite.kill())
  vite.on("exit", code => process.exit(code ?? 0))
})
