import { reactor } from "../../metal/registries"
import { ajax, type HTTPError } from "../../org/envoy"
import { reportLog, reportWarn } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { schedulerPort } from "../../org/ports/scheduler"
import { view } from "../../org/ports/view"
import { getAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { generateRandomId } from "../../org/util/random-id"
import { getMainProjectTree } from "../lookups/open-trees"
import { currentlySkippingPushPolls } from "../lookups/visible-contents"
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
import { logInAgain } from "./log-in-again"
import { prepareReply } from "./prepare-reply"
import { showOffline, showSyncState, tellFailure, tellOutcome, tellReached } from "./tell-user"
import { startWatchdog, stopWatchdog } from "./watchdog"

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

interface Wish {
  /** "" stands for everything on the page, a share id for that list alone. */
  shareIds: Set<string>
  /** Something was signalled: it is asked for although the window has no focus. */
  isForced: boolean
}
const noWish = (): Wish => ({ shareIds: new Set(), isForced: false })

/** From its first request until the service has settled what it sent. */
interface Exchange {
  askedFor: Wish
  /** A request is under way, or its answer is being taken over. */
  isRunning: boolean
  /** Its push got no answer that settles it: the same data is sent again. */
  isRedo: boolean
  /** The session has ended, and the user is to log in. */
  awaitsLogin: boolean
}

const newExchange = (): Exchange => ({ askedFor: noWish(), isRunning: false, isRedo: false, awaitsLogin: false })

/** The page as the service knows it, once the loop has started. */
interface Client {
  id: string
  /** Until the service has heard of it once. */
  tellsTimeZone: boolean
  /** Names the exchange. The service runs no push twice that comes with the same id. */
  pushPollId: PersistentValue<string | null>
}

interface Scheduled {
  timer: ReturnType<typeof setTimeout>
  isPush: boolean
}

let client: Client | undefined
let current: Exchange | undefined
/** Settles when the request under way is over, and never fails. */
let running: Promise<void> | undefined
/**
 * What the next exchange must ask for. Signals that come while another request waits or runs add to it, else their
 * change would show an hour later.
 */
let wished = noWish()
const wish = (shareId: string, isForced = false) => {
  wished.shareIds.add(shareId)
  wished.isForced ||= isForced
}
let scheduled: Scheduled | undefined
let nextTickTimer: ReturnType<typeof setTimeout> | undefined
let consecutiveFailures = 0
let isHeld = false

export const isPushPollInProgress = (): boolean => current?.isRunning === true

/** Starts the loop, once the trees stand. */
export async function initPushAndPoll(clientId: string, immediate = false): Promise<void> {
  localStore.runInTransaction(() => {
    const pushPollId = new PersistentValue<string | null>("pushpoll", "currentId", null)
    client = { id: clientId, tellsTimeZone: true, pushPollId }
    recoverExchange(pushPollId)
  })
  updateSyncState()

  if (immediate) {
    await pushAndPollServer()
    return
  }
  const isSoon =
    pageGlobals.FULL_OFFLINE_ENABLED || current?.isRedo || getAppState().settings.features.cache_tree_requests === true
  // A start from the stored outline may mean that the service is away: its first failure counts as the second.
  if (pageGlobals.FULL_OFFLINE_ENABLED) consecutiveFailures = 1
  // The start itself may have changed something.
  const isPush = current !== undefined || anyProjectTreeHasPendingOperations()
  wish("")
  const usualDelay = isPush ? pushDelayInMs : getMainProjectTree().getPollingIntervalInMs()
  scheduled = { timer: setTimeout(pushAndPollServer, isSoon ? immediateDelayInMs : usualDelay), isPush }
}

/** An exchange may have been cut off by the end of the page. */
function recoverExchange(pushPollId: Client["pushPollId"]) {
  const hasSentOperations = anyProjectTreeHasInFlightOperations()
  if (pushPollId.value !== null && hasSentOperations) {
    reportLog("push_poll init: Redoing push recovered from userstorage")
    current = { ...newExchange(), isRedo: true }
    return
  }
  // Without its id a push can't be repeated as it was. Its operations wait as if they had never left.
  if (hasSentOperations) {
    reportWarn("push/poll in progress according to the project trees but we don't know about it")
  } else if (anyPushPollInProgress()) {
    reportLog("push_poll init: Resetting poll recovered from userstorage")
  }
  resetPushAndPollForAllTrees()
  pushPollId.setValue(null)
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
  const reason = scheduled && reasonToKeepTimer(scheduled, isPending, delay)
  if (reason) {
    reportLog(`Attempted to schedule a push/poll when ${reason}: skipping`)
    return
  }
  if (!wished.isForced && !current && !isPending && !view.isWindowFocused()) {
    reportLog(
      "Attempted to schedule a push/poll when window is not in focus and there are no pending operations: skipping",
    )
    stopWatchdog()
    return
  }
  if (!force) wish("")
  const wait = current
    ? retryDelayInMs
    : delay || (isPending ? pushDelayInMs : getMainProjectTree().getPollingIntervalInMs())
  cancelScheduledPushAndPoll()
  scheduled = { timer: setTimeout(pushAndPollServer, wait), isPush: isPending }
  reportLog(`Scheduled ${isPending ? "push" : "poll"}${current ? " RETRY" : ""} to happen in ${wait}ms`)
}

function reasonToKeepTimer({ isPush }: Scheduled, isPending: boolean, delay: number): string | undefined {
  if (current) return "one was already scheduled, and we’re in retry mode"
  if (isPending && isPush && delay !== immediateDelayInMs) {
    return "a push was already scheduled and delay was not overridden"
  }
  if (!isPending && isPush) return "a push was already scheduled, and there are no pending operations"
  if (!isPending && delay !== immediateDelayInMs) {
    return "one was already scheduled, there are no pending operations, and pollDelay is 0"
  }
  return undefined
}

/** Sends what is unsent as soon as possible. */
export function scheduleImmediatePushAndPoll(): void {
  schedulePushAndPoll(immediateDelayInMs)
}

export { scheduleImmediatePushAndPoll as saveImmediately }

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
export async function pushNow(): Promise<void> {
  const deadline = Date.now() + requestTimeoutInMs
  const failuresBefore = consecutiveFailures
  while (client && !isHeld && isAnythingToSend() && Date.now() < deadline) {
    if (!running) pushAndPollServer()
    await Promise.race([running, new Promise(resolve => setTimeout(resolve, 100))])
    if (current?.awaitsLogin || consecutiveFailures > failuresBefore) return
  }
}

/** Never fails. */
function pushAndPollServer(): Promise<void> {
  running = runExchange().finally(() => {
    running = undefined
  })
  return running
}

/** One exchange for all trees, however it ends: the next one is always scheduled. */
async function runExchange(): Promise<void> {
  if (pageGlobals.DEMO_MODE) {
    reportLog("pushAndPollServer called in DEMO_MODE. Not actually calling")
    return
  }
  reportLog(`pushAndPollServer called${current ? " (in redo mode)" : ""}`)
  cancelScheduledPushAndPoll()
  if (isPushPollInProgress() || (!current && client!.pushPollId.value !== null)) {
    reportWarn("BAD: pushAndPollServer called while one is already in progress")
    return
  }
  reportLog("Push poll is now in progress")
  const exchange = current ?? newExchange()
  current = exchange
  exchange.isRunning = true
  updateSyncState()
  let delay = 0
  try {
    if (!exchange.isRedo) begin(exchange)
    delay = await carryOut(exchange, client!)
  } catch (error) {
    delay = handleFailure(exchange, error)
  } finally {
    reportLog("Push poll is NO LONGER in progress")
    exchange.isRunning = false
    if (!exchange.isRedo) current = undefined
    updateSyncState()
    schedulePushAndPoll(delay || (wished.isForced ? immediateDelayInMs : 0))
  }
}

function begin(exchange: Exchange) {
  exchange.askedFor = wished
  wished = noWish()
  const shareIds = [...exchange.askedFor.shareIds]
  localStore.runInTransaction(() => {
    client!.pushPollId.setValue(generateRandomId(8))
    beginPushAndPollForAllTrees(tree => shareIds.some(shareId => !currentlySkippingPushPolls(tree, shareId)))
  })
}

/** Sends the data and takes over the answer. Tells how long to wait before the next exchange; 0 for the usual time. */
async function carryOut(exchange: Exchange, client: Client): Promise<number> {
  const isPush = anyProjectTreeHasInFlightOperations()
  // A page that ends now must remember that it sent this, or it would send it anew and have it run twice.
  await localStore.settled()
  const body = requestForm(exchange, client)
  // A push waits for as long as it takes. The user must know meanwhile that nothing is saved.
  const silence = setTimeout(() => pageGlobals.FULL_OFFLINE_ENABLED && showOffline(true), requestTimeoutInMs)
  const reply = await ajax<PushPollResponse>("/push_and_poll", {
    method: "POST",
    body,
    timeout: isPush ? 0 : requestTimeoutInMs,
  }).finally(() => clearTimeout(silence))
  if (reply.push_lock_timeout) throw new Error("pushAndPollServer received push_lock_timeout response.")

  if (reply.logged_out) {
    handleReached()
    exchange.awaitsLogin = true
    try {
      await logInAgain()
    } finally {
      exchange.awaitsLogin = false
    }
    if (!exchange.isRedo) abandon(exchange)
    return retryDelayInMs
  }
  const mainShare = getMainProjectTree().getShareId()
  const isClosed = ({ share_id, error }: PushPollResult) =>
    share_id === mainShare && error === "shared_project_does_not_exist"
  if (reply.results?.some(isClosed)) {
    holdPushAndPoll()
    reactor.fire("PushPoll", "pageUnshared", undefined)
    return 0
  }
  await prepareReply(reply)
  handleReached()
  reportLog("pushAndPollServer succeeded!")
  client.tellsTimeZone = false
  const completed = completePushAndPollForAllTrees(reply, exchange.isRedo, () => {
    exchange.isRedo = anyPushPollInProgress()
    if (!exchange.isRedo) client.pushPollId.setValue(null)
  })
  // What was signalled of a new list before it stood here went unheard.
  for (const { shareId } of reply.newly_added_shared_project_trees ?? []) wish(shareId!, true)
  tellOutcome(reply, completed)
  reactor.fire("PushPoll", "succeeded", undefined)
  return { "at once": immediateDelayInMs, soon: retryDelayInMs, "as usual": 0 }[completed.next]
}

function requestForm({ isRedo }: Exchange, { id, tellsTimeZone, pushPollId }: Client): URLSearchParams {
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

function handleReached() {
  consecutiveFailures = 0
  tellReached()
}

/** Tells how long to wait before the next exchange. */
function handleFailure(exchange: Exchange, error: unknown): number {
  if ((error as HTTPError).status === 413 && dividePush()) {
    abandon(exchange)
    return immediateDelayInMs
  }
  if ((error as Error).name === "NetworkError") {
    reportLog("Network error during pushAndPollServer")
    stopWatchdog()
  } else {
    reportLog(error)
  }
  reportLog("pushAndPollServer failed. Retrying...")
  consecutiveFailures += 1
  const isPush = anyProjectTreeHasInFlightOperations()
  if (isPush) exchange.isRedo = true
  else abandon(exchange)

  if (consecutiveFailures >= 2) tellFailure(error, isPush)
  reactor.fire("PushPoll", "failed", undefined)
  return retryDelayInMs
}

/** Ends an exchange that came to nothing. What it sent and asked for comes with the next one. */
function abandon(exchange: Exchange) {
  localStore.runInTransaction(() => {
    resetPushAndPollForAllTrees()
    client!.pushPollId.setValue(null)
  })
  exchange.isRedo = false
  for (const shareId of exchange.askedFor.shareIds) wish(shareId, exchange.askedFor.isForced)
}

/** Lets operations and features ask for an exchange. */
export function bindScheduler(): void {
  schedulerPort.bind({ schedule: schedulePushAndPoll, updateSyncState })
  // An exchange that has ended well must not count as failed because of a feature that hears of it.
  reactor.guard("PushPoll")
  reactor.plug({ reactor: { PushPoll: { scheduleImmediatePollOnNextTick } } })
}
