import type { Provider } from "../../metal/app"
import { cssClass } from "../kit/style/css-class"
import { platformFlags } from "../platform/flags"
import { Platform } from "../platform/ports"
import { localStore } from "../storage/local-store"
import { BrowserFiles } from "./browser-files"

const WATCH_INTERVAL = 300

/** The ports as a web browser fills them. */
const webPlatformProvider: Provider = {
  name: "org/host/web-platform",

  register(app) {
    app.resolver("storage", () => localStore)
    Platform.browser = { open: openPopup }
    Platform.scroll = { disable: () => lockScroll(true), enable: () => lockScroll(false) }
    Platform.files = new BrowserFiles()
    if (!platformFlags.mobileLayout) keepRoomForScrollBar()
  },
}

export default webPlatformProvider

/**
 * Sets what keeps the place of the page's scroll bar while there is none. Else the page would jump sideways whenever one
 * comes or goes, as at every dialog. To be used where 100% is the page's width, which is 100vw less the bar.
 */
function keepRoomForScrollBar() {
  const probe = document.createElement("div")
  // As wide as the themes make it. Some browsers draw their own, or none that takes room.
  probe.className = cssClass({ position: "absolute", overflowY: "scroll", "&::-webkit-scrollbar": { width: 8 } })
  document.body.append(probe)
  const width = probe.offsetWidth - probe.clientWidth
  probe.remove()
  document.documentElement.style.setProperty("--scroll-bar-room", `calc(${width}px - (100vw - 100%))`)
}

function lockScroll(locked: boolean) {
  document.body.style.overflow = locked ? "hidden" : ""
}

function openPopup(address: string, { onClose }: { onClose?: () => void } = {}) {
  const popup = window.open(address, "_blank", "width=900,height=700")
  if (!popup || !onClose) return
  // A page of another site fires no events here, but every window tells whether it is closed.
  const watch = setInterval(() => {
    if (!popup.closed) return
    clearInterval(watch)
    onClose()
  }, WATCH_INTERVAL)
}
