/*
 * Runs the usage-event path from tracking call to forwarders, with `fetch` replaced and the clock
 * under the test's control. The first test starts an app with the real providers and compares what
 * the two forwarders received; the second looks at the commands that web analytics queues.
 */
import { afterEach, expect, test, vi } from "vitest"
import { App } from "../../metal/app"
import bookkeeperProvider, { trackAppEvent } from "../bookkeeper/bookkeeper"
import { Trackable } from "../bookkeeper/trackable"
import { pageGlobals } from "../platform/page-globals"
import userProvider from "../user/current-user"
import ampProvider, { setProductAnalytics } from "./amp"
import busProvider from "./bus"
import { webAnalytics } from "./ga"

const DAY = 86_400_000

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

class Step extends Trackable {
  constructor(readonly step: number) {
    super()
  }
  get factName() {
    return "Guides: Step Taken"
  }
  get factData() {
    return { step: this.step, app: "web" }
  }
}

test("every event reaches the event bus; the product analytics hear of each once a day, listed ones always", async () => {
  // Starts exactly at a day's boundary, so the waits below land on known sides of the next one.
  vi.useFakeTimers({ now: 20_000 * DAY })
  const posted: any[] = []
  vi.stubGlobal("fetch", async (_: string, { body }: { body: FormData }) => {
    expect([...body.keys()]).toEqual(["events"])
    posted.push(...JSON.parse(body.get("events") as string))
    return new Response("{}")
  })
  const analysed: string[] = []
  setProductAnalytics({ setUserId: () => {}, identify: () => {}, send: name => void analysed.push(name) })
  App._started = false
  await App.start({
    use: () => [userProvider, bookkeeperProvider, ampProvider, busProvider],
    // Only the whitelist matters here: throttling applies although `on` is false.
    cnf: async () => ({
      bookkeeper: { shared: { app: "desktop" } },
      "product-analytics": { throttling: { on: false, whitelist: { "Guides: Step Taken": true } } },
    }),
  })

  // The waits add up to 0, one millisecond before the next day, and the next day itself. The
  // sign-up is therefore sent in rounds one and three, the listed step in all three: five sends
  // against six posts.
  for (const wait of [0, DAY - 1, 1]) {
    vi.advanceTimersByTime(wait)
    trackAppEvent("Account: Signed Up")
    Step.track(1)
  }
  // Posting waits on promises and timers, so the asynchronous variant is needed to let the queued
  // events leave.
  await vi.advanceTimersByTimeAsync(0)
  expect(analysed).toEqual([
    "Account: Signed Up",
    "Guides: Step Taken",
    "Guides: Step Taken",
    "Account: Signed Up",
    "Guides: Step Taken",
  ])
  expect(posted).toHaveLength(6)
  // The record keeps the time of tracking, not of posting. The shared `app` fills in for the
  // sign-up, while the step's own "web" wins over it.
  expect(posted.slice(0, 2)).toEqual([
    {
      time: 20_000 * DAY,
      name: "Account: Signed Up",
      data: { app: "desktop" },
      device: { id: "node-js" },
      user: { id: "Anonymous" },
    },
    expect.objectContaining({ data: { app: "web", step: 1 } }),
  ])
})

test("web analytics name an experiment by its code, when it has one", () => {
  // `welcome` has no code and appears by name; `x` appears as 12. Groups shrink to their first
  // letter, c and t.
  pageGlobals.EXPERIMENTS = { welcome: { group: "control" }, x: { group: "test", code: 12 } }
  webAnalytics.init()
  expect(webAnalytics.queue).toEqual([])
  webAnalytics.account = "site"
  webAnalytics.init()
  expect(webAnalytics.queue).toContainEqual(["variable", 3, "Experiments", ":welcome=c:12=t:", "session"])
})
