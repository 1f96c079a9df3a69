/*
 * Offers undo and batching by key, and passes on what merges bring, so that undo can later spare
 * what others have changed.
 */
import type { Provider } from "../../metal/app"
import { reactor } from "../../metal/registries"
import { changeOutline } from "./change-outline"
import { noteChangesFromElsewhere } from "./from-elsewhere"
import { undo } from "./undo"

/** The service "undo", for scripts and plug-ins that reach it by key. */
export interface UndoService {
  undo(): void
  /**
   * The action must finish at once: what it changes after it has returned may fall outside the
   * step.
   */
  batch: { sync<T>(action: () => T): T }
}

declare module "../../metal/keys" {
  interface Services {
    undo: UndoService
  }
}

const undoProvider: Provider = {
  name: "doc/undo",

  register(app) {
    app.resolver("undo", () => ({
      undo: () => void undo(),
      batch: { sync: (action: () => any) => changeOutline(action) },
    }))
    reactor.plug({
      reactor: {
        ItemOperation: { merged: ({ tree, operations, own }) => noteChangesFromElsewhere(tree, operations, own) },
      },
    })
  },
}

export default undoProvider
