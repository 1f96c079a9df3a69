import type { HostMessenger, HostShell } from "../../host/channels"
import { pageGlobals } from "../platform/page-globals"
import { updateStateAsync } from "../state/store"
import { judgeLinkAddress, parseAddress } from "../util/link-address"

/** The desktop host's side of the bridge. Absent outside the desktop app. */
export function hostMessenger(): HostMessenger | undefined {
  return (globalThis as { hostMessenger?: HostMessenger }).hostMessenger
}

/** Opens an address with the system's program for it. The host judges the address and asks where it must. */
export function openExternally(address: string): void {
  const parsed = parseAddress(address, location.href)
  if (!parsed || judgeLinkAddress(address) === "refuse") return
  const { origin, href } = parsed
  // This page's own address means nothing outside the window. The service answers the same paths.
  const isOwn = href.startsWith(`${origin}/`) && origin === location.origin && pageGlobals.PUBLIC_URL
  const outside = isOwn ? pageGlobals.PUBLIC_URL + href.slice(origin.length).replace(/^\/index\.html/, "/") : href
  ;(globalThis as { hostShell?: HostShell }).hostShell?.openExternal(outside)
}

let isSetUp = false

/** Listens to the host and tells it that the page has started. */
export function setUpDesktopHost(): void {
  const host = hostMessenger()
  if (!host || isSetUp) return
  isSetUp = true
  host.on("log", (_, line) => console.log(line))
  host.on("app-version", (_, version) => console.log(`App version: ${version}`))
  host.on("show-new-version-message", () => void updateStateAsync({ desktopUpdateAvailable: true }))
  document.addEventListener("click", event => {
    if (!(event.target as Element).closest?.(".js--quit-and-install")) return
    event.preventDefault()
    requestQuitAndInstall()
  })
  host.send("app-started")
}

export function setDesktopAlwaysOnTop(on: boolean): void {
  updateStateAsync({ desktopAppAlwaysOnTop: on })
  hostMessenger()?.send(on ? "always-on-top--true" : "always-on-top--false")
}

/** Restarts into the downloaded update. */
export function requestQuitAndInstall(): void {
  hostMessenger()?.send("quit-and-install")
}
