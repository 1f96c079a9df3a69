import { hashToLocation, leadsIntoOutline } from "../../../doc/commands/location"
import { onClickOrTap } from "../../../doc/screen/pointer/tap"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { LinkValue } from "../../../doc/text/kinds/link"
import { reactor } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage } from "../../../org/platform/page-globals"
import { blurFocusedContentOrInput } from "../../content/focused-content"
import { Editor } from "../../core"
import { Hyperlink, openOutside } from "./hyperlink"
import { LinkPopup } from "./link-popup"
import { LinkSpan } from "./link-span"

export const LINK = ".contentLink"

const linkAt = (event: Event) => (event.target as Element).closest?.<HTMLAnchorElement>(LINK)
const addressOf = (element: Element) => element.getAttribute("href") ?? ""

/** Links open at a click, also while their text is being edited. */
export function installLinkClicks(): void {
  onClickOrTap(LINK, {
    event(event) {
      event.preventDefault()
      event.stopPropagation()
      clickLink(this, event as MouseEvent)
    },
  })
  // Before the page hears of it: a press on a link neither places the caret nor begins a selection.
  document.addEventListener("mousedown", swallowPress, { capture: true })
  document.addEventListener("auxclick", event => {
    const link = event.button === 1 ? linkAt(event) : undefined
    if (!link) return
    event.preventDefault()
    openOutside(addressOf(link))
  })
}

function swallowPress(event: MouseEvent) {
  if (event.button === 2 || !linkAt(event)) return
  event.preventDefault()
  event.stopPropagation()
}

function clickLink(element: HTMLElement, { ctrlKey, metaKey }: MouseEvent) {
  const link = new Hyperlink(addressOf(element))
  const editor = Editor.fromNode(element)
  if (editor?.writable && isBroken(link.href)) {
    const onAction = () => unlink(editor, link.href)
    reactor.fire("messages:notice", "warning", { text: "This link is broken.", actionName: "Unlink", onAction })
    return
  }
  if (link.special) {
    link.open()
    return
  }
  // Fingers don't hover: a tap on a link in the text being edited edits the link.
  const edits = platformFlags.mobileLayout && editor?.focused && editor.writable
  if (edits) LinkSpan.fromNode(element, span => LinkPopup.instance().openGently({ for: span }))
  // Elsewhere the caret stays: Back, or closing the window that opens, leads to where the user wrote.
  if (platformFlags.mobileLayout) blurFocusedContentOrInput()
  if (!edits) link.open(ctrlKey || metaKey)
}

/** It leads into the outline, to an item that isn't there. */
function isBroken(address: string): boolean {
  if (!address.includes("#") || !leadsIntoOutline(address)) return false
  const { pathname, hash } = new URL(address, location.href)
  // A shared list's page and the user's own outline don't know each other's items.
  if (pathname !== (isLinkPage() ? location.pathname : "/")) return false
  const place = hashToLocation(hash, true)
  return place.empty || !place.isValid()
}

/** Takes the link away and leaves its text, wherever that stands by now. */
function unlink(editor: Editor, address: string) {
  if (!editor.root?.isConnected) return
  editor.update(text => {
    for (const { start, end, value } of text.spans.allOf(AttributeType.Link)) {
      if ((value as LinkValue).href === address) text.string.removeAttribute(start, end, AttributeType.Link)
    }
    return text
  })
}
