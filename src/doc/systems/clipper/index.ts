import { createElement } from "react"
import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { ActionMessageBanner, MessageType, showMessageComponent } from "../../../org/messages"
import { account } from "../../../org/ports/account"
import { getAppState } from "../../../org/state/store"
import { parseAddress } from "../../../org/util/link-address"
import { getCurrentLocation } from "../../commands/location"
import { ContentText } from "../../text/content-text"
import { dropForbiddenCharacters, escapeMarkupAttribute, escapeMarkupText } from "../../text/markup/escape-text"
import { changeOutline } from "../../undo/change-outline"

/** As the page of a browser extension: puts a link to the tab that the user looks at into the outline. */
const clipperProvider: Provider = {
  name: "doc/systems/clipper",

  register() {
    account.bind({ isInBrowserExtension, listenForClipRequests })
    reactor.plug({ active: isInBrowserExtension, reactor: { App: { start: () => offerClip().catch(reportLog) } } })
  },
}

export default clipperProvider

/** What the page uses of the browser's messaging for extensions. */
export interface ExtensionRuntime {
  id: string
  onMessage: { addListener(listener: (message: { type?: string } | null, sender: { id?: string }) => void): void }
  sendMessage(message: { type: string }, onReply: (reply: TabReply | undefined) => void): void
}

export interface TabReply {
  tabInfo: { url?: string; title?: string; pendingUrl?: string }
  selectedText?: string
}

/** Read once: navigating writes addresses without a query. */
const startQuery = globalThis.location?.search ?? ""

export function isInBrowserExtension(): boolean {
  return startQuery.includes("chrome_extension")
}

export function listenForClipRequests(): void {
  const runtime = extensionRuntime()
  runtime?.onMessage?.addListener((message, sender) => {
    if (message?.type === "clip_here" && sender.id === runtime.id) clipCurrentTab().catch(reportLog)
  })
}

async function offerClip() {
  const tab = await getCurrentTabInfo()
  if (!tab) return
  const action = () => void clipCurrentTab().catch(reportLog)
  showMessageComponent(MessageType.ClipHere, () =>
    createElement(ActionMessageBanner, { message: tab.title, actionMessage: "Clip here!", action }),
  )
}

export async function clipCurrentTab(): Promise<void> {
  if (!isInBrowserExtension()) return
  const tab = await getCurrentTabInfo()
  if (tab) clipIntoOutline(tab.link, tab.content)
}

/** Nothing when the tab shows no web page: its address could start a script or a program. */
export async function getCurrentTabInfo(): Promise<{ title: string; link: string; content: string } | undefined> {
  const runtime = extensionRuntime()
  if (!runtime) throw new Error("no chrome runtime present. Is it an extension?")
  const reply = await new Promise<TabReply | undefined>(resolve =>
    runtime.sendMessage({ type: "get_current_tab_info" }, resolve),
  )
  const { url, pendingUrl, title = "" } = reply?.tabInfo ?? {}
  const address = url || pendingUrl || ""
  const parsed = /^https?:/i.test(address) && parseAddress(address)
  if (!parsed) return undefined
  const host = parsed.hostname.replace(/^www\./, "")
  const link = `<a href="${escapeMarkupAttribute(address)}">${asMarkup(`${title} - ${host}`)}</a>`
  return { title, link, content: reply?.selectedText ?? "" }
}

/** Appends the link to the item that last had the caret, or else makes it the first item of the page. */
export function clipIntoOutline(link: string, selectedText: string): void {
  changeOutline(() => {
    // It may have been deleted since.
    const focused = getAppState().mostRecentlyFocusedItem?.projectReference.getItem()
    if (focused && !focused.isReadOnly()) {
      focused.applyLocalEdit(focused.nameContentText.concatenate(ContentText.fromString(link)).getText(), null, [], [])
      if (selectedText) focused.createUnder([{ nm: asMarkup(`"${selectedText}"`) }], 0)
      return
    }
    const page = getCurrentLocation()?.toItem()
    if (!page || page.childrenAreInReadOnlyTree) return
    page.createUnder([{ nm: link, isExpanded: true, ch: selectedText ? [{ nm: asMarkup(selectedText) }] : [] }], 0)
  })
}

const asMarkup = (text: string) => escapeMarkupText(dropForbiddenCharacters(text))

function extensionRuntime(): ExtensionRuntime | undefined {
  return (globalThis as { chrome?: { runtime?: ExtensionRuntime } }).chrome?.runtime
}
