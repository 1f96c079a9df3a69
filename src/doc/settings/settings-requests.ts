import { ajax, HTTPError } from "../../org/envoy"
import { reportLog } from "../../org/errors/report"
import { getAppState } from "../../org/state/store"
import { type Account, isSameAccount } from "../../org/user/is-account-lost"
import { isLoggedIn } from "../../org/user/user-readers"
import {
  readUserstorageJson,
  storeServerSettings,
  userstorageIsEnabled,
  writeUserstorageJson,
} from "../storage/userstorage"

interface Change {
  id: string
  path: string
  fields: Record<string, string>
  /** The settings that it changes. */
  names: string[]
}

const UNSENT_KEY = "settings.unsent"
const RETRY_AFTER = 30_000

/** By the id of a change: who waits to hear whether the service took it. */
const waiting = new Map<string, (isTaken: boolean) => void>()
/** Counts the changes that left the queue; `settledAt` holds the count at each setting's last one. */
let settledCount = 0
const settledAt = new Map<string, number>()
let isSending = false
let isFetchDue = false
let retryTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Queues a request that changes the named settings, and answers whether the service took it. The queue is stored, so a
 * change made offline survives a restart. Requests go one at a time: side by side, an older value could arrive last.
 */
export function sendSettings(path: string, fields: Record<string, string>, names: string[]): Promise<boolean> {
  if (!isLoggedIn()) return Promise.resolve(false)
  const id = `${Date.now()}-${Math.random()}`
  writeUserstorageJson(UNSENT_KEY, [...unsent(), { id, path, fields, names }])
  void sendUnsentSettings()
  return new Promise(resolve => waiting.set(id, resolve))
}

export async function sendUnsentSettings(): Promise<void> {
  if (isSending || !isLoggedIn()) return
  isSending = true
  clearTimeout(retryTimer)
  try {
    for (let change = unsent()[0]; change; change = unsent()[0]) settle(change, await post(change))
  } catch (error) {
    reportLog(error)
    retryTimer = setTimeout(sendUnsentSettings, RETRY_AFTER)
    return
  } finally {
    isSending = false
  }
  if (isFetchDue) await fetchSettings()
}

/** Takes the service's value of every setting that is the same on all devices. */
export async function fetchSettings(): Promise<void> {
  isFetchDue = false
  const receive = expectServerSettings()
  try {
    const { account, ...settings } = await ajax<{ account?: Account }>("/get_settings")
    // Another tab may have logged in somebody else.
    if (!account || isSameAccount(account, getAppState().user)) receive(settings)
  } catch (error) {
    reportLog(error)
  }
}

/**
 * To be called before asking the service for its settings; the answer takes the reply. A setting whose change is unsent,
 * or arrived only after the question was asked, is newer here than in the reply: it is fetched again afterwards.
 */
export function expectServerSettings(): (settings: Record<string, unknown>) => void {
  const askedAt = settledCount
  return settings => {
    if (!userstorageIsEnabled()) return
    const unsentNames = new Set(unsent().flatMap(({ names }) => names))
    const entries = Object.entries(settings)
    const current = entries.filter(([name]) => !unsentNames.has(name) && (settledAt.get(name) ?? 0) <= askedAt)
    storeServerSettings(Object.fromEntries(current))
    if (current.length === entries.length) return
    isFetchDue = true
    void sendUnsentSettings()
  }
}

/** False when the service will never take this change. Throws when a later try may succeed. */
async function post({ path, fields }: Change): Promise<boolean> {
  const body = new URLSearchParams({ ...fields, clientId: getAppState().user.clientId ?? "" })
  try {
    await ajax(path, { method: "POST", body })
    return true
  } catch (error) {
    if (!(error instanceof HTTPError && [400, 404, 413].includes(error.status))) throw error
    reportLog(error)
    return false
  }
}

function settle({ id, names }: Change, isTaken: boolean) {
  writeUserstorageJson(
    UNSENT_KEY,
    unsent().filter(change => change.id !== id),
  )
  settledCount += 1
  for (const name of names) settledAt.set(name, settledCount)
  if (!isTaken) isFetchDue = true
  waiting.get(id)?.(isTaken)
  waiting.delete(id)
}

/** Read anew each time: other windows of the browser share the queue. */
function unsent(): Change[] {
  const stored = readUserstorageJson<Change[]>(UNSENT_KEY)
  return Array.isArray(stored) ? stored : []
}
