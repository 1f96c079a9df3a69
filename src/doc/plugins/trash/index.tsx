import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { getAppState } from "../../../org/state/store"
import { isLoggedIn } from "../../../org/user/user-readers"
import { tieToOthers } from "../../classes/editing/create"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { changeOutline } from "../../undo/change-outline"
import { TrashDialog } from "./trash-dialog"
import { TrashStore } from "./trash-store"

/** The dialog of deleted items, which the service keeps until the user restores them or deletes them for good. */
const trashProvider: Provider = {
  name: "doc/plugins/trash",

  register(app) {
    const store = new TrashStore({
      hasItemLoadedInClientFn: id => findItemByProjectIdGlobally(id) !== null,
      onRestored: receive,
      getUserJoinDate: () => new Date(getAppState().user.dateJoined ?? Date.now()).getTime(),
    })
    reactor.plug({ reactor: { PushPoll: { succeeded: () => store.noteArrivals() } } })
    const show = () => {
      void store.loadInitial()
      app.resolve("dialogs").show(<TrashDialog store={store} />)
    }
    app.resolver("mobile-more-menu.show-trash-dialog", () => show)
    app.resolver("more-menu.settings.show-trash-dialog", () => ({
      icon: "trash-alt",
      label: "Trash",
      get hidden() {
        return !isLoggedIn()
      },
      onSelect: show,
    }))
  },
}

export default trashProvider

/** The service brings back the items alone. Those that they mirror or link to have to learn of them again. */
function receive(id: string) {
  const restored = findItemByProjectIdGlobally(id)
  if (restored) changeOutline(() => tieToOthers([restored]), { undoStep: "none" })
}
