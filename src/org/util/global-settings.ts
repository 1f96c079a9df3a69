/** What every page starts with. */
export const globalSettings = {
  /** Reported to the service with every exchange: the protocol that this page speaks. */
  CLIENT_VERSION: 21,
  /** Where the page finds its pictures and style sheets. */
  MEDIA_URL: "media/",
  /** The service's public address: what copied links begin with. */
  PUBLIC_URL: "",
  /** Where users write to when nothing else helps. Empty when nobody offers that. */
  SUPPORT_EMAIL: "",
  /** The operator's support portal. Without one, the help offers to report a problem. */
  SUPPORT_URL: "",
  /** An outside service that watches how new users get along. Without a script there is none. */
  BEHAVIOUR_ANALYTICS: { script: "", siteId: "" },
  FULL_OFFLINE_ENABLED: true,
  IS_GUIDE_MODE: false,
  DEMO_MODE: false,
  READ_ONLY_MAIN_TREE: false,
  APPCACHE_ENABLED: false,
  FIRST_LOAD_FLAGS: {} as Record<string, boolean | undefined>,
  LOG_DEBUG_MESSAGES: false,
}

/** What whoever runs a server of the page may choose. */
export interface PageSettings {
  supportEmail?: string | undefined
  supportUrl?: string | undefined
  /** Its script loads only if `outsideScripts` allows it. */
  behaviourAnalytics?: { script: string; siteId: string } | undefined
  /** Addresses that the content policy lets scripts come from. */
  outsideScripts?: string[] | undefined
}

export function readPageSettings(env: Record<string, string | undefined>): PageSettings {
  return {
    supportEmail: env.PLORIN_SUPPORT_EMAIL,
    supportUrl: env.PLORIN_SUPPORT_URL,
    behaviourAnalytics: { script: env.PLORIN_ANALYTICS_SCRIPT ?? "", siteId: env.PLORIN_ANALYTICS_SITE ?? "" },
    outsideScripts: env.PLORIN_OUTSIDE_SCRIPTS?.match(/https?:\/\/[\w.:/%~-]+/g) ?? [],
  }
}

/**
 * The text of /global-settings.js, which every server of the page writes. The page loads it before anything else.
 */
export function globalSettingsScript(server: PageSettings & { publicUrl: string; mediaUrl?: string }): string {
  const { publicUrl, mediaUrl, supportEmail = "", supportUrl = "" } = server
  const settings = {
    ...globalSettings,
    PUBLIC_URL: publicUrl,
    SUPPORT_EMAIL: supportEmail,
    SUPPORT_URL: supportUrl,
    ...(server.behaviourAnalytics && { BEHAVIOUR_ANALYTICS: server.behaviourAnalytics }),
    ...(mediaUrl && { MEDIA_URL: mediaUrl }),
  }
  return `Object.assign(globalThis, ${JSON.stringify(settings, null, 2)})\n`
}
