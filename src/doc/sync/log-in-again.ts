import { hooks } from "../../metal/registries"

declare module "../../metal/keys" {
  interface HookValues {
    /**
     * The session has ended. A step lets the user log in and answers a promise that settles when that is over, however
     * it ended: whoever was refused asks again.
     */
    "sync:logged-out": undefined
  }
  interface HookAnswers {
    "sync:logged-out": Promise<unknown> | undefined
  }
}

let dialog: Promise<unknown> | undefined

export const isLoggingIn = (): boolean => dialog !== undefined

/** All requests that are refused while the user logs in wait for the same dialog. */
export function logInAgain(): Promise<unknown> {
  dialog ??= Promise.resolve(hooks("sync:logged-out", undefined, undefined)).finally(() => {
    dialog = undefined
  })
  return dialog
}
