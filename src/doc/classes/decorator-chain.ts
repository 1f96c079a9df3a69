import { reportFailure } from "../../metal/guard"
import { reportLog } from "../../org/errors/report"
import { type BehaviourOperation, behaviourOperations, type DecoratorKind, learnFrom } from "./core-decorators"
import type { Item, ItemDecorator } from "./item"
import { ItemForwarder } from "./item-forwarder"

/** One feature's fault must not keep the others from doing their part: the caller gets nothing, the log the failure. */
export function callGuarded(
  target: Item | ItemDecorator,
  operation: BehaviourOperation,
  args: readonly unknown[],
): any {
  try {
    return (target as any)[operation](...args)
  } catch (error) {
    console.error(`couldn't find appropriate instance for the method ${operation}`)
    console.error(error)
    reportLog(error)
  }
}

/** One item's decorators. Those that may wait are made when one of their operations is called. */
export class DecoratorChain {
  /** Null where the constructor threw: this item does without that feature. */
  private readonly instances: (ItemDecorator | null | undefined)[]

  constructor(
    readonly item: Item,
    private readonly kinds: readonly DecoratorKind[],
  ) {
    this.instances = new Array(kinds.length).fill(undefined)
  }

  /** Runs the operation of the last decorator up to `place` that has it, else the item's own. */
  callInFirstAvailableInstance(place: number, operation: BehaviourOperation, args: readonly unknown[]): any {
    for (let index = place; index >= 0; index--) {
      const operations = this.kinds[index]!.operations ?? this.learn(index)
      const decorator = operations?.has(operation) && this.decorator(index)
      if (decorator) return callGuarded(decorator, operation, args)
    }
    return callGuarded(this.item, operation, args)
  }

  featured(featureId: string): ItemDecorator | undefined {
    for (let index = 0; index < this.kinds.length; index++) {
      const kind = this.kinds[index]!
      if (!kind.operations) this.learn(index)
      if (kind.featureId === featureId) return this.decorator(index) ?? undefined
    }
    return undefined
  }

  isMade(index: number): boolean {
    return this.instances[index] !== undefined
  }

  decorator(index: number): ItemDecorator | null {
    const made = this.instances[index]
    if (made !== undefined) return made
    const { create } = this.kinds[index]!
    let decorator: ItemDecorator | null = null
    try {
      decorator = new create(this.item)
    } catch (error) {
      reportFailure(create, "item decorators", error)
    }
    this.instances[index] = decorator
    if (decorator && index > 0) decorator.item = new DecoratorChainLink(this, index - 1)
    return decorator
  }

  private learn(index: number): ReadonlySet<string> | undefined {
    const kind = this.kinds[index]!
    const decorator = this.decorator(index)
    if (decorator) learnFrom(kind, decorator)
    return kind.operations
  }
}

/** What a decorator holds as its item: the decorators registered before it, and the item within. */
class DecoratorChainLink extends ItemForwarder {
  readonly featureId = ""

  constructor(
    private readonly chain: DecoratorChain,
    private readonly instanceIndex: number,
  ) {
    super(chain.item)
  }

  operate(operation: BehaviourOperation, args: readonly unknown[]): any {
    return this.chain.callInFirstAvailableInstance(this.instanceIndex, operation, args)
  }
}

/** Sends a class's behaviour operations through its `operate`. */
export function passThroughOperate(prototype: { operate(operation: BehaviourOperation, args: unknown[]): any }): void {
  for (const operation of behaviourOperations) {
    Object.defineProperty(prototype, operation, {
      value(this: typeof prototype, ...args: unknown[]) {
        return this.operate(operation, args)
      },
    })
  }
}

passThroughOperate(DecoratorChainLink.prototype)
