import { ioc } from "../../metal/registries"
import { reportLog } from "../errors/report"
import type { MessageService } from "./message-service"
import { showMessage } from "./top-banner"

/** Asks the service for announcements: soon, then every 30 minutes for the page's life. */
export function startServerMessagePolling(): void {
  setTimeout(poll, 3_000)
  setInterval(poll, 1_800_000)
}

async function poll(): Promise<void> {
  try {
    const { message } = await (ioc("messages") as MessageService).api.next()
    if (message) showMessage(message, false, null, -1)
  } catch (error) {
    reportLog(error)
  }
}
