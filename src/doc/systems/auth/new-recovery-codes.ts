/** The list that came with a log-in by the last recovery code, until the user has seen it. */
export const newRecoveryCodes: string[] = []

export function setNewRecoveryCodes(codes: string[]): void {
  newRecoveryCodes.splice(0, newRecoveryCodes.length, ...codes)
}

/** Call it before the page is loaded again: the codes would go with this one. */
export function showCodesAfterReload(): void {
  if (!newRecoveryCodes.length) return
  const address = new URL(location.href)
  address.searchParams.set("last_recovery_code_used", "")
  history.replaceState(history.state, "", address)
}

export const clearNewRecoveryCodes = () => setNewRecoveryCodes([])
