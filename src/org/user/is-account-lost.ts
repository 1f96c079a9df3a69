import { ajax, crosscheckFields } from "../envoy"
import type { UserRecord } from "../state/app-state"

/** In milliseconds. */
const LONGEST_WAIT = 10_000

export type Account = Pick<UserRecord, "id" | "dateJoined">

/** After a loss of data, the service gives the same id to somebody else. */
export const isSameAccount = (one: Account, other: Account): boolean =>
  one.id === other.id && one.dateJoined === other.dateJoined

/**
 * Whether the service has no such account any more: its data was lost, an older copy was put back, or the user has deleted
 * the account. The outline on this device may then be the last. Fails when the service can't be asked.
 */
export async function isAccountLost({ id, dateJoined }: Account): Promise<boolean> {
  if (id === -1 || !dateJoined) return false
  const body = new URLSearchParams(crosscheckFields(id, dateJoined))
  const { isKnown } = await ajax<{ isKnown?: boolean }>("/api/auth/known", {
    method: "POST",
    body,
    timeout: LONGEST_WAIT,
  })
  return isKnown === false
}
