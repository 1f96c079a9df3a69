import type { HookAnswers, HookDefault, HookName, HookValues, ReactorEvents } from "../../../metal/keys"
import { hooks, reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import type { Item } from "../../classes/item"
import type { UserId } from "../../model/item-record"
import type { ProjectTree } from "../../trees/project-tree"
import type { Operation, OperationData } from "../types"

interface Executed {
  item: Item
  executedBy: UserId | null
}

declare module "../../../metal/keys" {
  interface ReactorEvents {
    "ItemOperation/batchApplied": Record<never, never>
    "ItemOperation/edited": Executed & { data: OperationData["edit"] }
    "ItemOperation/subtreeCreated": Executed
    "ItemOperation/completed": { item: Item; value: boolean; executedBy?: UserId | null }
    "ItemOperation/subtreeDeleted": Executed
    "ItemOperation/subtreeUndeleted": Executed
    /** `to` is missing when the items left the tree. */
    "ItemOperation/subtreeMoved": Executed & { from: Item; to?: Item }
    "ItemOperation/moved": { item: Item; executedBy?: UserId | null }
    /** A merge has brought these. The page's `own` ones are among them when the answer to their push was lost. */
    "ItemOperation/merged": { tree: ProjectTree; operations: readonly Operation[]; own?: readonly Operation[] }
  }
  interface HookValues {
    "operation:subtree:create": { subtree: Item; executedBy: UserId | null }
    "operation:unshare": { item: Item }
    "operation:make-shared-subtree-placeholder": { placeholder: Item }
    "project-tree:refresh": { projectTree: ProjectTree; treeInfo: { sharedData?: Record<string, any> } }
  }
}

type Verb = keyof ReactorEvents & `ItemOperation/${string}` extends `ItemOperation/${infer V}` ? V : never

/**
 * Runs code of features. The tree has already changed when they hear of an operation, so a feature that fails must not
 * make the operation fail: it would leave the queue, and the user's words with it.
 */
export function guarded(action: () => void): void {
  try {
    action()
  } catch (error) {
    reportLog(error)
  }
}

export function fire<V extends Verb>(verb: V, payload: ReactorEvents[`ItemOperation/${V}`]): void {
  guarded(() => (reactor.fire as any)("ItemOperation", verb, payload))
}

export function runHook<K extends Exclude<HookName, keyof HookAnswers>>(name: K, value: HookValues[K]): void {
  guarded(() => hooks(name, value, undefined as HookDefault<K>))
}
