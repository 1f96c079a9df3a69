import type { Provider } from "../../metal/app"
import { failures } from "../../metal/guard"
import { hooks, reactor } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { setPageGlobal } from "../../org/platform/page-globals"
import { monotonicNow } from "../../org/util/monotonic-now"
import { apphooks } from "./apphooks"
import { handleInitException } from "./handle-init-exception"
import { init } from "./init"
import { prefetchScreens } from "./prefetch"
import { getStartupIndexCount, isAppInitialized } from "./receive-initialization-data"

/** The last provider: it starts the application itself and says how long that took. */
const bootProvider: Provider = {
  name: "doc/start/boot",

  register(app) {
    app.resolver("app:is-initialized", () => isAppInitialized)
    setPageGlobal("apphooks", apphooks)
    guardOutline()
  },

  async boot(app) {
    const started = monotonicNow()
    try {
      await init().catch(handleInitException)
    } catch (error) {
      console.error(error)
      reportLog(error)
    }
    const time = Math.round(monotonicNow() - started)
    app.log(`app start took ${time} milliseconds.`)
    const properties = { index_count: getStartupIndexCount(), startup_time: time }
    app.maybe("org:event-bus")?.track("client.app.start", properties)
    prefetchScreens()
  },
}

export default bootProvider

/**
 * What runs for each item that is loaded, counted or drawn. Its steps read metadata that other people wrote, and one
 * that threw would leave the page empty at every start.
 */
function guardOutline() {
  failures.bind({ report: reportLog })
  reactor.guard("ItemRender")
  hooks.guard(
    "item:post-init",
    "item:post-init:backtrack",
    "item:is-scrollable-container:horizontal",
    "item:is-scrollable-container:vertical",
    "item:mount",
    "item:unmount",
    "item:render",
    "item:classes",
    "item:name-component",
    "item:is-draggable",
    "page:classes",
    "project-tree:is-readonly",
    "attr-string:to-element",
    "editor:css",
    "editor:render",
    "monolith:render",
    "monolith:inject",
  )
}
