import type { Provider } from "../../metal/app"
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
  },
}

export default webPlatformProvider

function lockScroll(locked: boolean) {
  const { documentElement: root, body } = document
  // The page would jump sideways into the room of the scroll bar that goes.
  if (locked && body.style.overflow !== "hidden") {
    body.style.setProperty("--scroll-bar-room", `${innerWidth - root.clientWidth}px`)
  } else if (!locked) body.style.removeProperty("--scroll-bar-room")
  body.style.overflow = locked ? "hidden" : ""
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
