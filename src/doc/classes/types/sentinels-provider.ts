import type { Provider } from "../../../metal/app"
import { SilentEventEmitter } from "../../../metal/event-emitter"
import type { Item } from "../item"
import { itemFactory } from "../item-factory"
import { ItemWrapper } from "../item-wrapper"
import { DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT, DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"

/** Makes full items of the two records that stand for missing ones. */
const sentinelsProvider: Provider = {
  name: "doc/sentinel-items",
  register() {
    complete(DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT)
    complete(DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT)
  },
}

export default sentinelsProvider

function complete(sentinel: Item): void {
  const wrapper = itemFactory.create(itemFactory.defaultClass, { ...sentinel })
  // Mirrors listen to what they show, and nothing would ever take their listeners off these two items.
  wrapper.identity.events = new SilentEventEmitter()
  Object.assign(sentinel, wrapper)
  Object.setPrototypeOf(sentinel, ItemWrapper.prototype)
}
