import { globalSettings } from "../util/global-settings"

type GlobalSettings = typeof globalSettings

/** The page's globals: the settings that its server writes, then what the service's start-up reply sets. */
export interface PageGlobals extends GlobalSettings {
  SHOW_COMPLETED_DEFAULT: boolean
  SEND_TIMEZONE_TO_SERVER: boolean
  COHORT: string
  EXPERIMENTS: Record<string, { group: string; code?: number }>
  LAST_WEEKLY_REPORT: string
  USER_EMAIL_ADDED: boolean
  USER_IS_PLORIN_DEV: boolean
  PLORIN_ENV: string
  /** Where mails lie when the service has no mail server; empty when they really go out. */
  MAIL_OUTBOX: string

  /** Set by pages that show only a part of the outline, or run a guide. */
  PROJECT_TREE_DATA_URL_PARAMS: Record<string, string> | undefined
  /** On the page of a link or an invitation: the token in its address. */
  LINK_TOKEN: string | undefined
  GUIDE_ID: string | undefined
  SOURCE_VERSION: string | undefined
  APPCACHE_ID: string | undefined
}

const defaults: PageGlobals = {
  ...globalSettings,
  SHOW_COMPLETED_DEFAULT: true,
  SEND_TIMEZONE_TO_SERVER: false,
  COHORT: "",
  EXPERIMENTS: {},
  LAST_WEEKLY_REPORT: "",
  USER_EMAIL_ADDED: false,
  USER_IS_PLORIN_DEV: false,
  PLORIN_ENV: "",
  MAIL_OUTBOX: "",
  PROJECT_TREE_DATA_URL_PARAMS: undefined,
  LINK_TOKEN: undefined,
  GUIDE_ID: undefined,
  SOURCE_VERSION: undefined,
  APPCACHE_ID: undefined,
}

/**
 * The page's globals, typed: each member reads `globalThis` at the moment of use, since the service's reply and the
 * page's entry set some of them after the program has loaded. Writing a member sets the global.
 */
export const pageGlobals: PageGlobals = Object.defineProperties(
  {} as PageGlobals,
  Object.fromEntries(
    Object.entries(defaults).map(([name, fallback]) => [
      name,
      {
        enumerable: true,
        get: () => (globalThis as Record<string, unknown>)[name] ?? fallback,
        set: (value: unknown) => setPageGlobal(name, value),
      },
    ]),
  ),
)

/** Whether this is the page of a link: its main tree is one shared list, not the user's own outline. */
export const isLinkPage = (): boolean => Boolean(pageGlobals.PROJECT_TREE_DATA_URL_PARAMS?.share_id)

export function setPageGlobal(name: string, value: unknown): void {
  ;(globalThis as Record<string, unknown>)[name] = value
}
