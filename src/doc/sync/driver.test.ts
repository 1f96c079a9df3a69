/*
 * Runs the exchange loop of `driver` against a made-up service, on a clock that the tests move by
 * hand. Before each test the setup loads the modules anew, builds an outline with the items `a`
 * and `b`, and starts the loop. A test then queues edits, lets time pass with `pass`, and looks at
 * the recorded forms in `sent`, at the tree's queues and at the stubbed messages. What the service
 * replies is decided by `answers`, which a test sets before the request that it is meant for.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { MessageType } from "../../org/ports/messages"
import type { ProjectTree } from "../trees/project-tree"

/**
 * An object is sent back as JSON with status 200, unless it is a `Response` already. "lost" makes
 * the request itself fail, as without a connection, and "too large" is a 413 with a body that
 * isn't JSON.
 */
type Answer = object | "lost" | "too large"

/**
 * Just the type is imported up here. The module itself has to come from the import in the setup,
 * after the reset, or all tests would share one loop.
 */
let driver: typeof import("./driver")
let tree: ProjectTree
/**
 * One form for each request, in order. A request is recorded before its answer is chosen, so lost
 * and refused ones count as well.
 */
let sent: URLSearchParams[]
/** What becomes of the next requests; the last one holds for all that follow. */
let answers: (Answer | ((form: URLSearchParams) => Answer))[]
/**
 * Read anew at each call of the stubbed `isWindowFocused`, so a test can change it midway.
 */
let isFocused: boolean
const messages = { isCurrentMessage: vi.fn(), hideMessage: vi.fn(), showErrorOnce: vi.fn(), showMessage: vi.fn() }

/**
 * The reply of a successful exchange. What was run is JSON within JSON: a reply can be readable as
 * a whole and still hold a transaction that isn't.
 */
const result = {
  new_most_recent_operation_transaction_id: "6",
  concurrent_remote_operation_transactions: [],
  server_run_operation_transaction_json: JSON.stringify({ id: 6, client_timestamp: 1, ops: [] }),
}

beforeEach(async () => {
  // Comes before the modules load and the loop starts, so that the timers they set are on the fake
  // clock.
  vi.useFakeTimers()
  sent = []
  answers = [{ results: [result] }]
  isFocused = true
  vi.stubGlobal("fetch", async (_url: string, { body }: { body: string }) => {
    sent.push(new URLSearchParams(body))
    // The last answer is never taken off the list. With ["lost", reply], the first request fails,
    // and the second and all later ones get the reply.
    const next = answers.length > 1 ? answers.shift()! : answers[0]!
    const answer = typeof next === "function" ? next(sent.at(-1)!) : next
    if (answer === "lost") throw new TypeError("fetch failed")
    // A body can be read just once, and the same `Response` may have to answer several requests.
    if (answer instanceof Response) return answer.clone()
    if (answer === "too large") return new Response("<h1>413</h1>", { status: 413 })
    return new Response(JSON.stringify(answer))
  })
  // Each page has one loop, which begins with its modules.
  vi.resetModules()
  // Loaded after the reset, these are the same instances that `driver` gets. A test that needs
  // another module, such as the store, imports it dynamically for the same reason.
  const [{ outline }, { initializeAppState }, { view }, { ioc }] = await Promise.all([
    import("../../testing/outline"),
    import("../../org/state/store"),
    import("../../org/ports/view"),
    import("../../metal/registries"),
  ])
  ioc.resolver("messages", () => messages as any)
  view.bind({ isWindowFocused: () => isFocused })
  initializeAppState({})
  tree = outline("a b")
  driver = await import("./driver")
  driver.bindScheduler()
  await driver.initPushAndPoll("client")
})
afterEach(() => {
  vi.useRealTimers()
  // Also takes back return values such as that of `isCurrentMessage`, because `messages` is shared
  // by all the tests.
  vi.resetAllMocks()
})

const rename = (name: string) => tree.applyLocalEdit(tree.getItemById("a")!, name, null, [], [])
/**
 * `push_poll_data` is a list with an entry for each tree asked about; this looks at the first. An
 * entry without operations is a mere poll and counts as 0.
 */
const countOfOperations = (form: URLSearchParams) => JSON.parse(form.get("push_poll_data")!)[0].operations?.length ?? 0
/**
 * The async variant lets promises settle between timers. Without that, a reply wouldn't be worked
 * through before the next timer fires.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test("typing is sent half a second after it began, whatever follows; an explicit save sends it at once", async () => {
  rename("x")
  await pass(400)
  rename("y")
  // This makes 499 ms since the first edit and 99 since the second. The push one millisecond later
  // shows that the second edit hasn't begun the wait again.
  await pass(99)
  expect(sent).toHaveLength(0)
  await pass(1)
  // The two edits have become a single operation that carries the last name.
  expect(JSON.parse(sent[0]!.get("push_poll_data")!)[0].operations).toMatchObject([{ data: { name: "y" } }])
  expect([sent[0]!.get("client_id"), sent[0]!.get("is_redo"), sent[0]!.has("timezone")]).toEqual(["client", null, true])

  rename("z")
  driver.scheduleImmediatePushAndPoll()
  await pass(1)
  expect([sent.length, sent[1]!.has("timezone"), tree.hasUnsavedData()]).toEqual([2, false, false])
})

test("a window without focus asks for nothing, except for what was signalled, until it has come, or is unsent", async () => {
  isFocused = false
  driver.cancelScheduledPushAndPoll()
  driver.scheduleImmediatePollOnNextTick()
  await pass(10)
  expect(sent).toHaveLength(0)
  // The signalled poll is lost first. That it is repeated after five seconds, still without focus,
  // shows that a signal stays due until a reply has come.
  answers = ["lost", { results: [result] }]
  driver.pollAtOnce()
  await pass(10)
  expect(sent).toHaveLength(1)
  await pass(5_000)
  expect(sent).toHaveLength(2)
  rename("x")
  await pass(500)
  expect(sent).toHaveLength(3)
})

test("a start that waits for its first exchange asks for the whole page", async () => {
  // The loop of the setup has started already, without waiting, so this start needs modules of its
  // own. The clock isn't moved here: the exchange has to take place while the start is awaited.
  vi.resetModules()
  const [{ outline }, { initializeAppState }, { initPushAndPoll }] = await Promise.all([
    import("../../testing/outline"),
    import("../../org/state/store"),
    import("./driver"),
  ])
  initializeAppState({})
  outline("a")
  await initPushAndPoll("client", true)
  expect(JSON.parse(sent[0]!.get("push_poll_data")!)).toHaveLength(1)
})

test("a push is repeated as it is until it succeeds; the user hears of the second failure, once", async () => {
  answers = ["lost", "lost", "lost", { results: [result] }]
  rename("x")
  await pass(500)
  // Written while the fate of the first push is unknown. It must stay out of the repeats, whose id
  // and data are compared with those of the first below.
  rename("y")
  expect(messages.showErrorOnce).not.toHaveBeenCalled()
  await pass(5_000)
  expect(messages.showErrorOnce).toHaveBeenCalledWith(
    expect.stringContaining("unable to save"),
    MessageType.ConnectionError,
  )
  // The stub doesn't remember what is on show, so the test says that the complaint is still there
  // to be hidden.
  messages.isCurrentMessage.mockReturnValue(true)
  await pass(10_000)
  expect(messages.hideMessage).toHaveBeenCalled()
  const [first, ...repeated] = sent.slice(0, 4)
  for (const form of repeated) {
    expect(form.get("is_redo")).toBe("true")
    for (const field of ["push_poll_id", "push_poll_data"]) expect(form.get(field)).toBe(first!.get(field))
  }
  // Leaves time for “y”, which can't go before the repeated push has succeeded.
  await pass(500)
  expect(tree.hasUnsavedData()).toBe(false)
})

test.each([
  { status: 403, body: { error: "wrong_address", address: "https://right" }, told: "open Plorin at https://right" },
  { status: 400, body: { error: "bad_request" }, told: "reload the page" },
  { status: 500, body: { error: "internal" }, told: "has a problem" },
  // From a proxy whose service is away.
  { status: 502, body: {}, told: "" },
])(
  "a service that answers with $status isn't called unreachable, and the words wait",
  async ({ status, body, told }) => {
    const { getAppState } = await import("../../org/state/store")
    vi.stubGlobal("location", { origin: "http://wrong" })
    answers = [new Response(JSON.stringify(body), { status })]
    driver.pollAtOnce()
    await pass(6_000)
    // Two polls have failed by now, but with nothing unsent the user isn't bothered. The edit that
    // follows changes that.
    expect([sent.length, getAppState().isOffline, getAppState().refusal]).toEqual([2, false, ""])
    rename("x")
    await pass(6_000)
    const { refusal, isOffline } = getAppState()
    // A row with a text in `told` expects the page to be offline, with the reason in `refusal` and
    // no connection error. A row without one expects the reverse.
    expect([isOffline, messages.showErrorOnce.mock.calls.length > 0]).toEqual(told ? [true, false] : [false, true])
    expect(refusal).toContain(told)
    expect(refusal).toContain(told && "only in this tab")

    answers = [{ results: [result] }]
    await pass(5_000)
    expect([getAppState().isOffline, getAppState().refusal, tree.hasUnsavedData()]).toEqual([false, "", false])
    // Removes the stub of `fetch` too; the next setup puts in a new one.
    vi.unstubAllGlobals()
  },
)

test.each([
  { name: "says nothing of the tree", answer: { results: [] } },
  { name: "isn't one", answer: {} },
  {
    name: "lacks what was run",
    answer: { results: [{ ...result, server_run_operation_transaction_json: undefined }] },
  },
  { name: "can't be read", answer: { results: [{ ...result, server_run_operation_transaction_json: "{" }] } },
  { name: "is for another tree", answer: { results: [{ ...result, share_id: "S" }] } },
])("a reply that $name drops nothing: the same push follows, and the complaint goes", async ({ answer }) => {
  // Counts the latest complaint as the one on show, whatever its type, so each row can check that
  // the complaint which was made is the one that goes.
  messages.isCurrentMessage.mockImplementation(type => type === messages.showErrorOnce.mock.lastCall?.[1])
  answers = [answer, { results: [result] }]
  rename("x")
  await pass(500)
  // The operation is still in flight and the outline keeps the new name: an unusable reply
  // confirms nothing and undoes nothing.
  expect([tree.getInFlightOperationList().length, tree.getItemById("a")!.name]).toEqual([1, "x"])
  expect(messages.hideMessage).not.toHaveBeenCalled()
  await pass(5_000)
  expect([sent[1]!.get("push_poll_id"), sent[1]!.get("is_redo")]).toEqual([sent[0]!.get("push_poll_id"), "true"])
  expect(tree.hasUnsavedData()).toBe(false)
  expect(messages.hideMessage).toHaveBeenCalledOnce()
})

test("a push on a line that has died is sent again once the browser finds out, which it does by another request", async () => {
  // Keeps the stub of the setup, which goes on recording and answering all but the first push.
  const { fetch } = globalThis
  let findOut: ((error: Error) => void) | undefined
  vi.stubGlobal("fetch", (url: string, request: RequestInit) => {
    // The first request that isn't a ping never settles by itself. Its `reject` is kept in
    // `findOut`, and the ping calls it, as a browser fails the old request once a new one shows
    // that the line is dead.
    if (!url.endsWith("/ping")) return findOut ? fetch(url, request) : new Promise((_, reject) => (findOut = reject))
    findOut?.(new TypeError("fetch failed"))
    return fetch(url, request)
  })
  rename("x")
  await pass(40_000)
  expect(tree.hasUnsavedData()).toBe(false)
})

test("a push that a proxy finds too large, also when it is repeated, goes in smaller ones", async () => {
  answers = ["lost", "too large", { results: [result] }]
  for (const id of ["a", "b"]) tree.applyLocalEdit(tree.getItemById(id)!, "x", null, [], [])
  // Half a second of typing, five seconds until the repeat, and a little for the smaller pushes,
  // which follow without a further wait.
  await pass(5_550)
  expect(sent.map(countOfOperations)).toEqual([2, 2, 1, 1])
  // A smaller push has other contents than the one refused, so it goes as a new push and not as a
  // repeat.
  expect([sent[2]!.get("is_redo"), tree.hasUnsavedData()]).toEqual([null, false])
})

test("what takes the service too long goes at once in smaller parts, all of the size that did", async () => {
  const isSmall = (form: URLSearchParams) => countOfOperations(form) <= 3
  answers = [form => ({ results: [isSmall(form) ? result : { error: "invalid_operations" }] })]
  const item = tree.getItemById("a")!
  for (let count = 0; count < 12; count++) {
    tree.applyLocalComplete(item)
    tree.applyLocalUncomplete(item)
  }
  await pass(550)
  // Twelve rounds of two make 24 operations. The size is halved until 3 gets through, and then
  // stays: eight pushes of 3 carry all 24, with no new try at a larger size.
  expect(sent.map(countOfOperations)).toEqual([24, 12, 6, 3, 3, 3, 3, 3, 3, 3, 3])
  expect(tree.hasUnsavedData()).toBe(false)
})

describe("behind a proxy that takes only small requests", () => {
  const limit = 5_000
  const isSmall = (form: URLSearchParams) => form.toString().length < limit
  // The operations that got past the proxy. Requests over the limit are left out, since the
  // service never saw them.
  const saved = () => sent.filter(isSmall).flatMap(form => JSON.parse(form.get("push_poll_data")!)[0].operations ?? [])
  const edit = (id: string, name: string | null, note: string | null = null) =>
    tree.applyLocalEdit(tree.getItemById(id)!, name, note, [], [])
  beforeEach(() => {
    answers = [form => (isSmall(form) ? { results: [result] } : "too large")]
  })

  test("a large paste goes in several creations", async () => {
    // The 30 children's names alone have 6,000 characters, more than one request may hold.
    const records = Array.from({ length: 30 }, (_, count) => ({ nm: `${count}`, ch: [{ nm: "x".repeat(200) }] }))
    tree.applyLocalBulkCreateChildren(tree.rootProject, 0, records)
    await pass(60_000)
    const count = (list: any[]): number => list.reduce((sum, { ch = [] }) => sum + 1 + count(ch), 0)
    const created = saved().map(({ data }) => count(JSON.parse(data.project_trees)))
    // Each record counts with its child, so 30 × 2 = 60: no item is lost or created twice on the
    // way.
    expect([created.reduce((sum, some) => sum + some), tree.hasUnsavedData()]).toEqual([60, false])
  })

  test("a text that only just gets through can be changed", async () => {
    for (const letter of ["x", "y"]) {
      // That is 4,000 of 5,000 characters. The second text passes only if the request doesn't
      // carry the former one along, as both together would take 8,000.
      edit("a", letter.repeat(0.8 * limit))
      await pass(10_000)
      expect(saved().at(-1)?.data.name[0]).toBe(letter)
    }
    expect([tree.hasUnsavedData(), messages.showMessage.mock.calls]).toEqual([false, []])
  })

  test("a text that is too long holds up nothing else, and goes once it is shortened", async () => {
    edit("a", "A & B")
    edit("a", null, "x".repeat(limit))
    edit("b", "y")
    await pass(30_000)
    expect(saved().map(({ data }) => data.name)).toEqual(["A & B", "y"])
    // The name appears escaped, as the message is HTML.
    const named = expect.stringContaining("“A &amp; B” is too long")
    expect(messages.showMessage).toHaveBeenCalledExactlyOnceWith(named, true)
    const unsent = [{ data: { projectid: "a", description: "x".repeat(limit) } }]
    expect(tree.getPendingOperationList()).toMatchObject(unsent)
    const count = sent.length
    await pass(60_000)
    // A file is deleted only after this.
    const { sendEdits } = await import("../files/signed-url")
    // Has to return although the long note is still pending, and without another request for it.
    await sendEdits()
    expect(sent).toHaveLength(count)

    // With its item deleted, the note no longer counts as unsent. Undeleting the item brings it
    // back to the pending operations.
    tree.applyLocalDelete(tree.getItemById("a")!)
    await pass(1_000)
    expect(tree.hasUnsavedData()).toBe(false)
    tree.applyLocalUndelete("a", tree.rootProject, 0)
    await pass(1_000)
    expect(tree.getPendingOperationList()).toMatchObject(unsent)

    edit("a", "z")
    edit("a", null, "short")
    await pass(1_000)
    expect(saved().at(-1).data).toMatchObject({ name: "z", description: "short" })
    expect(tree.hasUnsavedData()).toBe(false)
  })
})

test("words that lose their place go to the trash at once, and the user hears of it when they are there", async () => {
  const { sharedOutline } = await import("../../testing/outline")
  const list = sharedOutline("s(c)", "S")
  const closed = { share_id: "S", error: "shared_project_does_not_exist" }
  // In turn: the reply that closes the list, the loss of the push that carries the rescued words,
  // and the success of its repeat.
  answers = [{ results: [result, closed] }, "lost", { results: [result] }]
  list.applyLocalEdit(list.getItemById("c")!, "mine", null, [], [])
  // Gives the list something stored, so that the check below can see it cleared.
  list.serverRunOperationTransactionQueue.append({ id: 1, client_timestamp: 1, ops: [] })
  await pass(550)
  expect(sent).toHaveLength(2)
  // Nobody keeps what he may no longer see.
  expect(list.serverRunOperationTransactionQueue.getLength()).toBe(0)
  const { operations } = JSON.parse(sent[1]!.get("push_poll_data")!)[0]
  // Created and then deleted in the main outline, the words end up in its trash.
  expect(operations.map(({ type }: { type: string }) => type)).toEqual(["bulk_create", "delete"])
  expect(JSON.parse(operations[0].data.project_trees)).toMatchObject([{ nm: "mine" }])
  expect(messages.showMessage).not.toHaveBeenCalled()
  await pass(5_000)
  const told = "Something that you changed is no longer there. What you wrote is in the trash."
  expect(messages.showMessage).toHaveBeenCalledExactlyOnceWith(told)
})

test("nothing leaves while exchanges are held, and all of it afterwards", async () => {
  await pass(1)
  // Forgets whatever went out before the hold, so that the counts below concern what comes after
  // it.
  sent = []
  const resume = driver.holdPushAndPoll()
  rename("x")
  // Must return during the hold instead of waiting for an exchange that can't take place.
  await driver.pushNow()
  await pass(5_000)
  expect(sent).toHaveLength(0)
  resume()
  await pass(1)
  expect([sent.length, tree.hasUnsavedData()]).toEqual([1, false])
})

test("nothing leaves a guide's outline, and nobody waits for it", async () => {
  const { pageGlobals } = await import("../../org/platform/page-globals")
  // On the real clock, a `pushNow` that waited for an exchange would run into this test's limit of
  // five seconds.
  vi.useRealTimers()
  pageGlobals.DEMO_MODE = true
  rename("x")
  await driver.pushNow()
  // Set back before the check, so that a failed expectation can't leave the mode on.
  pageGlobals.DEMO_MODE = false
  expect([sent.length, tree.hasUnsavedData()]).toEqual([0, true])
}, 5_000)

test("a busy service gets the operations again, as a new push", async () => {
  answers = [{ results: [{ error: "account_is_busy" }] }, { results: [result] }]
  rename("x")
  await pass(500)
  // Unlike after a lost reply, the operation is pending again and no longer in flight. The next
  // push is therefore put together anew, with its own id and no `is_redo`.
  expect(tree.getPendingOperationList()).toHaveLength(1)
  await pass(5_000)
  expect(sent[1]!.get("push_poll_id")).not.toBe(sent[0]!.get("push_poll_id"))
  expect([sent[1]!.get("is_redo"), tree.hasUnsavedData()]).toEqual([null, false])
})

test("a poll that fails is asked again, and leaves nothing behind", async () => {
  answers = ["lost", { results: [result] }]
  driver.schedulePushAndPoll(1)
  await pass(1)
  // A poll carries no operations, so there is nothing to repeat unchanged, and the tree is free
  // for the next exchange.
  expect(tree.pushPollInProgress).toBe(false)
  await pass(5_000)
  expect(sent).toHaveLength(2)
  expect(messages.showErrorOnce).not.toHaveBeenCalled()
})

test("a feature that fails when it hears of an exchange keeps neither the others nor the exchange from going on", async () => {
  const { reactor } = await import("../../metal/registries")
  const hears = vi.fn()
  const fails = () => {
    throw new Error("odd")
  }
  // The failing one is plugged in first, so the other is reached only if the error is caught in
  // between.
  for (const succeeded of [fails, hears]) reactor.plug({ reactor: { PushPoll: { succeeded } } })
  const printed = vi.spyOn(console, "error").mockReturnValue()
  driver.schedulePushAndPoll(1)
  await pass(6_000)
  // Six seconds would be enough for the repeat that follows a failed exchange. A single request
  // shows that this one counted as a success.
  expect([hears.mock.calls.length, sent.length]).toEqual([1, 1])
  printed.mockRestore()
})
