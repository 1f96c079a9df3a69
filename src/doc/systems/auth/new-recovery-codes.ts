import { observable, runInAction } from "mobx"

/** The list that came with a log-in by the last recovery code, until the user has seen it. */
export const newRecoveryCodes = observable.array<string>()

export function setNewRecoveryCodes(codes: string[]): void {
  runInAction(() => newRecoveryCodes.replace(codes))
}

export function clearNewRecoveryCodes(): void {
  setNewRecoveryCodes([])
}
