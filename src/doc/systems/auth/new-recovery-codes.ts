/** The list that came with a log-in by the last recovery code, until the user has seen it. */
export const newRecoveryCodes: string[] = []

export function setNewRecoveryCodes(codes: string[]): void {
  newRecoveryCodes.splice(0, newRecoveryCodes.length, ...codes)
}

export const clearNewRecoveryCodes = () => setNewRecoveryCodes([])
