import type { Provider } from "../../../metal/app"
import { SilentEventEmitter } from "../../../metal/event-emitter"
import type { Item } from "../item"
import { itemFactory } from "../item-factory"
import { ItemWrapper } from "../item-wrapper"
import { DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT, DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"

const sentinelsProvider: Provider = { name: "doc/sentinel-items", register: completeSentinels }

export default sentinelsProvider

/** Makes full items of the two records that stand for missing ones. */
function completeSentinels(): void {
  complete(DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT)
  complete(DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT)
}

function complete(sentinel: Item): void {
  const wrapper = itemFactory.create(itemFactory.defaultClass, { ...sentinel })
  // Mirrors listen to what they show, and nothing would ever take their listeners off these two items.
  wrapper.identity.events = new SilentEventEmitter()
  Object.assign(sentinel, wrapper)
  Object.setPrototypeOf(sentinel, ItemWrapper.prototype)
}
