import { reactor } from "../../metal/registries"
import { ajax, type HTTPError } from "../../org/envoy"
import { reportLog, reportWarn } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { schedulerPort } from "../../org/ports/scheduler"
import { view } from "../../org/ports/view"
import { localStore } from "../../org/storage/local-store"
import { generateRandomId } from "../../org/util/random-id"
import { isFeatureOn } from "../features/feature"
import { getMainProjectTree } from "../lookups/open-trees"
import { PersistentValue } from "../storage/persistent-value"
import { completePushAndPollForAllTrees } from "./complete-exchange"
import {
  anyProjectTreeHasInFlightOperations,
  anyProjectTreeHasPendingOperations,
  anyPushPollInProgress,
  beginPushAndPollForAllTrees,
  getLastPushPollCompleteTimestampForAllTrees,
  getPushPollDataForAllTrees,
  isAnythingToSend,
  resetPushAndPollForAllTrees,
} from "./exchange/all-trees"
import { dividePush } from "./exchange/portions"
import type { PushPollResponse, PushPollResult } from "./exchange/types"
import { isLoggingIn, logInAgain } from "./log-in-again"
import { prepareReply } from "./prepare-reply"
import { showOffline, showSyncState, tellFailure, tellOutcome, tellReached } from "./tell-user"
import { startWatchdog, stopWatchdog } from "./watchdog"
import { isExchangeForced, takeWishes, wish, wishAgain } from "./wishes"

declare module "../../metal/keys" {
  interface ReactorEvents {
    "PushPoll/scheduleImmediatePollOnNextTick": undefined
    "PushPoll/succeeded": undefined
    "PushPoll/failed": undefined
    /** The list that the page of a link shows is closed to its user. Nothing is exchanged any more. */
    "PushPoll/pageUnshared": undefined
  }
}

const retryDelayInMs = 5_000
const pushDelayInMs = 500
const immediateDelayInMs = 1
const requestTimeoutInMs = 30_000

/** The page as the service knows it, once the loop has started. */
interface Client {
  id: string
  /** Until the service has heard of it once. */
  tellsTimeZone: boolean
  /**
   * Names the exchange, from its first request until the service has settled what it sent. The service runs no push twice
   * that comes with the same id.
   */
  pushPollId: PersistentValue<string | null>
}

let client: Client | undefined
let scheduled: { timer: ReturnType<typeof setTimeout>; isPush: boolean } | undefined
/** The request under way, until its answer is taken over. The promise gives false when that has failed. */
let running: Promise<boolean> | undefined
let isHeld = false

export const isPushPollInProgress = (): boolean => running !== undefined

/** The last push got no answer that settles it: the same data is sent again. */
const isRedoDue = () => client!.pushPollId.value !== null

/** Starts the loop, once the trees stand. */
export async function initPushAndPoll(clientId: string, immediate = false): Promise<void> {
  localStore.runInTransaction(() => {
    client = { id: clientId, tellsTimeZone: true, pushPollId: new PersistentValue("pushpoll", "currentId", null) }
    recoverExchange()
  })
  updateSyncState()

  wish("")
  if (immediate) {
    await pushAndPollServer()
    return
  }
  const isRedo = isRedoDue()
  const isSoon = pageGlobals.FULL_OFFLINE_ENABLED || isRedo || isFeatureOn("cache_tree_requests")
  // The start itself may have changed something.
  const isPush = isRedo || anyProjectTreeHasPendingOperations()
  schedule(isSoon ? immediateDelayInMs : usualDelay(isPush), isPush)
}

/** An exchange may have been cut off by the end of the page. */
function recoverExchange() {
  const hasSentOperations = anyProjectTreeHasInFlightOperations()
  if (isRedoDue() && hasSentOperations) {
    reportLog("push_poll init: Redoing push recovered from userstorage")
    return
  }
  // Without its id a push can't be repeated as it was. Its operations wait as if they had never left.
  if (hasSentOperations) {
    reportWarn("push/poll in progress according to the project trees but we don't know about it")
  } else if (anyPushPollInProgress()) {
    reportLog("push_poll init: Resetting poll recovered from userstorage")
  }
  abandonExchange()
}

/** Asks for an exchange. There is one timer, which this may move but never doubles. */
export function schedulePushAndPoll(delay = 0, force = false, shareId = ""): void {
  if (pageGlobals.DEMO_MODE) {
    reportLog("schedulePushAndPoll called in DEMO_MODE. Not actually calling")
    return
  }
  if (force) wish(shareId, true)
  // Changes that come before the start of the loop are sent by its first exchange.
  if (!client || isHeld) return
  if (isPushPollInProgress()) {
    reportLog("Attempted to schedule a push/poll when one was already in progress: skipping")
    return
  }
  startWatchdog(getLastPushPollCompleteTimestampForAllTrees)

  const isPending = anyProjectTreeHasPendingOperations()
  const reason = scheduled && reasonToKeepTimer(scheduled.isPush, isPending, delay)
  if (reason) {
    reportLog(`Attempted to schedule a push/poll when ${reason}: skipping`)
    return
  }
  const isRedo = isRedoDue()
  if (!isExchangeForced() && !isRedo && !isPending && !view.isWindowFocused()) {
    reportLog(
      "Attempted to schedule a push/poll when window is not in focus and there are no pending operations: skipping",
    )
    stopWatchdog()
    return
  }
  if (!force) wish("")
  const wait = isRedo ? retryDelayInMs : delay || usualDelay(isPending)
  schedule(wait, isPending)
  reportLog(`Scheduled ${isPending ? "push" : "poll"}${isRedo ? " RETRY" : ""} to happen in ${wait}ms`)
}

const usualDelay = (isPush: boolean) => (isPush ? pushDelayInMs : getMainProjectTree().getPollingIntervalInMs())

function schedule(delay: number, isPush: boolean) {
  cancelScheduledPushAndPoll()
  scheduled = { timer: setTimeout(pushAndPollServer, delay), isPush }
}

function reasonToKeepTimer(isPush: boolean, isPending: boolean, delay: number): string | undefined {
  if (isRedoDue()) return "one was already scheduled, and we’re in retry mode"
  if (isPending && isPush && delay !== immediateDelayInMs) {
    return "a push was already scheduled and delay was not overridden"
  }
  if (!isPending && isPush) return "a push was already scheduled, and there are no pending operations"
  if (!isPending && delay !== immediateDelayInMs) {
    return "one was already scheduled, there are no pending operations, and pollDelay is 0"
  }
  return undefined
}

/** Asks for changes of the outline and the shared lists in sight, or of one list. A window without focus asks, too. */
export function pollAtOnce(shareId = ""): void {
  schedulePushAndPoll(immediateDelayInMs, true, shareId)
}

/** Sends what is unsent as soon as possible. */
export function scheduleImmediatePushAndPoll(): void {
  schedulePushAndPoll(immediateDelayInMs)
}

let nextTickTimer: ReturnType<typeof setTimeout> | undefined

/** For callers that may ask many times in a row: they all get one poll. */
export function scheduleImmediatePollOnNextTick(): void {
  if (nextTickTimer !== undefined) return
  nextTickTimer = setTimeout(() => {
    nextTickTimer = undefined
    schedulePushAndPoll(immediateDelayInMs)
  }, 1)
}

export function cancelScheduledPushAndPoll(): void {
  clearTimeout(scheduled?.timer)
  scheduled = undefined
}

/**
 * Begins no exchange until the returned function is called. Who is logging out must not be asked to log in, and nothing
 * may be written to the storage that is being cleared.
 */
export function holdPushAndPoll(): () => void {
  isHeld = true
  cancelScheduledPushAndPoll()
  return () => {
    isHeld = false
    scheduleImmediatePushAndPoll()
  }
}

export const isPushAndPollHeld = (): boolean => isHeld

function updateSyncState(): void {
  showSyncState(() => isPushPollInProgress() && anyProjectTreeHasInFlightOperations())
}

/** Sends everything unsent now and resolves when it is saved, or when that doesn't work or takes too long. */
export async function pushNow(longestWait = requestTimeoutInMs): Promise<void> {
  const deadline = Date.now() + longestWait
  while (client && !isHeld && isAnythingToSend() && Date.now() < deadline) {
    const pause = new Promise(resolve => setTimeout(resolve, 100))
    const outcome = await Promise.race([running ?? pushAndPollServer(), pause])
    if (outcome === false || isLoggingIn()) return
  }
}

/**
 * For a page that ends and keeps nothing on the device. Its requests outlive it, but it gets no answers: should the browser
 * bring it back, it starts anew.
 */
export function pushBeforeEnd(): void {
  if (!client || isHeld || !isAnythingToSend()) return
  if (!running && isRedoDue()) post(true).catch(reportLog)
  if (anyProjectTreeHasPendingOperations()) {
    wish("")
    beginExchange()
    post(false).catch(reportLog)
  }
  holdPushAndPoll()
  addEventListener("pageshow", () => location.reload())
}

function pushAndPollServer(): Promise<boolean> {
  if (pageGlobals.DEMO_MODE) {
    reportLog("pushAndPollServer called in DEMO_MODE. Not actually calling")
    return Promise.resolve(false)
  }
  if (running) {
    reportWarn("BAD: pushAndPollServer called while one is already in progress")
    return running
  }
  cancelScheduledPushAndPoll()
  // Begins a moment later: should it fail at once, `running` must be set before it is cleared.
  running = Promise.resolve().then(runExchange)
  return running
}

/** One exchange for all trees, however it ends: the next one is always scheduled. False when it has failed. */
async function runExchange(): Promise<boolean> {
  const isRedo = isRedoDue()
  reportLog(`pushAndPollServer called${isRedo ? " (in redo mode)" : ""}`)
  reportLog("Push poll is now in progress")
  updateSyncState()
  let delay = 0
  try {
    if (!isRedo) beginExchange()
    delay = await carryOut(isRedo)
    return true
  } catch (error) {
    const isDivided = (error as HTTPError).status === 413 && dividePush()
    delay = isDivided ? immediateDelayInMs : retryDelayInMs
    if (isDivided) abandonExchange()
    else handleFailure(error)
    return isDivided
  } finally {
    reportLog("Push poll is NO LONGER in progress")
    running = undefined
    updateSyncState()
    schedulePushAndPoll(delay || (isExchangeForced() ? immediateDelayInMs : 0))
  }
}

function beginExchange() {
  const takesPart = takeWishes()
  localStore.runInTransaction(() => {
    client!.pushPollId.setValue(generateRandomId(8))
    beginPushAndPollForAllTrees(takesPart)
  })
}

/** Ends an exchange that came to nothing. What it sent and asked for comes with the next one. */
function abandonExchange() {
  localStore.runInTransaction(() => {
    resetPushAndPollForAllTrees()
    client!.pushPollId.setValue(null)
  })
  wishAgain()
}

/** Sends the data and takes over the answer. Tells how long to wait before the next exchange; 0 for the usual time. */
async function carryOut(isRedo: boolean): Promise<number> {
  const isPush = anyProjectTreeHasInFlightOperations()
  // A page that ends now must remember that it sent this, or it would send it anew and have it run twice.
  await localStore.settled()
  // A push waits for as long as it takes. The user must know meanwhile that nothing is saved.
  const silence = setInterval(() => {
    if (pageGlobals.FULL_OFFLINE_ENABLED) showOffline(true)
    // When the line has died without a word, the browser finds out by asking for something else.
    ajax("/ping").catch(() => {})
  }, requestTimeoutInMs)
  const reply = await post(isRedo, isPush ? 0 : requestTimeoutInMs).finally(() => clearInterval(silence))
  if (reply.push_lock_timeout) throw new Error("pushAndPollServer received push_lock_timeout response.")

  if (reply.logged_out) {
    tellReached()
    await logInAgain()
    if (!isRedo) abandonExchange()
    return retryDelayInMs
  }
  const mainShare = getMainProjectTree().getShareId()
  const isClosed = ({ share_id, error }: PushPollResult) =>
    share_id === mainShare && error === "shared_project_does_not_exist"
  if (reply.results?.some(isClosed)) {
    holdPushAndPoll()
    // For good: a log-out that is broken off ends the hold.
    client = undefined
    reactor.fire("PushPoll", "pageUnshared", undefined)
    return 0
  }
  await prepareReply(reply)
  tellReached()
  reportLog("pushAndPollServer succeeded!")
  client!.tellsTimeZone = false
  const completed = completePushAndPollForAllTrees(reply, isRedo, () => {
    if (!anyPushPollInProgress()) client!.pushPollId.setValue(null)
  })
  // What was signalled of a new list before it stood here went unheard.
  for (const { shareId } of reply.newly_added_shared_project_trees ?? []) wish(shareId!, true)
  tellOutcome(reply, completed)
  reactor.fire("PushPoll", "succeeded", undefined)
  return { "at once": immediateDelayInMs, soon: retryDelayInMs, "as usual": 0 }[completed.next]
}

function post(isRedo: boolean, timeout = 0): Promise<PushPollResponse> {
  const keepalive = !pageGlobals.FULL_OFFLINE_ENABLED
  return ajax("/push_and_poll", { method: "POST", body: requestForm(isRedo), timeout, keepalive })
}

function requestForm(isRedo: boolean): URLSearchParams {
  const { id, tellsTimeZone, pushPollId } = client!
  const form = new URLSearchParams({
    client_id: id,
    client_version: String(pageGlobals.CLIENT_VERSION),
    push_poll_id: pushPollId.value!,
    push_poll_data: JSON.stringify(getPushPollDataForAllTrees()),
  })
  const shareId = getMainProjectTree().getShareId()
  if (shareId) form.append("share_id", shareId)
  if (tellsTimeZone) form.append("timezone", Intl.DateTimeFormat().resolvedOptions().timeZone)
  if (isRedo) form.append("is_redo", "true")
  if (pageGlobals.FULL_OFFLINE_ENABLED) form.append("full_offline_enabled", "true")
  return form
}

function handleFailure(error: unknown) {
  if ((error as Error).name === "NetworkError") {
    reportLog("Network error during pushAndPollServer")
    stopWatchdog()
  } else {
    reportLog(error)
  }
  reportLog("pushAndPollServer failed. Retrying...")
  const isPush = anyProjectTreeHasInFlightOperations()
  if (!isPush) abandonExchange()
  tellFailure(error, isPush)
  reactor.fire("PushPoll", "failed", undefined)
}

/** Lets operations and features ask for an exchange. */
export function bindScheduler(): void {
  schedulerPort.bind({ schedule: schedulePushAndPoll, updateSyncState })
  // An exchange that has ended well must not count as failed because of a feature that hears of it.
  reactor.guard("PushPoll")
  reactor.plug({ reactor: { PushPoll: { scheduleImmediatePollOnNextTick } } })
}
