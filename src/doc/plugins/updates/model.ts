import type { Provider } from "../../../metal/app"
import { hooks, reactor } from "../../../metal/registries"
import { collaboration } from "../../../org/ports/collaboration"
import { watchAppState } from "../../../org/state/store"
import { registerCoreDecorator } from "../../classes/core-decorators"
import {
  canHaveUpdates,
  executedByMe,
  type FeatureTs,
  featureTime,
  isUpdatesEnabled,
  mentionParser,
  readStates,
  updatesServices,
} from "../../collaboration"
import { registerOperationType } from "../../operations/operation-types"
import { countSubtree, invalidateCounts, refreshUnreadState, subtreeDeleted, subtreeMoved } from "./counters"
import { UpdatesDecorator, withoutMoveStamps } from "./decorator"
import { registerParticipants } from "./participants"
import { keepReadThroughMove, replaceReadStates, SetReadStateOperationType, startChangeTracking } from "./read-marks"

declare module "../../../org/state/app-state" {
  interface UserSettings {
    /** As they were at the start; `readStates` has the present ones. */
    read_states?: Record<string, FeatureTs>
  }
}

/** All of updates that needs no screen: stamps, participants, read marks and counters. */
const updatesModelProvider: Provider = {
  name: "doc/plugins/updates/model",

  register(app) {
    updatesServices.resolver("featureTime", () => featureTime)
    updatesServices.resolver("feature:is-enabled", () => isUpdatesEnabled)
    updatesServices.resolver("item:can-have-updates", () => canHaveUpdates)
    updatesServices.resolver("subtree:count-updates", () => countSubtree)
    app.resolver("utils:executedByMe", () => executedByMe)
    app.resolver("mention:parser", () => mentionParser)

    registerCoreDecorator(UpdatesDecorator)
    hooks.middleware("move:indent-outdent", withoutMoveStamps)
    hooks.guard("item:can-have-updates")
    registerReadMarks()
    registerCounting()
    registerParticipants()
  },
}

export default updatesModelProvider

function registerReadMarks() {
  registerOperationType(SetReadStateOperationType)
  collaboration.bind({ replaceReadStates })
  hooks.middleware("app:offline:resave-init-data", (data, next) =>
    next({ ...data, settings: { ...data.settings, read_states: Object.fromEntries(readStates) } }),
  )
  reactor.plug({
    reactor: {
      State: { init: ({ state }) => replaceReadStates(state.settings.read_states) },
      App: { init: startChangeTracking },
      ItemOperation: { subtreeMoved: ({ item, from }) => keepReadThroughMove(item, from) },
    },
  })
}

function registerCounting() {
  const countAnew = (_: unknown, next: () => void) => {
    next()
    invalidateCounts()
  }
  hooks.middleware("project-tree:created", countAnew)
  hooks.middleware("project-tree:refresh", countAnew)
  hooks.middleware("operation:make-shared-subtree-placeholder", countAnew)
  // The stored queues were replayed without telling of moves.
  hooks.middleware("app:trees-created", countAnew)
  watchAppState(state => state.settings.features, invalidateCounts)

  reactor.plug({
    reactor: {
      ProjectItem: {
        metadataChanged({ item, executedBy, metadataPatches }) {
          if (!item.isMainDocumentRoot) refreshUnreadState(item, { executedBy })
          else if (metadataPatches.some(({ path }) => path[0] === "searchForChangesAfter")) invalidateCounts()
        },
      },
      ItemOperation: {
        // Completing an item a second time finds the same stamp, and so changes no metadata.
        completed: ({ item, executedBy }) => refreshUnreadState(item, { executedBy }),
        subtreeCreated: ({ item }) => countSubtree(item),
        subtreeUndeleted: ({ item }) => countSubtree(item),
        subtreeDeleted: ({ item }) => subtreeDeleted(item),
        subtreeMoved: ({ item, to }) => subtreeMoved(item, to !== undefined),
      },
    },
  })
}
