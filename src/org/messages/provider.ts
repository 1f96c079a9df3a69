import type { Provider } from "../../metal/app"
import { reactor } from "../../metal/registries"
import { MessageService } from "./message-service"
import { showWarningNotice } from "./notice-toast"

/** Tells the user short things: below the header and above the bottom edge. */
const messagesProvider: Provider = {
  name: "org/messages",

  register(app) {
    app.resolver("messages", () => new MessageService())
    reactor.plug({
      reactor: {
        "messages:notice": {
          warning({ text, actionName, onAction }) {
            showWarningNotice(text, { text: actionName, onClick: onAction }, null, 5_000)
          },
        },
      },
    })
  },
}

export default messagesProvider
