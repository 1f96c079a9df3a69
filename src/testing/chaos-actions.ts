import type { ItemRecord } from "../doc/model/item-record"
import { originalIdFromVirtualId } from "../doc/model/virtual-ids"
import { outlineOfService } from "./comparable-outline"
import type { Device } from "./device"
import type { ListedItem } from "./device-program"
import type { SeededRandom } from "./random"
import { id } from "./service"

/**
 * Something that a user does in the random test of sync. To add one, give the page a command in `device-program.ts` and
 * write a line into `actions`.
 *
 * Whatever it throws fails the test, but for a `Refusal`: the page throws that for what its screen wouldn't offer.
 */
export interface Action {
  weight: number
  /** Whether the run has it now. Always, if missing. */
  when?(turn: Turn): boolean
  run(turn: Turn): unknown
}

/** One action's view of the run. */
export interface Turn {
  device: Device
  page: Device["page"]
  random: SeededRandom
  run: Run
  /** All items of the device, also those inside mirrors. */
  items: ListedItem[]
  /** No other turn has it. */
  name: string
  /** Where to put an item among its siblings. */
  place: number
  /** The id of an item. */
  any(): string
  /** The same, or the id of the root. */
  anyParent(): string
}

/** What a run remembers from turn to turn. */
export interface Run {
  /** Nothing is deleted or undone, and each item's text is left to one device: so the last word is known. */
  keepsAll: boolean
  /** What must be there in the end of such a run, by the item's id. */
  expected: Map<string, { name: string; note?: string; device: Device }>
  /** Words that were added to anybody's texts in such a run, and that nobody who saw them has taken away. */
  words: Set<string>
  /** Where items of such a run were put last, by their ids. */
  places: Map<string, Place>
  /** The id of the list that ann shares with bob, in runs that have one, and its latest link. */
  sharedList: string
  /** One of ann's devices. */
  owner?: Device
  token: string
  /** The token of bob's latest invitation. */
  invitation?: string
  /** The last items moved together, and where the first one was. */
  moved: { ids: string; from: string }
}

export interface Place {
  /** The only one that has moved the item, or created it. */
  device: Device | undefined
  parent: string | undefined
  isNew: boolean
  /** Counts on through the run. */
  turn: number
  /** The sibling that the item was put below. */
  above: string | undefined
}

/** Copies of copies would soon fill the memory. */
const hasRoom = ({ items }: Turn) => items.length < 300
const mayLose = ({ run }: Turn) => !run.keepsAll
const isShared = ({ run }: Turn) => run.sharedList !== ""
const isOwner = (turn: Turn) => isShared(turn) && turn.device.name.startsWith("ann")
const isGuest = (turn: Turn) => isShared(turn) && !isOwner(turn)

export const actions: Record<string, Action> = {
  create: { weight: 6, run: create },
  rename: { weight: 5, run: turn => write(turn, "name", turn.name) },
  note: { weight: 2, run: turn => write(turn, "note", turn.name) },
  "add a word": { weight: 6, run: addWord },
  split: { weight: 2, when: turn => mayLose(turn) && hasRoom(turn), run: ({ page, any }) => page.split(any(), 1) },
  join: { weight: 1, when: mayLose, run: ({ page, any }) => page.join(any()) },
  "paste into a name": {
    weight: 1,
    when: turn => mayLose(turn) && hasRoom(turn),
    run: ({ page, any, name }) => page.pasteLines(any(), 1, `${name}a ${name}b`),
  },
  link: {
    weight: 1.5,
    run: turn => write(turn, "name", `<a href="http://localhost/#/${turn.any().slice(-12)}">${turn.name}</a>`),
  },
  mark: {
    weight: 2,
    run: ({ page, any, random, name }) =>
      page.mark(any(), random.pick(["x", "y"]), JSON.stringify(random.pick([name, null, { deep: name }]))),
  },
  complete: { weight: 2, run: ({ page, any }) => page.complete(any()) },
  uncomplete: { weight: 1, run: ({ page, any }) => page.uncomplete(any()) },
  move: { weight: 5, run: turn => move(turn, turn.any(), turn.anyParent()) },
  "move several": {
    weight: 3,
    run: turn => moveSeveral(turn, [...new Set([turn.any(), turn.any(), turn.any()])].join(), turn.anyParent()),
  },
  "move them on": {
    weight: 3,
    run: turn => moveSeveral(turn, turn.run.moved.ids, turn.random.pick([turn.run.moved.from, turn.anyParent()])),
  },

  "paste lines": {
    weight: 2,
    when: hasRoom,
    run: ({ page, anyParent, place, name }) =>
      page.paste(anyParent(), place, JSON.stringify([{ nm: name, ch: [{ nm: `${name}a` }] }, { nm: `${name}b` }])),
  },
  mirror: {
    weight: 2.5,
    when: hasRoom,
    run: ({ page, any, anyParent, place }) => page.mirror(any(), anyParent(), place),
  },
  duplicate: {
    weight: 1,
    when: hasRoom,
    run: ({ page, any, anyParent, place }) => page.duplicate(any(), anyParent(), place),
  },
  copy: { weight: 0.5, run: ({ page, any }) => page.copy(any()) },
  paste: { weight: 1.5, when: hasRoom, run: ({ page, anyParent, place }) => page.pasteCopied(anyParent(), place) },
  "fresh copy": { weight: 0.3, run: ({ page }) => page.askForFreshCopy() },

  cut: { weight: 1, when: mayLose, run: ({ page, any }) => page.cut(any()) },
  "cut and paste": {
    weight: 1.5,
    when: turn => mayLose(turn) && hasRoom(turn),
    run({ page, any, anyParent, place }) {
      const [id, parent] = [any(), anyParent()]
      page.cut(id)
      page.pasteCopied(parent, place)
      return `${id} below ${parent}`
    },
  },
  remove: { weight: 2, when: mayLose, run: ({ page, any }) => page.remove(any()) },
  detach: { weight: 1, when: turn => mayLose(turn) && hasRoom(turn), run: detach },
  trash: { weight: 1, when: mayLose, run: useTrash },
  undo: { weight: 3, when: mayLose, run: ({ page }) => page.undo() },
  redo: { weight: 1, when: mayLose, run: ({ page }) => page.redo() },

  "share by link": {
    weight: 1,
    when: isOwner,
    run: ({ page, run, random }) => (run.token = page.shareByLink(run.sharedList, 1 + random.below(3))),
  },
  "stop link": { weight: 0.5, when: isOwner, run: ({ page, run }) => page.stopLink(run.sharedList) },
  invite: {
    weight: 1,
    when: isOwner,
    run({ page, run, random }) {
      page.shareWith(run.sharedList, "bob@example.org", 1 + random.below(3))
      run.invitation = page.invitationToken(run.sharedList, "bob@example.org")
    },
  },
  uninvite: {
    weight: 0.4,
    when: isOwner,
    run: ({ page, run }) => page.stopSharingWith(run.sharedList, "bob@example.org"),
  },
  unshare: { weight: 0.3, when: isOwner, run: ({ page, run }) => page.unshare(run.sharedList) },
  "follow the link": { weight: 1, when: isGuest, run: ({ device, run }) => followLink(device, run.token) },
  "mark read": { weight: 3, when: isShared, run: ({ page, any }) => page.markRead(any(), false) },
  "mark all read": { weight: 2, when: isShared, run: ({ page, anyParent }) => page.markRead(anyParent(), true) },
  mention: {
    weight: 3,
    when: turn => isShared(turn) && mayLose(turn),
    run: ({ page, any, name, random }) => page.rename(any(), name + page.mention(1 + random.below(2))),
  },
  comment: { weight: 3, when: turn => isShared(turn) && hasRoom(turn), run: comment },
  "accept the invitation": {
    weight: 3,
    when: turn => isGuest(turn) && turn.run.invitation !== undefined,
    run: ({ device, run }) => followLink(device, run.invitation!),
  },
  "team space": { weight: 2, when: isShared, run: switchTeamSpace },
  forge: { weight: 12, when: isGuest, run: forge },
  "fresh copy of the list": { weight: 1.5, when: isGuest, run: ({ page }) => page.askForFreshLists() },
}

/**
 * Adds the list to the user's outline, as its own page does. False when the link has ended, and while the user has to
 * wait, after many tries of such links.
 */
export async function followLink({ network }: Device, access_token: string): Promise<boolean> {
  const { share_id } = await network.request("/get-share-id/", { access_token }).catch((error: Error) => {
    if (!error.message.startsWith("429")) throw error
    return {}
  })
  if (share_id) await network.request("/add_shared_subtree", { share_id })
  return Boolean(share_id)
}

/** Mirrors have no name of their own. */
function detach({ page, items, random }: Turn): string {
  const id = random.pick(items.filter(([, , , name]) => !name))?.[0] ?? "missing"
  page.detach(id)
  return id
}

/** Restores a deleted item, or removes it for good. */
async function useTrash({ device, random }: Turn): Promise<string> {
  const { deleted_nodes } = await device.network.request(`/trash/contents/${Number.MAX_SAFE_INTEGER}/0/`)
  if (!deleted_nodes.length) return "is empty"
  const { projectid } = random.pick<{ projectid: string }>(deleted_nodes)
  const action = random.pick(["restore", "restore", "delete_permanently"])
  const { succeeded } = await device.network.request(`/trash/${action}/${projectid}/`, {})
  return `${action} ${projectid}: ${succeeded}`
}

/** The service refuses it to those who may not share, and for a list that isn't shared just now. */
async function switchTeamSpace({ device, run, random }: Turn): Promise<string> {
  const change = random.pick(["enable", "enable", "disable"])
  // The list is ann's, whose account is the first.
  const form = { project_id: run.sharedList, owner_id: "1" }
  try {
    await device.network.request(`/api/team-spaces/${change}/`, form)
    return change
  } catch (error) {
    if (!(error as Error).message.startsWith("403")) throw error
    return `${change} was refused`
  }
}

/** Pushes operations that no page would send: each names something outside the list, so none may change anything. */
async function forge({ device, run, random, name }: Turn): Promise<string> {
  const before = await dataOf(run.owner!)
  const { inside, outside } = before
  if (!outside.length) return "found nothing outside"
  const own = () => random.pick(inside) ?? run.sharedList
  const others = () => random.pick(outside)!
  const fresh = id(String(Number.parseInt(name, 10)))
  const gone = random.pick(before.deleted) ?? others()
  const place = { priority: 0 }
  const address = { shared_email: "eve@example.org", permission_level: 3, access_token: `${name}ForEve` }
  const operations: [type: string, data: object][] = [
    ["edit", { projectid: others(), name, metadataPatches: [{ op: "add", path: ["x"], value: name }] }],
    ["complete", { projectid: others() }],
    ["uncomplete", { projectid: others() }],
    ["create", { projectid: fresh, parentid: others(), ...place }],
    ["create", { projectid: others(), parentid: own(), ...place }],
    ...[fresh, gone].map((id): [string, object] => [
      "bulk_create",
      { parentid: others(), starting_priority: 0, project_trees: JSON.stringify([{ id, nm: name }]) },
    ]),
    ["move", { projectid: others(), parentid: own(), ...place }],
    ["move", { projectid: own(), parentid: others(), ...place }],
    ["bulk_move", { projectids_json: JSON.stringify([own(), others()]), parentid: own(), ...place }],
    ["bulk_move", { projectids_json: JSON.stringify([own()]), parentid: others(), ...place }],
    ["undelete", { projectid: gone, parentid: others(), ...place }],
    ["delete", { projectid: others() }],
    ["share", { projectid: others() }],
    ["add_shared_url", { projectid: others(), permission_level: 3, access_token: `${name}ForAll` }],
    ["add_shared_email", { projectid: others(), ...address }],
    ["remove_shared_email", { projectid: others(), shared_email: "bob@example.org" }],
    ["register_shared_email_user", { projectid: others(), access_token: address.access_token, user_id: 2 }],
    ["remove_shared_url", { projectid: others() }],
    ["unshare", { projectid: others() }],
    ["enable_team_space", { projectid: others() }],
    ["make_shared_subtree_placeholder", { projectid: others(), added_shared_project_share_id: before.share }],
    ["set_read_state", { read_state_changes: { [others()]: 1 } }],
  ]
  const tree = {
    share_id: before.share,
    most_recent_operation_transaction_id: "1",
    operations: operations.map(([type, data]) => ({ type, data, client_timestamp: 1 })),
  }
  const form = { client_id: "forger", push_poll_id: name, push_poll_data: JSON.stringify([tree]) }
  await device.network.request("/push_and_poll", form)
  const after = await dataOf(run.owner!)
  if (after.text !== before.text) throw new Error(`A follower changed\n${before.text}\nto\n${after.text}`)
  return "changed nothing"

  /** All that the service holds for the list's owner, and what of it lies where. */
  async function dataOf({ network }: Device) {
    const data = await network.request("/get_initialization_data")
    const { deleted_nodes } = await network.request(`/trash/contents/${Number.MAX_SAFE_INTEGER}/0/`)
    const inside: string[] = []
    const outside: string[] = []
    let share = "none"
    const read = (records: ItemRecord[], isInside: boolean) => {
      for (const { id, ch = [], shared } of records) {
        const isIn = isInside || id === run.sharedList
        if (id === run.sharedList) share = shared?.share_id ?? share
        ;(isIn ? inside : outside).push(id)
        read(ch, isIn)
      }
    }
    read(data.projectTreeData.mainProjectTreeInfo.rootProjectChildren, false)
    const text = [outlineOfService(data), data.settings.read_states, deleted_nodes]
      .map(each => JSON.stringify(each))
      .join("\n")
    return { inside, outside, share, deleted: deleted_nodes.map((node: { projectid: string }) => node.projectid), text }
  }
}

function create(turn: Turn): string {
  const { page, anyParent, place, name, run, device } = turn
  const parent = anyParent()
  const id = page.create(parent, place, name)
  if (page.text(id, "name") !== name) throw new Error(`${name} wasn't made below ${parent}`)
  // What was made inside a mirror lies below the original.
  if (run.keepsAll) run.expected.set(page.shownId(id), { name, device })
  notePlaces(turn, [id], page.isPlain(id), true)
  return id
}

function comment({ page, any, name, run, device }: Turn): string {
  const id = page.comment(any(), name)
  const text = page.text(id, "name")!
  if (!text.endsWith(name) || page.isReadOnly(id)) throw new Error(`The comment ${id} isn't its author's ${name}`)
  if (run.keepsAll) run.expected.set(id, { name: text, device })
  return id
}

function write({ page, run, items, any, random, device, name }: Turn, field: "name" | "note", text: string): string {
  const isOwn = ([id]: ListedItem) => run.expected.get(page.shownId(id))?.device === device
  const id = run.keepsAll ? (random.pick(items.filter(isOwn))?.[0] ?? "missing") : any()
  const shownId = page.shownId(id)
  const change = (id: string, text: string) => (field === "name" ? page.rename(id, text) : page.note(id, text))
  for (const word of page.text(shownId, field)?.split(/\W+/) ?? []) run.words.delete(word)
  // In two steps, as typing is saved. The first may remove a link, and with it the row that the link had made.
  change(id, name.slice(0, 1))
  change(shownId, text)
  if (page.text(shownId, field) !== text) throw new Error(`${id} hasn't taken the ${field} ${text}`)
  const expected = run.expected.get(shownId)
  if (expected) expected[field] = text
  return id
}

function addWord({ page, run, any, random, name }: Turn): string {
  const id = any()
  const field = random.pick(["name", "note"] as const)
  const words = (page.text(id, field) ?? "").split(/ (?![^<]*>)/)
  const isFormatted = words.some(word => word.includes("<"))
  words.splice(isFormatted ? random.pick([0, words.length]) : random.below(words.length + 1), 0, name)
  const text = words.join(" ").trim()
  if (field === "name") page.rename(id, text)
  else page.note(id, text)
  if (run.keepsAll) run.words.add(name)
  return `${field} of ${id}: ${text}`
}

function moveSeveral(turn: Turn, ids: string, to: string): string {
  turn.run.moved = { ids, from: turn.items.find(([id]) => ids.startsWith(id))?.[1] ?? "None" }
  return move(turn, ids, to)
}

function notePlaces({ page, run, device, items: before }: Turn, ids: string[], isPlain: boolean, isNew = false) {
  if (!run.keepsAll) return
  const items: ListedItem[] = JSON.parse(page.items())
  const parentOf = (id: string, list: ListedItem[]) => list.find(([each]) => each === id)?.[1]
  // The service may refuse a move, as a whole. Those that stood there before then stand there as they did.
  const isSure = isPlain && new Set(ids.map(id => parentOf(id, before) === parentOf(id, items))).size === 1
  const turn = 1 + Math.max(-1, ...[...run.places.values()].map(place => place.turn))
  for (const id of ids) {
    const parent = parentOf(id, items)
    const siblings = items.filter(([, each]) => each === parent).map(([each]) => each)
    const former = run.places.get(id)
    const isOwn = isSure && (!former || former.isNew || former.device === device)
    const above = siblings[siblings.indexOf(id) - 1]
    run.places.set(id, { device: isOwn ? device : undefined, parent, isNew, turn, above })
  }
}

/** Among plain items of one's own, a move must be refused just when it would put an item inside itself. */
function move(turn: Turn, ids: string, to: string): string {
  const { page, place, items } = turn
  const moving = ids.split(",")
  const isPlain = [...moving, to].every(id => page.isPlain(id))
  const parents = new Map(items.map(([id, parent]) => [id, parent]))
  let isCircle = false
  for (let id: string | undefined = to; id; id = parents.get(id)) isCircle ||= moving.includes(id)

  const isMoved = page.move(ids, to, place)
  const outcome = `${ids} below ${to} was ${isMoved ? "allowed" : "refused"}`
  if (isMoved) notePlaces(turn, moving.map(originalIdFromVirtualId), isPlain)
  if (!isPlain) return outcome
  if (isMoved === isCircle) throw new Error(`Moving ${outcome}`)
  const left = (JSON.parse(page.items()) as ListedItem[]).filter(([id, parent]) => moving.includes(id) && parent !== to)
  if (isMoved && left.length) throw new Error(`Not moved below ${to}: ${left}`)
  return outcome
}
