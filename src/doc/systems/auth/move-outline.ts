import { ajax, HTTPError, NetworkError, setCrosscheckUserId } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { view } from "../../../org/ports/view"
import type { FeatureSwitches, UserSettings } from "../../../org/state/app-state"
import { getAppState } from "../../../org/state/store"
import { escapeMarkupText } from "../../../org/text/plain-text"
import { generateGuid, guidOfCopy } from "../../../org/util/guid"
import { toJson } from "../../../org/util/to-json"
import type { Item } from "../../classes/item"
import { getSharedProjectTreeByShareId } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { ItemRecord } from "../../model/item-record"
import type { MetadataPatch } from "../../model/metadata-patch"
import { IdReplacer } from "../../rules/id-replacer"
import { PORTION, portionsOf } from "../../rules/portions-of-items"
import { settingsForm } from "../../settings/change-settings"
import { handOverUploads } from "../../storage/kept-uploads"
import { keepForUser, readUserstorageJson } from "../../storage/userstorage"
import type { PushPollResponse } from "../../sync/exchange/types"
import { isRefused } from "../../sync/explain-refusal"
import { fetchInitializationData } from "../../sync/fetch-initialization-data"
import { pushToOwnOutline } from "../../sync/rescued-words"
import { parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"

interface Change {
  type: string
  data: object
  client_timestamp?: number
}

/**
 * Gives the whole outline of this page to the account that is logged in now: the user's new one, after the service has
 * lost the former. Items keep their ids, so that mirrors, links and stars still lead to them, and nothing comes twice
 * when this is done again, or by another device of the user.
 *
 * Fails as soon as the user no longer waits for it. What the device stores stays as it is.
 */
export async function moveOutline(isWanted: () => boolean): Promise<void> {
  const { user, settings } = getAppState()
  const tree = getMainProjectTree()
  view.saveEditingContent()
  const data = await fetchInitializationData()
  const account = data.user
  const isSameUser = account?.email.toLowerCase() === user.email.toLowerCase()
  if (!account || !isSameUser) throw new Error("Another user has logged in")

  const push = async (operations: Change[], expansions = {}): Promise<void> => {
    if (!isWanted()) throw new Error("The outline is no longer wanted there")
    const isTaken = await send(operations, expansions)
    if (isTaken) return
    // Too much at once, or for a service that is busy.
    if (operations.length < 2) throw new Error(`The new account doesn't take ${operations[0]?.type}`)
    const half = Math.ceil(operations.length / 2)
    await push(operations.slice(0, half))
    await push(operations.slice(half), expansions)
  }

  setCrosscheckUserId(account.id, account.dateJoined)
  try {
    const info = data.projectTreeData.mainProjectTreeInfo
    const there = new Map(allRecords(info.rootProjectChildren).map(record => [record.id, record]))
    const items = ownRecords()
    const records = allRecords(items)

    // Before the items: with those, another device of the user has brought settings that may be newer.
    if (!records.some(({ id }) => there.has(id))) await bringSettings(settings, data.settings?.features)

    for (const portion of portionsOf(items, "None", id => there.has(id))) {
      await push(
        portion.map(({ parentid, place, items }) => ({
          type: "bulk_create",
          data: { parentid, starting_priority: place, project_trees: toJson(items) },
        })),
      )
    }

    // New items were completed when they were made. Done anew, each keeps its day, also when this was cut off before.
    const laterBy = info.dateJoinedTimestampInSeconds - tree.dateJoinedTimestampInSeconds
    const needsDay = ({ id, cp }: ItemRecord) => {
      const known = there.get(id)
      return cp !== undefined && (!known || (known.cp !== undefined && known.cp !== cp - laterBy))
    }
    const completions = records
      .filter(needsDay)
      .sort((one, other) => one.cp! - other.cp!)
      .map(({ id, cp }) => ({ type: "complete", data: { projectid: id }, client_timestamp: cp! - laterBy }))
    for (let place = 0; place < completions.length; place += PORTION) {
      await push(completions.slice(place, place + PORTION))
    }

    const metadataPatches: MetadataPatch[] = Object.entries(tree.rootProject.identity.ownMetadata.toJSON())
      .filter(([key]) => !Object.hasOwn(data.rootProjectMetadata ?? {}, key))
      .map(([key, value]) => ({ op: "add", path: [key], value }))
    const rest: Change[] = [
      { type: "edit", data: { projectid: "None", metadataPatches } },
      ...otherWords(records, there),
      ...formerShares(there, items.length),
      ...withoutFirstItem(info.rootProjectChildren, records),
    ]
    await push(rest, Object.fromEntries(tree.expansion.expandedProjects))
    const added = JSON.parse(String(settings.saved_views_json ?? "[]"))
    const body = new URLSearchParams({ saved_views_json_delta: JSON.stringify({ added }) })
    await ajax("/change_settings", { method: "POST", body })

    // Only what has arrived may be forgotten here.
    const { projectTreeData } = await fetchInitializationData()
    const arrived = new Set(allRecords(projectTreeData.mainProjectTreeInfo.rootProjectChildren).map(({ id }) => id))
    const lacking = records.filter(({ id }) => !arrived.has(id))
    if (lacking.length) throw new Error(`The new account lacks ${lacking.length} items`)
    if (!isWanted()) throw new Error("The outline is no longer wanted there")
    handOverUploads(account)
    // Some settings are only this device's.
    keepForUser(account, "settings", toJson(readUserstorageJson("settings") ?? {}))
  } catch (error) {
    setCrosscheckUserId(user.id, user.dateJoined)
    throw error
  }
}

async function bringSettings(
  { saved_views_json: _starred, features, ...settings }: UserSettings,
  there: FeatureSwitches = {},
) {
  await ajax("/change_settings", { method: "POST", body: new URLSearchParams(settingsForm(settings)) })
  for (const { codename } of getAppState().features) {
    const isOn = features[codename] === true
    if (isOn === (there[codename] === true)) continue
    await ajax(`/features/${isOn ? "enable" : "disable"}/${codename}`, { method: "POST" })
  }
}

/** Level by level. A loop, since outlines may be deep. */
function allRecords(items: ItemRecord[]): ItemRecord[] {
  const found = [...items]
  for (const { ch = [] } of found) for (const child of ch) found.push(child)
  return found
}

/**
 * The lists of others, which the new account can't see, become the user's own: nobody else may have them any more. Their
 * items get ids that all devices of the user give them: two trees with the same ones break the page once a list is shared
 * again.
 */
function ownRecords(): ItemRecord[] {
  const items = parseItemDataIntoInitializationDataFormat(getMainProjectTree().rootProject).ch ?? []
  // A list may lie in another one, and is a tree of its own, too.
  const ids = new Set<string>()
  const isFirst = (id: string) => ids.size < ids.add(id).size
  const lists: ItemRecord[] = []
  const waiting = [{ ch: items }] as Pick<ItemRecord, "ch">[]
  for (const parent of waiting) {
    parent.ch = parent.ch?.filter(({ id }) => isFirst(id))
    for (const record of parent.ch ?? []) {
      const list = record.as && getSharedProjectTreeByShareId(record.as)
      if (list) {
        const { nm, no, ch } = parseItemDataIntoInitializationDataFormat(list.rootProject)
        Object.assign(record, { nm, no, ch })
        lists.push(record)
      }
      waiting.push(record)
    }
  }
  const own = waiting[0]!.ch!
  const replacer = new IdReplacer()
  for (const { ch = [] } of lists) for (const { id } of allRecords(ch)) replacer.add(id, guidOfCopy(id, id))
  for (const record of lists.length ? allRecords(own) : []) {
    const { id, nm, no, metadata } = record
    Object.assign(record, JSON.parse(replacer.replaceIn(toJson({ id, nm, no, metadata }))))
  }
  return own
}

/**
 * Another device may have put the outline there before, with other words. Nobody knows which are newer, so the user gets
 * these, too, in one item at the top.
 */
function otherWords(records: ItemRecord[], there: ReadonlyMap<string, ItemRecord>): Change[] {
  const textOf = ({ nm = "", no = "" }: ItemRecord) => `${nm}\n${no}`
  const known = new Set([...there.values()].map(textOf))
  const words = records.filter(record => there.has(record.id) && textOf(record).trim() && !known.has(textOf(record)))
  if (!words.length) return []
  const ch = words.map(({ nm, no }) => ({ id: generateGuid(), nm, no }))
  const project_trees = toJson([{ id: generateGuid(), nm: "Written otherwise on another device", ch }])
  return [{ type: "bulk_create", data: { parentid: "None", starting_priority: 0, project_trees } }]
}

/** Nobody gets access to the new account unasked. An item at the end tells the user which lists he had shared with whom. */
function formerShares(there: ReadonlyMap<string, ItemRecord>, priority: number): Change[] {
  const lists = sharedLists().map(({ id, nameInPlainText, sharedInfo }) => {
    const people = sharedInfo!.getSortedEmailInfos().map(({ email }) => email)
    if (sharedInfo!.isSharedViaUrl()) people.push("everybody with its link")
    const link = `<a href="/#/${id.slice(-12)}">${escapeMarkupText(nameInPlainText || "Untitled")}</a>`
    return { id: guidOfCopy(id, "share"), nm: `${link}: ${escapeMarkupText(people.join(", "))}` }
  })
  const ch = lists.filter(({ id }) => !there.has(id))
  if (!ch.length) return []
  const project_trees = toJson([{ id: generateGuid(), nm: "No longer shared", ch }])
  return [{ type: "bulk_create", data: { parentid: "None", starting_priority: priority, project_trees } }]
}

/** The user's own lists to which others have access. */
export const sharedLists = (): Item[] =>
  getMainProjectTree()
    .getSharedProjects()
    .filter(({ sharedInfo }) => sharedInfo?.isSharedViaUrl() || sharedInfo?.getEmailInfos().length)

/** A new account begins with an empty item. */
function withoutFirstItem(top: ItemRecord[], records: ItemRecord[]): Change[] {
  const own = new Set(records.map(({ id }) => id))
  const [first, ...others] = top.filter(({ id }) => !own.has(id))
  const isUnused = first && !others.length && !first.nm && !first.no && !first.ch?.length && !first.metadata
  return isUnused && own.size ? [{ type: "delete", data: { projectid: first.id } }] : []
}

const retryDelayInMs = 5_000

/** Sends changes of the user's own outline, until the service answers. False when it doesn't take them. */
async function send(operations: Change[], expansions: Record<string, boolean>): Promise<boolean> {
  const body = pushToOwnOutline(operations, expansions)
  for (;;) {
    try {
      const { results, logged_out } = await ajax<PushPollResponse>("/push_and_poll", {
        method: "POST",
        body,
        timeout: 0,
      })
      if (logged_out) throw new Error("The log-in has ended")
      if (results?.[0]) return !results[0].error
    } catch (error) {
      reportLog(error)
      if ((error as HTTPError).status === 413) return false
      if (isRefused(error) || !(error instanceof HTTPError || error instanceof NetworkError)) throw error
    }
    await new Promise(resolve => setTimeout(resolve, retryDelayInMs))
    body.set("is_redo", "true")
  }
}
