import { openExternally } from "./host-bridge"

const ignored = ".js--hostLinkHandlerIgnore, .js--desktopLinkHandlerIgnore"
/** Files that users uploaded: the window saves them. */
const uploads = "/store/file/"

/** Keeps the desktop window on the outline: other pages open in the system's browser. */
export function handleHostLink(event: MouseEvent): void {
  const link = (event.target as Element).closest?.<HTMLAnchorElement>("a[href]")
  if (!link || event.defaultPrevented || link.matches(ignored)) return
  // Links such as "Undelete" have no address of their own, only a handler.
  if (link.getAttribute("href")!.startsWith("#")) return
  if (link.origin === location.origin && link.pathname.startsWith(uploads)) return
  event.preventDefault()
  // The outline's own links are opened by the outline.
  if (link.closest(".page")) return
  openExternally(link.href)
}
