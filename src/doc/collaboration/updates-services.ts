import { hooks } from "../../metal/registries"
import { ServiceContainer } from "../../metal/service-container"
import type { Item } from "../classes/item"
import { isFeatureOn } from "../features/feature"
import type { UserId } from "../model/item-record"
import type { FeatureTime } from "./feature-time"

declare module "../../metal/keys" {
  interface Services {
    "utils:executedByMe": typeof executedByMe
  }
  interface HookValues {
    /** Whether the item's changes are counted, and people can be mentioned in it. */
    "item:can-have-updates": { item: Item }
    "item:can-comment": { item: Item }
    /** The user tried to comment where that isn't allowed. */
    "dialog:on-comment": { item: Item }
  }
  interface HookAnswers {
    "item:can-have-updates": boolean
    "item:can-comment": boolean
    "dialog:on-comment": boolean
  }
}

interface UpdatesServices {
  featureTime: FeatureTime
  "feature:is-enabled": () => boolean
  "item:can-have-updates": (item: Item) => boolean
  /** Counts the item's subtree anew. For whoever changes the answer of "item:can-have-updates". */
  "subtree:count-updates": (item: Item) => void
  /** The name of the shown view in usage events. */
  metricsKey: () => "Mentions" | "Updates" | undefined
  "is:chunk": (item: Item) => boolean
}

interface UpdatesContainer {
  resolve<K extends keyof UpdatesServices>(key: K): UpdatesServices[K]
  maybe<K extends keyof UpdatesServices>(key: K): UpdatesServices[K] | undefined
  resolver<K extends keyof UpdatesServices>(key: K, factory: () => UpdatesServices[K]): void
}

/** What the updates plug-in offers to the other features of collaboration. `ioc` doesn't know these keys. */
export const updatesServices = new ServiceContainer() as unknown as UpdatesContainer

export function isUpdatesEnabled(): boolean {
  return isFeatureOn("update_notifications") || isFeatureOn("experiment_update_notifications")
}

export function canHaveUpdates(item: Item): boolean {
  return hooks("item:can-have-updates", { item }, isFeatureOn("update_notifications"))
}

/** Operations of a tree's owner name no executor. */
export function executedByMe(item: Item, executedBy?: UserId | null): boolean {
  const tree = item.projectTree
  return tree !== undefined && (executedBy ?? tree.ownerId) === tree.userId
}
