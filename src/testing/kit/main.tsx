import { createRoot } from "react-dom/client"
import { App } from "../../metal/app"
import { ioc } from "../../metal/registries"
import dialogs from "../../org/dialogs/provider"
import messages from "../../org/messages/provider"
import { Platform } from "../../org/platform/ports"
import poppy from "../../org/poppy/provider"
import { initializeAppState } from "../../org/state/store"
import tooltips from "../../org/tooltips/provider"
import { KitPage } from "./kit-page"

// The page stands alone: no outline, no service, and nothing is kept.
ioc.resolver("storage", () => ({ read: () => null, write: () => {} }) as never)
ioc.resolver("location:change:before", () => ({ add: () => {}, use: () => {} }))
Platform.scroll = {
  // Clearing the inline value in the counterpart below lets the style sheets decide again.
  disable: () => void (document.body.style.overflow = "hidden"),
  enable: () => void (document.body.style.overflow = ""),
}

await App.start({ use: () => [dialogs, messages, poppy, tooltips] })
initializeAppState({})
createRoot(document.getElementById("kit")!).render(<KitPage />)
