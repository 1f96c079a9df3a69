// Installs what the tests need, checks, builds and runs them. Arguments go to Vitest.

import { exitOnFailure } from "./settings.mjs"
import { alone, build, chromium, packages, run, tool } from "./setup.mjs"

exitOnFailure(async () => {
  await alone(() => {
    packages()
    chromium()
    tool("biome", "check")
    tool("tsc")
    run(process.execPath, "scripts/check-layers.mjs")
    build()
  })
  tool("vitest", "run", ...process.argv.slice(2))
})
