// Puts files into our style. Arguments name the files; without any it is all of them.
import { exitOnFailure } from "./settings.mjs"
import { install, tool } from "./setup.mjs"

exitOnFailure(async () => {
  await install()
  tool("biome", "check", "--write", ...process.argv.slice(2))
})
