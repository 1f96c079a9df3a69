import { addressToStore, navigateToInternalLink } from "../../../doc/commands/location"
import { hooks, ioc } from "../../../metal/registries"
import { openExternally } from "../../../org/host/host-bridge"
import { ConfirmBox } from "../../../org/kit/controls/confirm-box"
import { platformFlags } from "../../../org/platform/flags"
import { isUrl } from "../../../org/text/find-urls"
import { judgeLinkAddress } from "../../../org/util/link-address"

declare module "../../../metal/keys" {
  interface HookValues {
    /** An address is opened outside the page. */
    "link:open": { link: Hyperlink }
  }
}

/** One address, which may name an item of the outline. */
export class Hyperlink {
  static readonly test = isUrl

  static open(address: string, forceExternal = false): void {
    new Hyperlink(address).open(forceExternal)
  }

  constructor(readonly href: string) {}

  get isTel(): boolean {
    return this.href.startsWith("tel:")
  }

  get isMail(): boolean {
    return this.href.startsWith("mailto:")
  }

  /** Belongs to another program than the browser. */
  get special(): boolean {
    return this.isTel || this.isMail
  }

  /** Zooms into the item that the address names; any other address leaves the page. */
  open(forceExternal = false): void {
    if (!forceExternal && navigateToInternalLink(this.href)) return
    hooks("link:open", { link: this }, () => openOutside(this.href))
  }
}

/** Hands the address to the system. One whose scheme may start any program is opened only after a look at it. */
export function openOutside(href: string): void {
  // An item's link may name a host at which Plorin no longer answers.
  const address = addressToStore(href)
  // The desktop's host judges by the same rule, and asks the question itself.
  if (platformFlags.desktopApp) {
    openExternally(address)
    return
  }
  const open = () => void window.open(address, "_blank", "noopener,noreferrer")
  const verdict = judgeLinkAddress(address)
  if (verdict === "open") open()
  if (verdict !== "ask") return
  const dialogs = ioc("dialogs")
  dialogs.show(
    <ConfirmBox
      title="Open this link?"
      bodyText={<span style={{ overflowWrap: "anywhere" }}>{address}</span>}
      confirmButtonText="Open"
      onConfirm={() => {
        dialogs.hide()
        open()
      }}
      onClose={() => dialogs.hide()}
    />,
  )
}
