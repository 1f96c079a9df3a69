/** What every page starts with. */
export const globalSettings = {
  /** Reported to the service with every exchange: the protocol that this page speaks. */
  CLIENT_VERSION: 21,
  /** Where the page finds its pictures and style sheets. */
  MEDIA_URL: "media/",
  /** The service's public address: what copied links begin with. */
  PUBLIC_URL: "",
  FULL_OFFLINE_ENABLED: true,
  IS_GUIDE_MODE: false,
  DEMO_MODE: false,
  READ_ONLY_MAIN_TREE: false,
  APPCACHE_ENABLED: false,
  FIRST_LOAD_FLAGS: {} as Record<string, boolean | undefined>,
  LOG_DEBUG_MESSAGES: false,
}

/**
 * The text of /global-settings.js, which every server of the page writes. The page loads it before anything else.
 */
export function globalSettingsScript({ publicUrl, mediaUrl }: { publicUrl: string; mediaUrl?: string }): string {
  const settings = { ...globalSettings, PUBLIC_URL: publicUrl, ...(mediaUrl && { MEDIA_URL: mediaUrl }) }
  return `Object.assign(globalThis, ${JSON.stringify(settings, null, 2)})\n`
}
