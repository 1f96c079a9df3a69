import { globalSettings } from "../util/global-settings"

/** The settings that the page's server writes, then what the service's start-up reply sets. */
const defaults = {
  ...globalSettings,
  SHOW_COMPLETED_DEFAULT: true,
  SEND_TIMEZONE_TO_SERVER: false,
  COHORT: "",
  EXPERIMENTS: {} as Record<string, { group: string; code?: number }>,
  LAST_WEEKLY_REPORT: "",
  USER_EMAIL_ADDED: false,
  USER_IS_PLORIN_DEV: false,
  PLORIN_ENV: "",
  /** Where mails lie when the service has no mail server; empty when they really go out. */
  MAIL_OUTBOX: "",

  /** Set by pages that show only a part of the outline, or run a guide. */
  PROJECT_TREE_DATA_URL_PARAMS: undefined as Record<string, string> | undefined,
  /** On the page of a link or an invitation: the token in its address. */
  LINK_TOKEN: undefined as string | undefined,
  GUIDE_ID: undefined as string | undefined,
  SOURCE_VERSION: undefined as string | undefined,
  APPCACHE_ID: undefined as string | undefined,
}

/**
 * The page's globals, typed: each member reads `globalThis` at the moment of use, since the service's reply and the
 * page's entry set some of them after the program has loaded. Writing a member sets the global.
 */
export const pageGlobals = Object.defineProperties(
  {} as typeof defaults,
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
