/*
 * Lets the user notify the people mentioned in an item, from the slash menu, a bell beside the
 * name or, in the mobile layout, the item menu. All three lead to one notifier, which gathers the
 * user ids, has the push client post the message and then notes the time in the item's metadata.
 * The bell's icon and label are drawn from that note.
 */
import type { Provider } from "../../../metal/app"
import { ioc, uiDecorators } from "../../../metal/registries"
import { ajax } from "../../../org/envoy"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { platformFlags } from "../../../org/platform/flags"
import { view } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { shownName } from "../../classes/shown-text"
import { mentionParser } from "../../collaboration"
import { isFeatureOn } from "../../features/feature"
import { HoverButton } from "../../ui/item/hover-buttons"
import { changeOutline } from "../../undo/change-outline"

/**
 * Merged into the item's metadata type, so that reading and writing this key is type-checked.
 */
declare module "../../classes/item" {
  interface Metadata {
    /** `pushedAt`: when the mentioned people were last notified, in milliseconds since 1970. */
    "push-people"?: { pushedAt?: number }
  }
}

declare module "../../../metal/keys" {
  interface Services {
    push: PushClient
    "push-people": PeopleNotifier
  }
}

/** "Notify people": has the service send a message to everybody who is mentioned in an item or below it. */
const pushPeopleProvider: Provider = {
  name: "doc/plugins/push-people",

  register(app) {
    app.resolver("push", () => new PushClient())
    app.resolver("push-people", () => new PeopleNotifier())
    app.resolver("slash.commands:push-people", () => ({
      group: "Actions",
      label: "Notify people",
      icon: "bell",
      available: item => item !== undefined && isOffered(item),
      execute: ({ items: [item] }) => notify(item),
    }))
    // Adds to the shared `buttons` array in place and then calls `next()` without arguments,
    // whereas the menu decorator below hands on a new props object.
    uiDecorators.decorate("item:name:hoverButtons", ({ item, buttons }, next) => {
      if (isOffered(item)) buttons.push(() => drawBell(item))
      return next()
    })
    uiDecorators.decorate("item:menu:elements", (props, next) => {
      const { item, elements } = props
      if (!platformFlags.mobileLayout || !isOffered(item)) return next()
      const entry = { icon: bellOf(item), label: "Notify people", action: () => notify(item) }
      return next({ ...props, elements: [...elements, entry] })
    })
  },
}

export default pushPeopleProvider

export interface PushRequest {
  /** User ids. */
  send_to: string[]
  title: string
  body: string
}

export class PushClient {
  readonly CACHED_TOKEN_KEY_NAME = "token"

  /**
   * A failed request rejects, and `PeopleNotifier.push` relies on that to tell the user.
   */
  async send(request: PushRequest): Promise<void> {
    // The Blob carries the JSON media type along with the text.
    const body = new Blob([JSON.stringify(request)], { type: "application/json" })
    await ajax("/push/send/", { method: "POST", body })
  }

  /**
   * Rejects only for an empty token. A failed request is logged and the promise still resolves, so
   * callers can't tell from it whether the token was stored.
   */
  async storeDeviceToken(token: string): Promise<void> {
    if (!token) throw new Error("Token cannot be empty")
    try {
      await ajax("/push/devices/", { method: "POST", body: new URLSearchParams({ device_token: token }) })
      console.log("Device is stored successfully")
    } catch (error) {
      console.error(error)
    }
  }
}

/**
 * Either an item or an object that holds one. `itemOf` tells them apart by the "identity"
 * property.
 */
type Target = Item | { item: Item }

export class PeopleNotifier {
  /**
   * Typed text is saved before anything is read, so that a mention or name just written is part of
   * the message. Both outcomes end in a notice, and a failed request doesn't reach the caller as
   * an error.
   */
  async push(target: Target): Promise<void> {
    view.saveEditingContent()
    const item = itemOf(target)
    const { fullName, email } = getAppState().user
    // Taken before the wait, because afterwards the item can be looked up again only through its
    // reference.
    const { projectReference } = item
    try {
      await ioc("push").send({
        send_to: mentionParser.fromTree(item).map(({ id }) => id),
        title: `${fullName || `@${email.split("@")[0]}`} mentioned you.`,
        body: `${shownName(item)} ${item.fullUrl}`,
      })
    } catch {
      ioc("messages").failure(notice("ban", "The notification wasn't sent. Please try again."), 5000)
      return
    }
    // Meanwhile the item may have been deleted, or replaced by a fresh copy.
    const current = projectReference.getItem()
    // An item that is gone or read-only gets no note of the time. The message has been sent all
    // the same, so success is reported in either case.
    if (current && !current.childrenAreInReadOnlyTree) {
      changeOutline(() => current.setMetadata(metadata => void (metadata["push-people"] = { pushedAt: Date.now() })))
    }
    ioc("messages").success(notice("check-circle", "Notification sent"), 5000)
  }

  /**
   * Looks at the original, as `push` does, so a mirror and its original show the same bell. A
   * missing time counts as not pushed.
   */
  pushed(target: Target): boolean {
    return Boolean(itemOf(target).metadata["push-people"]?.pushedAt)
  }
}

/** The original: the others can't open the address of a mirror in the user's own outline. */
const itemOf = (target: Target) => ("identity" in target ? target : target.item).toDestination()

const isOffered = (item: Item) =>
  isFeatureOn("push-people") && !platformFlags.desktopApp && mentionParser.fromItem(item).length > 0

/**
 * `void` drops the promise on purpose: `push` reports a failed request itself.
 */
const notify = (item: Item) => void ioc("push-people").push(item)

const bellOf = (item: Item): IconName => (ioc("push-people").pushed(item) ? "bell-on" : "bell")

const notice = (icon: IconName, text: string) => (
  <>
    <Icon icon={icon} /> {text}
  </>
)

/**
 * The key tells React this button from the others in its list.
 */
function drawBell(item: Item) {
  const label = ioc("push-people").pushed(item) ? "All people have been notified" : "Notify all people mentioned"
  return (
    <HoverButton key="push-people" label={label} onClick={() => notify(item)}>
      <Icon icon={bellOf(item)} />
    </HoverButton>
  )
}
