/** Reported to the service with every exchange: the protocol that this page speaks. */
export const CLIENT_VERSION = 21

/** The page's global settings. `/global-settings.js` writes the first group, the service's start-up reply the second. */
export interface PageGlobals {
  CLIENT_VERSION: number
  MEDIA_URL: string
  /** The service's public address: what copied links begin with. */
  PUBLIC_URL: string
  FULL_OFFLINE_ENABLED: boolean
  IS_GUIDE_MODE: boolean
  DEMO_MODE: boolean
  READ_ONLY_MAIN_TREE: boolean
  APPCACHE_ENABLED: boolean
  FIRST_LOAD_FLAGS: { isNewUser?: boolean; showFriendRecommendation?: boolean; [flag: string]: boolean | undefined }
  LOG_DEBUG_MESSAGES: boolean

  SHOW_COMPLETED_DEFAULT: boolean
  SEND_TIMEZONE_TO_SERVER: boolean
  COHORT: string
  EXPERIMENTS: Record<string, { group: string; code?: number }>
  LAST_WEEKLY_REPORT: string
  USER_EMAIL_ADDED: boolean
  USER_IS_PLORIN_DEV: boolean
  PLORIN_ENV: string

  /** Set by pages that show only a part of the outline, or run a guide. */
  PROJECT_TREE_DATA_URL_PARAMS: Record<string, string> | undefined
  GUIDE_ID: string | undefined
  SOURCE_VERSION: string | undefined
  APPCACHE_ID: string | undefined
}

const defaults: PageGlobals = {
  CLIENT_VERSION,
  MEDIA_URL: "media/",
  PUBLIC_URL: "",
  FULL_OFFLINE_ENABLED: true,
  IS_GUIDE_MODE: false,
  DEMO_MODE: false,
  READ_ONLY_MAIN_TREE: false,
  APPCACHE_ENABLED: false,
  FIRST_LOAD_FLAGS: {},
  LOG_DEBUG_MESSAGES: false,
  SHOW_COMPLETED_DEFAULT: true,
  SEND_TIMEZONE_TO_SERVER: false,
  COHORT: "",
  EXPERIMENTS: {},
  LAST_WEEKLY_REPORT: "",
  USER_EMAIL_ADDED: false,
  USER_IS_PLORIN_DEV: false,
  PLORIN_ENV: "",
  PROJECT_TREE_DATA_URL_PARAMS: undefined,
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

export function setPageGlobal(name: string, value: unknown): void {
  ;(globalThis as Record<string, unknown>)[name] = value
}
