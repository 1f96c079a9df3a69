import type { FailureLimit } from "./account/failure-limit"
import type { OneTimeSecrets } from "./account/one-time-secrets"
import type { Passwords } from "./account/passwords"
import type { Sessions } from "./account/sessions"
import type { Users } from "./account/users"
import type { Mailer } from "./mail/mailer"
import type { Documents } from "./outline/documents"
import type { SignalHub } from "./signals/signal-hub"
import type { DataFolder } from "./storage/data-folder"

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
  failures: FailureLimit
  signals: SignalHub
  mailer: Mailer
  keepEvents: boolean
  /** Takes notes for the operator, without passwords, codes, tokens or texts of items. */
  log: (message: string) => void
}
