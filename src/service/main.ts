import { join, resolve } from "node:path"
import { readPageSettings } from "../org/util/global-settings"
import { StartError, startService } from "./index"
import { smtpSettings } from "./mail/smtp"
import { storageProblem } from "./storage/storage-problem"

/** What the service tells the packaged app about its start. The app's only message asks it to end. */
export type ServiceReport = { address: string } | { failure: string }

/** The line to the packaged app, when the service is its utility process. */
const { parentPort: app } = process as {
  parentPort?: { postMessage(report: ServiceReport): void; on(event: "message", listener: () => void): unknown }
}

const { PLORIN_PORT, PLORIN_DATA, PLORIN_ADDRESS, PLORIN_PAGE, PLORIN_SMTP, PLORIN_KEEP_EVENTS } = process.env

const dataFolder = PLORIN_DATA || "data"

const log = (message: string) => process.stderr.write(`${new Date().toISOString()} ${message}\n`)

// A closed terminal takes no more lines. The service goes on without them.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => undefined)

try {
  const service = await startService({
    port: Number(PLORIN_PORT || 7420),
    dataFolder,
    address: PLORIN_ADDRESS ? publicOrigin(PLORIN_ADDRESS) : undefined,
    // The built program lies beside the built page.
    pageFolder: PLORIN_PAGE || join(import.meta.dirname, "../page"),
    pageSettings: readPageSettings(process.env),
    smtp: PLORIN_SMTP ? smtpSettings(PLORIN_SMTP, PLORIN_ADDRESS) : undefined,
    backupFolder: process.env.PLORIN_BACKUPS || undefined,
    fileBudget: process.env.PLORIN_FILES_GB ? 1e9 * gigabytes(process.env.PLORIN_FILES_GB) : undefined,
    keepEvents: PLORIN_KEEP_EVENTS === "yes",
    log,
  })
  let isEnding = false
  const end = async () => {
    if (isEnding) return
    isEnding = true
    await service.close()
    process.exit()
  }
  setInterval(() => {
    if (!service.isReplaced()) return
    // Whoever keeps this program starts it again after a failure.
    process.exitCode = 1
    end()
  }, 5_000).unref()
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, end)
  // Windows has no signal that lets a process close its files.
  app?.on("message", end)
  const address = `http://localhost:${service.port}`
  process.stdout.write(`service ready ${address}\n`)
  app?.postMessage({ address })
} catch (error) {
  const { message, stack } = error as Error
  const sentence = sentenceFor(error)
  log(sentence ?? stack ?? message)
  if (!app) process.exit(1)
  // Ending right away could overtake the report.
  app.on("message", () => process.exit(1))
  app.postMessage({ failure: sentence ?? `Plorin's service can't start: ${message.replace(/\s+/g, " ")}` })
}

/** For the failures that the user can mend. */
function sentenceFor(error: unknown): string | undefined {
  if (error instanceof StartError) return error.message
  const { code } = error as NodeJS.ErrnoException
  if (code === "EADDRINUSE") return `Port ${PLORIN_PORT || 7420} is taken. Choose another with PLORIN_PORT.`
  const problem = storageProblem(error)
  return problem && `${problem} The data folder is ${resolve(dataFolder)}.`
}

function gigabytes(text: string): number {
  const number = Number(text)
  if (!(number >= 0)) throw new StartError(`PLORIN_FILES_GB must be a number of gigabytes, such as 20, not "${text}".`)
  return number
}

function publicOrigin(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : undefined
  // "example.org:80" reads as an address too, of the kind "example.org:".
  if (!url?.protocol.startsWith("http")) throw new StartError("PLORIN_ADDRESS must begin with https:// or http://.")
  return url.origin
}
