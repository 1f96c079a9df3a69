// Installs what the tests need, checks, builds and runs them. Arguments go to Vitest.
import { exitOnFailure } from "./settings.mjs"
import { check, chromium, prepare, tool } from "./setup.mjs"

exitOnFailure(async () => {
  await prepare(() => {
    chromium()
    check()
  })
  tool("vitest", "run", ...process.argv.slice(2))
})
