// Records the help's videos and pictures from the real page into public/media/help: npm run record-help -- [scene …]
import { spawnSync } from "node:child_process"
import { exitOnFailure } from "./settings.mjs"
import { chromium, prepare, root } from "./setup.mjs"

exitOnFailure(async () => {
  if (spawnSync("ffmpeg", ["-version"]).error) throw new Error("Recording needs ffmpeg on the PATH.")
  await prepare(chromium)
  // Installed only now.
  const { runnerImport } = await import("vite")
  /** @type {{ module: typeof import("./record-help/record") }} */
  const { module } = await runnerImport("/scripts/record-help/record.ts", { root, configFile: false })
  await module.recordHelp(process.argv.slice(2))
})
