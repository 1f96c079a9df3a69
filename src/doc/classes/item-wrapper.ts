/*
 * Stands between other code and the typed item, and decides for a behaviour operation whether the
 * decorator chain has to see it. The kinds of decorators are fixed at construction, while the
 * chain is made at its first use, so an item whose decorators are all lazy can do without one.
 * Answers that lead back to the same item come as the wrapper, which keeps callers from slipping
 * past the decorators.
 */
import { reportFailure } from "../../metal/guard"
import { type BehaviourOperation, type DecoratorKind, decoratorKindsFor } from "./core-decorators"
import { callGuarded, DecoratorChain, passThroughOperate } from "./decorator-chain"
import type { Item } from "./item"
import { ItemForwarder } from "./item-forwarder"
import { isMirror } from "./mirrors/is-mirror"

const none: readonly DecoratorKind[] = []

/** An item as trees hold it and all other code uses it: behaviour operations pass through the features' decorators. */
export class ItemWrapper extends ItemForwarder {
  private readonly kinds: readonly DecoratorKind[]
  private chain?: DecoratorChain

  constructor(item: Item) {
    super(item)
    // A mirror gets no decorators of its own: `featured` asks the item that it shows.
    this.kinds = isMirror(item) ? none : decoratorKindsFor(item)
    for (let index = 0; index < this.kinds.length; index++) {
      if (!this.kinds[index]!.create.lazy) this.decorators.decorator(index)
    }
  }

  private get decorators(): DecoratorChain {
    this.chain ??= new DecoratorChain(this.item, this.kinds)
    return this.chain
  }

  override toDestination(): Item {
    const destination = this.item.toDestination()
    return destination.id === this.item.id ? this : destination.toDestination()
  }

  override toSource(): Item {
    const source = this.item.toSource()
    return source.id === this.item.id ? this : source.toSource()
  }

  override toViewable(): Item {
    const viewable = this.item.toViewable()
    return viewable.id === this.item.id ? this : viewable.toViewable()
  }

  override featured(featureId: string): any {
    const destination = this.item.toDestination()
    return destination.id === this.item.id ? this.decorators.featured(featureId) : destination.featured(featureId)
  }

  override featuredOrThrow(featureId: string): any {
    const decorator = this.featured(featureId)
    if (!decorator) throw new Error(`${featureId} decorator hasn't been found in the chain`)
    return decorator
  }

  operate(operation: BehaviourOperation, args: readonly unknown[]): any {
    const { kinds, item } = this
    if (!kinds.length) return (item as any)[operation](...args)
    for (let index = 0; index < kinds.length; index++) {
      const { operations, create } = kinds[index]!
      if (operations && !operations.has(operation)) continue
      try {
        // `isIdle` speaks for a new instance alone, so it isn't asked once one is made. A class
        // without it counts as busy.
        if (!this.chain?.isMade(index) && create.isIdle?.(item, operation)) continue
      } catch (error) {
        // A failing `isIdle` doesn't stop the operation, which then goes through the chain as if
        // the decorator were busy.
        reportFailure(create, "item decorators", error)
      }
      // The chain is entered at the last kind, whichever one was found busy.
      return this.decorators.callInFirstAvailableInstance(kinds.length - 1, operation, args)
    }
    // No decorator has anything to do, so none is made: most operations are called on every item of the outline.
    return callGuarded(item, operation, args)
  }
}

passThroughOperate(ItemWrapper.prototype)
