import { reportFailure } from "../../metal/guard"
import type { Item, ItemDecorator, ItemDecoratorClass } from "./item"

/** A registered decorator class, with what its first instance showed: its feature id and its operations. */
export interface DecoratorKind {
  readonly create: ItemDecoratorClass
  featureId?: string
  operations?: ReadonlySet<string>
}

const registered: DecoratorKind[] = []

/** Lists of kinds by a bit mask of their places in `registered`, so that items with the same decorators share one. */
const combinations = new Map<number, readonly DecoratorKind[]>()

/** Adds behaviour to every item that is made from now on. */
export function registerCoreDecorator(decorator: ItemDecoratorClass): void {
  registered.push({ create: decorator })
}

export function getRegisteredCoreDecorators(): ItemDecoratorClass[] {
  return registered.map(kind => kind.create)
}

/** The kinds that accept the item, in the order in which they were registered. */
export function decoratorKindsFor(item: Item): readonly DecoratorKind[] {
  let key = 0
  for (let place = 0, bit = 1; place < registered.length; place++, bit *= 2) {
    const { create } = registered[place]!
    try {
      if (!create.matches || create.matches(item)) key += bit
    } catch (error) {
      reportFailure(create, "item decorators", error)
    }
  }
  let kinds = combinations.get(key)
  if (!kinds) {
    kinds = registered.filter((_, place) => Math.floor(key / 2 ** place) % 2)
    combinations.set(key, kinds)
  }
  return kinds
}

export function learnFrom(kind: DecoratorKind, decorator: ItemDecorator): void {
  kind.featureId = decorator.featureId
  kind.operations = new Set(behaviourOperations.filter(operation => operation in decorator))
}

/** The operations that pass through the decorators. */
export const behaviourOperations = [
  "afterCreate",
  "afterUndelete",
  "undelete",
  "isDeletable",
  "applyLocalDelete",
  "applyLocalEdit",
  "applyLocalShare",
  "beforeDelete",
  "copyProjectTree",
  "createUnder",
  "duplicateProjectTree",
  "duplicateUnder",
  "isDisplayable",
  "isDuplicable",
  "isSearchable",
  "mirrorProjectTree",
  "mirrorUnder",
  "canMoveTo",
  "canMoveUnder",
  "moveUnder",
  "toPastable",
  "isMirror",
  "pasteUnder",
  "undeleteUnder",
  "applyLocalComplete",
  "applyLocalUncomplete",
  "applyLocalUnshare",
  "isReadOnly",
  "shape",
] as const

export type BehaviourOperation = (typeof behaviourOperations)[number]
