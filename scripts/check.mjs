// Types, style and imports, without changing anything.
import { exitOnFailure } from "./settings.mjs"
import { check, install } from "./setup.mjs"

exitOnFailure(async () => {
  await install()
  check()
})
