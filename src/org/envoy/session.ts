let crosscheckUserId: number | undefined
let sessionToken: string | undefined

/** The user whom the page shows. The service refuses a change that comes with another user's session. */
export function setCrosscheckUserId(id: number | undefined): void {
  crosscheckUserId = id
}

export function getCrosscheckUserId(): number | undefined {
  return crosscheckUserId
}

/** Only the phone apps have one. */
export function setSessionToken(token: string | undefined): void {
  sessionToken = token
}

export function getSessionToken(): string | undefined {
  return sessionToken
}
