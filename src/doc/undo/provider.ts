import type { Provider } from "../../metal/app"
import { runInOperationBatchSynchronously } from "./batches"
import { undo } from "./undo"

/** The service "undo", for features that reach it by key. */
export interface UndoService {
  undo(): void
  batch: { sync: typeof runInOperationBatchSynchronously }
}

declare module "../../metal/keys" {
  interface Services {
    undo: UndoService
  }
}

const undoProvider: Provider = {
  name: "doc/undo",

  register(app) {
    app.resolver("undo", () => ({ undo: () => void undo(), batch: { sync: runInOperationBatchSynchronously } }))
  },
}

export default undoProvider
