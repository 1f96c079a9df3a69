import { definePort } from "../../metal/port"

/** What local changes ask of sync. The driver binds it when it loads; until then nothing is sent. */
export interface SchedulerPort {
  /** Asks for an exchange with the service. Without a delay it comes after the usual wait. */
  schedule(delayInMs?: number): void
  /** Shows whether there are unsent changes. */
  updateSyncState(): void
}

export const schedulerPort = definePort<SchedulerPort>("scheduler", {
  schedule: () => {},
  updateSyncState: () => {},
})
