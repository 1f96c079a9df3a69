import { ajax } from "../../../org/envoy"

/** What the user reads when a step of the log-in got no answer that makes sense. */
export const TRY_LATER = "There was a problem logging in, please try again later."

/** Sends one step of a log-in. A service that hangs counts as one that can't be reached. */
export function postLoginForm<Reply>(path: string, fields: Record<string, string>, beacon?: string): Promise<Reply> {
  // In the form, too: a proxy may drop the header.
  const body = new URLSearchParams({ ...fields, ...(beacon && { beacon }) })
  return ajax<Reply>(path, { method: "POST", body, beacon })
}
