import { blurFocusedContent } from "../../editor/content"
import { THEME_OPTIONS } from "../../org/kit/style/themes"
import { platformFlags } from "../../org/platform/flags"
import { account } from "../../org/ports/account"
import { view } from "../../org/ports/view"
import { getAppState } from "../../org/state/store"
import { navigateToInternalLink } from "../commands/location"
import { windowBlurHandler, windowFocusHandler } from "../commands/page"
import { anyProjectTreeHasUnsavedData } from "../lookups/find-items"
import { scheduleImmediatePushAndPoll } from "../sync/driver"

let isDocumentReady = false
let heldAddress: string | undefined
let heldDarkMode: boolean | undefined

/** What the shell around the page may ask of it. */
export const apphooks = {
  haveUnfinishedBusiness: () => anyProjectTreeHasUnsavedData(),
  haveUnsavedChanges: () => anyProjectTreeHasUnsavedData(),

  /** Before the window closes: takes over the text being typed and sends what is unsent. */
  finishAllBusiness(): void {
    view.blurFocusedContentOrInput()
    apphooks.saveImmediately()
  },

  saveImmediately(): void {
    if (anyProjectTreeHasUnsavedData()) scheduleImmediatePushAndPoll()
  },

  /** The shell waits for `notifyDocumentReady`, not for the document alone. */
  shouldWaitForCustomDocumentReady: () => true,

  orientationChanged(): void {
    if (platformFlags.mobileLayout) blurFocusedContent()
  },

  notifyAppFocused(): void {
    if (platformFlags.nativeIOS) windowFocusHandler()
  },

  notifyAppBlurred(): void {
    if (platformFlags.nativeIOS) windowBlurHandler()
  },

  /** Follows a link into the outline. Before the outline stands, the last one is kept for then. */
  navigateToInternalLink(address: string): boolean {
    if (isDocumentReady) return navigateToInternalLink(address)
    heldAddress = address
    return false
  },

  setDesktopDarkMode(dark: boolean): void {
    if (!platformFlags.desktopApp || !platformFlags.macOS) return
    if (!isDocumentReady) {
      heldDarkMode = dark
      return
    }
    const { theme } = getAppState().settings
    const option = THEME_OPTIONS.find(({ name }) => name === theme)
    if (dark && option && !option.isDark) account.changeSettings({ theme: "dark" })
    if (!dark && theme === "dark") account.changeSettings({ theme: "default" })
  },
}

/** The last step of the start: what the shell asked for meanwhile happens now. */
export function notifyDocumentReady(): void {
  isDocumentReady = true
  if (heldAddress !== undefined) apphooks.navigateToInternalLink(heldAddress)
  if (heldDarkMode !== undefined) apphooks.setDesktopDarkMode(heldDarkMode)
  heldAddress = undefined
  heldDarkMode = undefined
}
