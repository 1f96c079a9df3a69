import { reportLog } from "../../org/errors/report"
import type { UserRecord } from "../../org/state/app-state"
import { getAppState, isAppStateInitialized } from "../../org/state/store"
import { isAccountLost } from "../../org/user/is-account-lost"
import { readSnapshot } from "./offline-snapshot"

/**
 * The account whose last copy would go with what this device stores. That needn't be the one of this page: another tab may
 * belong to somebody else. Fails when the service can't be asked.
 */
export async function findLastCopy(): Promise<UserRecord | undefined> {
  const stored = await readSnapshot().catch(reportLog)
  const account = stored?.data.user ?? (isAppStateInitialized() ? getAppState().user : undefined)
  return account && (await isAccountLost(account)) ? account : undefined
}

export const explainLastCopy = ({ email }: UserRecord): string =>
  `Plorin’s service no longer has the outline of ${email}: this device holds the last copy.`
