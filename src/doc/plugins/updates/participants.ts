import { hooks, ioc, reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { isAppStateInitialized } from "../../../org/state/store"
import { getUserDisplayName, getUserEmail, getUserIdText, isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { isSharedList } from "../../classes/readers"
import { hashedEmailKey, mentionParser, type Names, plainEmailKey, storedParent } from "../../collaboration"
import { getProjectTrees } from "../../lookups/open-trees"
import { isInOperationBatch } from "../../undo/batches"
import { changeOutline } from "../../undo/change-outline"
import { EntryPatches } from "./entry-patches"

/** Answers who takes part in what, and keeps the lists up to date with invitations and names. */
export function registerParticipants(): void {
  hooks.middleware("item:participants", participantsOf)
  hooks.middleware("app:userNames", userNames)

  hooks.middleware("sharing:email:added", ({ item, email }, next) => {
    const list = listOf(item.toDestination())
    if (list.get(plainEmailKey(email)) === undefined) {
      applyWithInvitation(list.set(hashedEmailKey(email), `${email.split("@")[0]} (invited)`))
    }
    next()
  })
  hooks.middleware("sharing:email:removed", ({ item, email, userId }, next) => {
    const list = withoutInvitation(listOf(item.toDestination()), email)
    if (userId != null) list.set(String(userId), undefined)
    applyWithInvitation(list)
    next()
  })
  hooks.middleware("user:name-changed", (_, next) => {
    areNamesStale = true
    changeOutline(renameCurrentUser, { undoStep: "none" })
    next()
  })

  hooks.middleware("project-tree:created", treesChanged)
  hooks.middleware("project-tree:refresh", treesChanged)
  hooks.middleware("operation:make-shared-subtree-placeholder", treesChanged)
  reactor.plug({
    reactor: {
      App: { init: joinAddedLists },
      ItemOperation: { batchApplied: () => (areNamesStale = true) },
      ProjectItem: {
        metadataChanged: ({ item }) => noteNames(item),
        duplicate: ({ original, duplicate }) => keepMentionedNames(original, duplicate),
      },
    },
  })
}

/** Enters the user where a change of the item shows: at a shared list's root, or at the shared items above it. */
export function addCurrentUserToParticipantsList(item: Item): void {
  const destination = item.toDestination()
  const tree = destination.projectTree
  if (tree?.isShared()) join(tree.getRootProject())
  else for (let above = destination.pa; above; above = above.pa) if (above.shared_info) join(above)
}

export function join(holder: Item): void {
  if (!isLoggedIn()) return
  withoutInvitation(listOf(holder), getUserEmail()).set(getUserIdText(), getUserDisplayName()).apply()
}

export function leave(holder: Item): void {
  if (isLoggedIn()) withoutInvitation(listOf(holder), getUserEmail()).set(getUserIdText(), undefined).apply()
}

/** As a part of the invitation's undo step, never as a step of its own. */
function applyWithInvitation(list: EntryPatches) {
  changeOutline(() => list.apply(), { undoStep: isInOperationBatch() ? "own" : "none" })
}

const listOf = (holder: Item) => new EntryPatches(holder, "participants")

const withoutInvitation = (list: EntryPatches, email = "") =>
  list.set(hashedEmailKey(email), undefined).set(plainEmailKey(email), undefined)

function allHolders(): Item[] {
  return getProjectTrees().flatMap(tree => [
    ...(tree.isShared() ? [tree.rootProject] : []),
    ...tree.getSharedProjects(),
  ])
}

/** Others write them, also names of a million characters. Each row that mentions such a person would have to show all. */
function entriesOf(people: unknown): [string, string][] {
  if (typeof people !== "object" || people === null) return []
  return Object.entries(people).flatMap(([key, name]) => (typeof name === "string" ? [[key, name.slice(0, 100)]] : []))
}

function participantsOf(item: Item): Names {
  // A record, since it lists numeric keys first and rising.
  const found: Record<string, string> = Object.create(null)
  for (let each: Item | undefined = item.toDestination(); each; each = storedParent(each)) {
    if (isSharedList(each)) for (const [key, name] of entriesOf(each.metadata.participants)) found[key] = name
  }
  return new Map(Object.entries(found))
}

/** Never pruned: what people wrote stays on the page after their list has gone. */
const names = new Map<string, string>()
let areNamesStale = true

/** A list inside one that the user follows comes without share settings, so it is no holder, but names its people. */
export function noteNames({ identity }: Item): void {
  const { ownMetadata: metadata } = identity
  if (metadata.participants) for (const [key, name] of entriesOf(metadata.participants)) names.set(key, name)
  // A copy has the names of its time.
  if (metadata.mentioned) {
    for (const [key, name] of entriesOf(metadata.mentioned)) if (!names.has(key)) names.set(key, name)
  }
}

function keepMentionedNames(original: Item, copy: Item) {
  const ids = new Set(mentionParser.fromItem(copy).map(({ id }) => id))
  const known = ids.size ? namesAround(original).filter(([id]) => ids.has(id)) : []
  if (known.length) copy.metadata.mentioned = Object.fromEntries(known)
  else delete copy.metadata.mentioned
}

/**
 * None from beyond a shared list: whoever has mentioned any numbers there would read in a copy whom the user knows from
 * elsewhere.
 */
function namesAround(item: Item): [string, string][] {
  const people: unknown[] = [item.metadata.mentioned]
  for (let each: Item | undefined = item; each; each = isSharedList(each) ? undefined : each.pa) {
    people.push(each.metadata.participants)
  }
  return people.flatMap(entriesOf)
}

function userNames(): Names {
  if (!areNamesStale || !isAppStateInitialized()) return names
  areNamesStale = false
  if (isLoggedIn()) names.set(getUserIdText(), getUserDisplayName())
  for (const holder of allHolders())
    for (const [key, name] of entriesOf(holder.metadata.participants)) names.set(key, name)
  return names
}

function renameCurrentUser() {
  for (const holder of allHolders()) {
    try {
      const list = listOf(holder)
      if (list.get(getUserIdText()) !== undefined) list.set(getUserIdText(), getUserDisplayName()).apply()
    } catch (error) {
      reportLog(error)
    }
  }
}

/** A start from the stored outline gets a newly followed list only with the first exchange, in the midst of a merge. */
function treesChanged(_: unknown, next: () => void) {
  areNamesStale = true
  if (ioc.maybe("app:is-initialized")?.()) queueMicrotask(joinAddedLists)
  next()
}

/** Puts the user's name in the place of his invitation. */
export function joinAddedLists(): void {
  const lists = getProjectTrees().filter(tree => tree.isAuxiliary() && tree.isInGlobalTree())
  if (!lists.length) return
  changeOutline(() => lists.forEach(tree => void join(tree.rootProject)), { undoStep: "none" })
}
