import type { Provider } from "../../metal/app"
import { reportLog } from "../../org/errors/report"
import { monotonicNow } from "../../org/util/monotonic-now"
import { handleInitException } from "./handle-init-exception"
import { init } from "./init"
import { getStartupIndexCount } from "./receive-initialization-data"

/** The last provider: it starts the application itself and says how long that took. */
const bootProvider: Provider = {
  name: "doc/start/boot",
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
  },
}

export default bootProvider
