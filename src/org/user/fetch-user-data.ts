import type { UserData } from "../../doc/model/initialization-data"
import { ajax, HTTPError, NetworkError } from "../envoy"
import { reportLog } from "../errors/report"
import { pageGlobals } from "../platform/page-globals"
import { retryForever } from "../util/retry-forever"

/**
 * Asks for the account's record. Null when the service has none for this page, which is how it answers without a
 * session. With `insist` any other failure is waited out; without, it goes to the caller.
 */
export async function fetchUserData(insist = false): Promise<UserData | null> {
  const parameters = pageGlobals.PROJECT_TREE_DATA_URL_PARAMS
  const query = parameters ? `?${new URLSearchParams(parameters)}` : ""
  const ask = async () => {
    try {
      const data = await ajax<UserData | null>(`/get_user_data/${query}`)
      if (!data) throw new Error("Received invalid user data")
      return data
    } catch (error) {
      if (error instanceof HTTPError && error.status === 404) return null
      throw error
    }
  }
  // To be without a network for a while is no fault.
  return insist ? retryForever(ask, error => error instanceof NetworkError || reportLog(error)) : ask()
}
