import { fail, hostOptions, obeyCommand } from "./launcher"
import { createPageServer, PAGE_PORTS, runOnFirstAvailablePort } from "./page-server"

/** The page server alone: this build's page for browsers, with a service elsewhere. */
const options = hostOptions(import.meta.dirname)
try {
  const port = await runOnFirstAvailablePort(createPageServer(options), PAGE_PORTS)
  console.error(`The page is served at http://localhost:${port}/`)
  obeyCommand({ launch() {}, stop: () => process.exit(0) })
} catch (error) {
  fail(error)
}
