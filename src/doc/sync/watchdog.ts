import { reportLog, reportWarn } from "../../org/errors/report"

const patienceInMs = 30_000
const slackInMs = 5_000
let timer: ReturnType<typeof setTimeout> | undefined

/** Notes in the log when an exchange that was asked for hasn't succeeded after a while. It changes nothing. */
export function startWatchdog(getLastCompleted: () => number | null): void {
  if (timer !== undefined) return
  const startedAt = Date.now()
  timer = setTimeout(() => {
    timer = undefined
    // A machine that slept has nothing to explain.
    if (Date.now() - startedAt > patienceInMs + slackInMs) return
    const last = getLastCompleted()
    if (last === null) reportWarn("Last push poll complete timestamp is null?!?")
    else if (last < startedAt) {
      reportLog(`A push/poll last succeeded ${Math.floor((startedAt - last) / 1000)}s before this one started`)
    }
  }, patienceInMs)
}

export function stopWatchdog(): void {
  clearTimeout(timer)
  timer = undefined
}
