// Installs what the tests need, checks, builds and runs them. Arguments go to Vitest.
import { exitOnFailure } from "./settings.mjs"
import { chromium, prepare, run, tool } from "./setup.mjs"

exitOnFailure(async () => {
  await prepare(() => {
    chromium()
    run("npm", "run", "--silent", "check")
  })
  tool("vitest", "run", ...process.argv.slice(2))
})
