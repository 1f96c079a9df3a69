import type { Provider } from "../../metal/app"
import { platformFlags } from "../../org/platform/flags"
import { shell } from "../../org/ports/shell"
import { type PhoneShellPort, phoneShell, touchLayout } from "../../org/ports/touch"
import { watchRender } from "../../org/state/render-watchers"
import { followAndroidKeyboards } from "./android-keyboards"
import { followNoteFocus, installExpandedNoteCloser } from "./expanded-note"
import { MobileLayout, putMobileGlobalStyles } from "./mobile-layout"
import { mobileMoreMenuPlugin } from "./more-menu"
import { openSheet } from "./sheets"
import { followEditing, maybeDismissKeyboard, scrollCursorIntoViewIfNeeded } from "./soft-keyboard"
import { TwoSlotPage } from "./two-slot-page"

/** The touch layout: bars and sheets in place of header and menus, swipes, and the soft keyboard. */
const mobileProvider: Provider = {
  name: "doc/mobile",
  provide: () => [mobileMoreMenuPlugin],

  register(app) {
    app.resolver("mobile:layout", () => MobileLayout)
    app.resolver("mobile:page", () => TwoSlotPage)
    shell.bind({ openSheet })
    touchLayout.bind({ scrollCursorIntoViewIfNeeded, maybeDismissKeyboard })
    phoneShell.bind((globalThis as { phoneShell?: Partial<PhoneShellPort> }).phoneShell ?? {})
    watchRender(putMobileGlobalStyles, (_, theme) => [theme])
    followEditing()
    followNoteFocus()
    installExpandedNoteCloser()
    if (platformFlags.android) followAndroidKeyboards()
    if (platformFlags.iOS) fitViewport()
  },
}

export default mobileProvider

/**
 * Safari enlarges the page when small text takes the focus. The limit stops only that: there, unlike on Android, pinching
 * goes on. The screen's notch and corners are left out by Safari itself, but in an app by the page.
 */
function fitViewport() {
  const viewport = document.querySelector<HTMLMetaElement>("meta[name=viewport]")
  if (viewport) viewport.content += `, maximum-scale=1${platformFlags.nativeIOS ? ", viewport-fit=cover" : ""}`
}
