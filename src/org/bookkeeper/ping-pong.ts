import type { Provider } from "../../metal/app"
import { uiDecorators } from "../../metal/registries"

declare module "../../metal/keys" {
  interface SlotProps {
    "dialogs:ping-pong": object
  }
}

/** A dialog that only proves that dialogs work: `ioc("dialogs").show("dialogs:ping-pong")`. */
const pingPongProvider: Provider = {
  name: "org/bookkeeper/ping-pong",
  register: () => uiDecorators.decorate("dialogs:ping-pong", () => '"Pong!"'),
}

export default pingPongProvider
