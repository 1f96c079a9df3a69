import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { isLinkPage } from "../../../org/platform/page-globals"
import { collaboration } from "../../../org/ports/collaboration"
import type { SlashCommand } from "../../layouts"
import { openShareDialog, refreshShareDialog, refreshShareDialogAfterPush } from "./open-share-dialog"

/** The share dialog, and the slash command that opens it. */
const shareProvider: Provider = {
  name: "doc/plugins/share",

  register(app) {
    app.resolver("share:dialog", () => ({ openForItem: openShareDialog }))
    app.resolver("slash.commands:share", () => shareCommand)
    collaboration.bind({ refreshShareDialogFor: refreshShareDialog, refreshShareDialogAfterPush })
    reactor.plug({
      reactor: {
        App: { init: () => isLinkPage() && trackAppEvent("Share: Viewed") },
        // A fresh copy of the tree, or the end of the user's access, comes without an operation on the item.
        PushPoll: { succeeded: refreshShareDialog },
      },
    })
  },
}

export default shareProvider

const shareCommand: SlashCommand = {
  group: "Actions",
  label: "Share",
  icon: "user-friends",
  execute: ({ items: [item] }) => openShareDialog(item),
}
