import type { Provider } from "../../metal/app"
import { getMainProjectTree } from "../lookups/open-trees"
import { changeOutline } from "../undo/change-outline"

/** The user's named values in the metadata of the main root: they travel with the outline to every device. */
export class UserStorageSync {
  async set(values: Record<string, unknown>): Promise<void> {
    // On the page of a link the root is somebody else's item.
    if (getMainProjectTree().isShared()) return
    const root = getMainProjectTree().getRootProject()
    // An edit for each: one that holds a list is refused as a whole.
    const setEach = () => {
      for (const [key, value] of Object.entries(values))
        root.setMetadata(metadata => Object.assign(metadata, { [key]: value }))
    }
    changeOutline(setEach, { undoStep: "none" })
  }

  /** Copies of the values that are set; the other keys are absent. */
  async get(keys: string[]): Promise<Record<string, any>> {
    if (getMainProjectTree().isShared()) return {}
    const metadata = getMainProjectTree().getRootProject().metadata.toJSON()
    const found = keys.filter(key => metadata[key] !== undefined)
    return Object.fromEntries(found.map(key => [key, JSON.parse(JSON.stringify(metadata[key]))]))
  }
}

declare module "../../metal/keys" {
  interface Services {
    "user.storage-sync": UserStorageSync
  }
}

const userStorageSyncProvider: Provider = {
  register(app) {
    app.resolver("user.storage-sync", () => new UserStorageSync())
  },
}

export default userStorageSyncProvider
