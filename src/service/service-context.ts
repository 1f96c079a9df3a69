import type { OneTimeSecrets } from "./account/one-time-secrets"
import type { Passwords } from "./account/passwords"
import type { RateLimit } from "./account/rate-limit"
import type { Sessions } from "./account/sessions"
import type { Users } from "./account/users"
import type { Backups } from "./backups/backups"
import type { DailyJobs } from "./daily-jobs"
import type { FileStore } from "./files/file-store"
import type { Mailer } from "./mail/mailer"
import type { Documents } from "./outline/documents"
import type { SignalHub } from "./signals/signal-hub"
import type { DataFolder } from "./storage/data-folder"
import type { MainThread } from "./web/main-thread"

/** What all of the service's doors share. */
export interface ServiceContext {
  folder: DataFolder
  now: () => number
  /** The public address: where links lead, and the only origin that may ask for changes. Known once it listens. */
  address: string
  documents: Documents
  users: Users
  sessions: Sessions
  secrets: OneTimeSecrets
  passwords: Passwords
  /** Slows down guessing: five failures in a quarter of an hour for each account. */
  failures: RateLimit
  signals: SignalHub
  thread: MainThread
  mailer: Mailer
  daily: DailyJobs
  backups: Backups
  files: FileStore
  keepEvents: boolean
  /** In milliseconds: what a push may take of the only thread before its page has to send less. */
  longestRun: number
  /** Takes notes for the operator, without passwords, codes, tokens or texts of items. */
  log: (message: string) => void
}

/** Answers may only name folders on the user's own machine: where the data lies is no business of anybody else. */
export const isOnOwnMachine = ({ address }: ServiceContext) => new URL(address).hostname === "localhost"
