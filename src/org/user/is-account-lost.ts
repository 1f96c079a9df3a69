import { ajax, crosscheckFields } from "../envoy"
import type { UserRecord } from "../state/app-state"

/** In milliseconds. */
const LONGEST_WAIT = 10_000

export type Account = Pick<UserRecord, "id" | "dateJoined">

/** After a loss of data, the service gives the same id to somebody else. */
export const isSameAccount = (one: Account, other: Account): boolean =>
  one.id === other.id && one.dateJoined === other.dateJoined

/**
 * Whether the service has lost the account: its data is gone, or an older copy was put back. The outline on this device may
 * then be the last. Fails when the service can't be asked.
 */
export const isAccountLost = async (account: Account): Promise<boolean> => (await whereaboutsOf(account)) === "lost"

/** "deleted" is an account that its user wanted to be gone. Fails when the service can't be asked. */
export async function whereaboutsOf({ id, dateJoined }: Account): Promise<"there" | "deleted" | "lost"> {
  if (id === -1 || !dateJoined) return "there"
  const body = new URLSearchParams(crosscheckFields(id, dateJoined))
  const { isKnown, isDeleted } = await ajax<{ isKnown?: boolean; isDeleted?: boolean }>("/api/auth/known", {
    method: "POST",
    body,
    timeout: LONGEST_WAIT,
  })
  return isDeleted ? "deleted" : isKnown === false ? "lost" : "there"
}
