export interface GlobalSettings {
  /** The service's public address, which copied links begin with. */
  publicUrl: string
  /** Where the page finds its pictures and style sheets. */
  mediaUrl?: string
}

/**
 * The text of /global-settings.js, which every server of the page writes. The page loads it before anything else.
 */
export function globalSettingsScript({ publicUrl, mediaUrl = "media/" }: GlobalSettings): string {
  const settings = {
    CLIENT_VERSION: 21,
    MEDIA_URL: mediaUrl,
    FULL_OFFLINE_ENABLED: true,
    IS_GUIDE_MODE: false,
    DEMO_MODE: false,
    READ_ONLY_MAIN_TREE: false,
    APPCACHE_ENABLED: false,
    FIRST_LOAD_FLAGS: {},
    LOG_DEBUG_MESSAGES: false,
    PUBLIC_URL: publicUrl,
  }
  return `Object.assign(globalThis, ${JSON.stringify(settings, null, 2)})\n`
}
