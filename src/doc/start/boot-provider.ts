import type { Provider } from "../../metal/app"
import { reportLog } from "../../org/errors/report"
import { monotonicNow } from "../../org/util/monotonic-now"

/** The last provider: it starts the application itself and says how long that took. */
const bootProvider: Provider = {
  name: "doc/start/boot",
  async boot(app) {
    const started = monotonicNow()
    try {
      const { init } = await import("./init")
      await init()
    } catch (error) {
      await handleFailure(error)
    }
    const time = Math.round(monotonicNow() - started)
    app.log(`app start took ${time} milliseconds.`)
    const { getStartupIndexCount } = await import("./startup-index-count")
    const properties = { index_count: getStartupIndexCount(), startup_time: time }
    app.maybe("org:event-bus")?.track("client.app.start", properties)
  },
}

export default bootProvider

async function handleFailure(error: unknown) {
  try {
    const { handleInitException } = await import("./handle-init-exception")
    await handleInitException(error)
  } catch (failure) {
    console.error(failure)
    reportLog(failure)
  }
}
