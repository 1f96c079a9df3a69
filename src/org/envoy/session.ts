let crosscheckUserId: number | undefined
let crosscheckJoined: string | undefined
let sessionToken: string | undefined

/**
 * The user whom the page shows. The service refuses a change that comes with another user's session. After a loss of data
 * somebody else may have the same id, but hasn't joined at the same moment.
 */
export function setCrosscheckUserId(id: number | undefined, joined?: string): void {
  crosscheckUserId = id
  crosscheckJoined = joined
}

/** How a form tells whose page sends it. */
export const crosscheckFields = (id = crosscheckUserId, joined = crosscheckJoined): Record<string, string> => ({
  ...(id !== undefined && { crosscheck_user_id: String(id) }),
  ...(id !== undefined && joined && { crosscheck_joined: joined }),
})

/** Only the phone apps have one. */
export function setSessionToken(token: string | undefined): void {
  sessionToken = token
}

export function getSessionToken(): string | undefined {
  return sessionToken
}
