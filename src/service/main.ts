import { join, resolve } from "node:path"
import { DataFolderError, startService } from "./index"
import { smtpSettings } from "./mail/smtp"
import { storageProblem } from "./storage/storage-problem"

const { PLORIN_PORT, PLORIN_DATA, PLORIN_ADDRESS, PLORIN_PAGE, PLORIN_SMTP, PLORIN_KEEP_EVENTS } = process.env

const dataFolder = PLORIN_DATA || "data"

const log = (message: string) => process.stderr.write(`${new Date().toISOString()} ${message}\n`)

try {
  const service = await startService({
    port: Number(PLORIN_PORT || 7420),
    dataFolder,
    address: PLORIN_ADDRESS ? new URL(PLORIN_ADDRESS).origin : undefined,
    // The built program lies beside the built page.
    pageFolder: PLORIN_PAGE || join(import.meta.dirname, "../page"),
    smtp: PLORIN_SMTP ? smtpSettings(PLORIN_SMTP) : undefined,
    keepEvents: PLORIN_KEEP_EVENTS === "yes",
    log,
  })
  let isEnding = false
  const end = async () => {
    if (isEnding) return
    isEnding = true
    await service.close()
    process.exit(0)
  }
  process.on("SIGTERM", end)
  process.on("SIGINT", end)
  process.stdout.write(`service ready http://localhost:${service.port}\n`)
} catch (error) {
  log(messageFor(error))
  process.exit(1)
}

function messageFor(error: unknown): string {
  if (error instanceof DataFolderError) return error.message
  const { code, message, stack } = error as NodeJS.ErrnoException
  if (code === "EADDRINUSE") return `Port ${PLORIN_PORT || 7420} is taken. Choose another with PLORIN_PORT.`
  if (code === "ERR_INVALID_URL")
    return "PLORIN_ADDRESS and PLORIN_SMTP must be whole addresses, like https://example.org."
  const problem = storageProblem(error)
  return problem ? `${problem} The data folder is ${resolve(dataFolder)}.` : (stack ?? message)
}
