import { definePort } from "../../metal/port"

/** What the layers below ask of the account and its settings. */
export interface AccountPort {
  /** Puts settings in force at once, keeps them and sends those that the service stores. */
  changeSettings(settings: Record<string, unknown>): void
  isInBrowserExtension(): boolean
  listenForClipRequests(): void
}

export const account = definePort<AccountPort>("account", {
  changeSettings: () => {},
  isInBrowserExtension: () => false,
  listenForClipRequests: () => {},
})
