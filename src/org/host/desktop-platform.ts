import type { Provider } from "../../metal/app"
import { platformFlags } from "../platform/flags"
import { pageGlobals } from "../platform/page-globals"
import { Platform } from "../platform/ports"
import { BUILD_COMMIT } from "../util/build"
import { BrowserFiles } from "./browser-files"
import { hostMessenger, openExternally } from "./host-bridge"
import { handleHostLink } from "./host-links"

/** Replaces what the desktop host does better than a browser. It stands after the web platform for this reason. */
const desktopPlatformProvider: Provider = {
  name: "org/host/desktop-platform",

  register() {
    pageGlobals.SOURCE_VERSION = BUILD_COMMIT
    pageGlobals.APPCACHE_ID = BUILD_COMMIT
    if (!platformFlags.desktopApp) return
    Platform.browser = { open: address => openExternally(address) }
    Platform.files = new DesktopFiles()
    document.addEventListener("click", handleHostLink)
  },
}

export default desktopPlatformProvider

/** Saves texts through the host, which asks where to. */
export class DesktopFiles extends BrowserFiles {
  override saveText(text: string, name: string): void {
    hostMessenger()?.send("download-string-as-file", text, name)
  }
}
