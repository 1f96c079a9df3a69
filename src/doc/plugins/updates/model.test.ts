import { beforeEach, expect, test, vi } from "vitest"
import type { App } from "../../../metal/app"
import { hooks, ioc, reactor } from "../../../metal/registries"
import { getAppState, initializeAppState, updateState } from "../../../org/state/store"
import { readRecords, sharedOutline, treeOf } from "../../../testing/outline"
import type { Item } from "../../classes/item"
import {
  featureTime,
  formatRelativeTime,
  getParticipants,
  getUserNames,
  hashedEmailKey,
  mentionMarkup,
  mentionParser,
  readStates,
  updatesOf,
} from "../../collaboration"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree, getProjectTrees } from "../../lookups/open-trees"
import type { ItemRecord } from "../../model/item-record"
import { makeOperation } from "../../operations/make-operation"
import { changeOutline as act } from "../../undo/change-outline"
import { clearStacks, undo } from "../../undo/undo"
import { counterOfAll, unreadAnnotationsOf } from "./counters"
import updatesModelProvider from "./model"
import { applyReadStateChanges, replaceReadStates } from "./read-marks"

const [ME, OWNER, THIRD] = [1, 2, 3]
const DAY = 86_400
const JOINED = 1_700_000_000
/** The present as a client timestamp, and in feature time. */
const CLIENT_NOW = 100 * DAY
const NOW = featureTime.toFeatureTimestamp((JOINED + CLIENT_NOW) * 1000)

updatesModelProvider.register!(ioc as unknown as App)
ioc.resolver("app:is-initialized", () => () => true)

beforeEach(() => {
  vi.useFakeTimers({ now: (JOINED + CLIENT_NOW) * 1000, toFake: ["Date"] })
  const user = { id: ME, email: "me@example.org", fullName: "Me" } as never
  initializeAppState({ user, settings: { features: { update_notifications: true } } })
  replaceReadStates()
  clearStacks()
})

/** The user's outline "own(…)", with another user's "list" below "own" that he added ten days ago. */
async function follow(list: string, info = {}) {
  treeOf([{ id: "own", nm: "own", ch: [{ id: "place", as: "share", ct: CLIENT_NOW - 10 * DAY }] }])
  sharedOutline(list, "share", info)
  await Promise.resolve()
}

const item = (id: string) => findItemByProjectIdGlobally(id)!
const unread = () => counterOfAll(item("None")).allUnread().sort().join(" ")
const mention = (id: number, by: number, ts: number) => mentionMarkup({ id: String(id), by, ts })
const operations = () => getProjectTrees().flatMap(tree => tree.getPendingOperationList())

function remote(of: Item, type: "edit" | "move" | "complete" | "uncomplete", data: object = {}) {
  const operation = makeOperation(type, { projectid: of.id, ...data }, CLIENT_NOW)
  const tree = getProjectTrees().find(each => each === of.projectTree)!
  tree.operationRunner.applyConcurrentRemoteOperationTransactions([
    { id: 1, ops: [operation], client_timestamp: CLIENT_NOW },
  ])
}

const stamp = (id: string, changes: unknown) =>
  remote(item(id), "edit", { metadataPatches: [{ op: "add", path: ["changes"], value: changes }] })

const by = (user: unknown, ts: unknown = NOW) => ({ by: user, ts })

test.each<[string, Partial<ItemRecord>, unknown, string]>([
  ["an item of the owner", { ct: CLIENT_NOW }, {}, "added"],
  ["one of the user's", { ct: CLIENT_NOW, cb: ME }, { et: by(ME) }, ""],
  ["an edit by the creator", { ct: CLIENT_NOW, cb: THIRD }, { et: by(THIRD) }, "added"],
  ["an edit by another", { ct: CLIENT_NOW, cb: THIRD }, { et: by(OWNER), mv: by(OWNER) }, "added edited moved"],
  ["a completion", { cp: CLIENT_NOW }, { cp: { by: OWNER } }, "completed"],
  ["one that was taken back", {}, { cp: { by: OWNER } }, ""],
  ["one without a stamp", { cp: CLIENT_NOW }, {}, ""],
  ["a mention of another", {}, { mn: { "3_2": NOW } }, "mentioned"],
  ["an edit within three days before following", {}, { et: by(OWNER, NOW - 13 * DAY + 1) }, "edited"],
  ["an edit before that", {}, { et: by(OWNER, NOW - 13 * DAY) }, ""],
  ["malformed stamps", {}, { et: by("2"), mv: by(2, 1e300), mn: { 1: NOW, "1_x": NOW, "1_2": {} }, cp: 7 }, ""],
  ["stamps that are no record", {}, null, ""],
])("%s", async (_, fields, changes, actions) => {
  await follow("list(a)")
  Object.assign(item("a"), fields)
  stamp("a", changes)
  expect(
    unreadAnnotationsOf(item("a"))
      .map(({ action }) => action)
      .join(" "),
  ).toBe(actions)
  expect(unread()).toBe(actions && "a")
})

test.each([
  [{ "b.all": NOW }, "a list"],
  [{ "b.all": NOW - 1 }, "a b c list"],
  [{ b: NOW }, "a c list"],
  [{ "own.all": NOW, "b.all": NOW - 50 }, ""],
  [{ "list.all": NOW - 50, c: NOW }, "a b list"],
])("the marks %j leave unread: %s, also when they come before the list", async (marks, left) => {
  const arrive = async () => {
    await follow("list(a b(c))")
    for (const id of ["list", "a", "b", "c"]) stamp(id, { et: by(OWNER) })
  }
  await arrive()
  expect(unread()).toBe("a b c list")
  applyReadStateChanges(marks)
  expect(unread()).toBe(left)

  replaceReadStates()
  treeOf([])
  applyReadStateChanges(marks)
  await arrive()
  expect(unread()).toBe(left)
})

test.each([
  ["a", "markRead"],
  ["list", "markSubtreeRead"],
] as const)("a change from a clock that runs ahead is read when %s gets %s, and hides no other", async (id, mark) => {
  await follow("list(a b)")
  stamp("a", { et: by(OWNER, NOW + 300.5) })
  act(() => updatesOf(item(id))![mark]())
  expect(unread()).toBe("")
  expect(readStates.get("a")).toBe(NOW + 301)
  stamp("b", { et: by(THIRD, NOW + 1) })
  expect(unread()).toBe("b")
})

test.each([
  ["a", "markRead"],
  ["list", "markSubtreeRead"],
] as const)("what was written before %s got %s, and comes after that, is told", async (id, mark) => {
  await follow("list(a b)")
  // Its author wrote in it for a while.
  Object.assign(item("a"), { ct: CLIENT_NOW - 3 * DAY - 5, cb: THIRD })
  stamp("a", { et: by(THIRD, NOW - 2 * DAY) })
  act(() => updatesOf(item(id))![mark]())
  expect(unread()).toBe("")
  stamp("a", { et: by(THIRD, NOW - 2 * DAY), mn: { "1_2": NOW - DAY } })
  stamp("b", { et: by(OWNER, NOW - 3 * DAY + 1) })
  expect(unread()).toBe("a b")
})

test("thousands are marked by a small operation, and a subtree's mark replaces older ones in it", async () => {
  await follow(`list(${Array.from({ length: 3000 }, (_, place) => `n${place}`).join(" ")})`)
  for (let place = 0; place < 3000; place++) stamp(`n${place}`, { et: by(OWNER, NOW - place) })
  act(() => updatesOf(item("list"))!.markSubtreeRead())
  expect(unread()).toBe("")
  expect(readStates.size).toBe(1001)
  vi.setSystemTime((JOINED + CLIENT_NOW + 3 * DAY) * 1000)
  for (const id of ["n0", "list", "None"]) {
    act(() => updatesOf(item(id))!.markSubtreeRead())
    expect(readStates.size).toBe(id === "n0" ? 1001 : 1)
    expect(readStates.get(`${id}.all`)).toBe(NOW)
  }
})

test("the counts follow completing again, deleting and undoing that, though no stamp changes", async () => {
  await follow("list(a(b))")
  stamp("b", { cp: { by: OWNER } })
  const steps = [
    () => remote(item("b"), "complete"),
    () => remote(item("b"), "uncomplete"),
    () => remote(item("b"), "complete"),
    () => act(() => item("a").applyLocalDelete()),
    () => undo(),
  ]
  expect(unread()).toBe("")
  const counts = steps.map(step => {
    step()
    return unread()
  })
  expect(counts).toEqual(["b", "", "b", "", "b"])
})

test("a mention of the user is counted apart, and alone with the switch", async () => {
  await follow("list(a b)")
  stamp("a", { et: by(OWNER), mn: { "1_2": NOW } })
  stamp("b", { et: by(OWNER) })
  const counts = () => [updatesOf(item("own"))!.updatesCountToShow(), updatesOf(item("own"))!.mentionsCountToShow()]
  expect(counts()).toEqual([1, 1])
  const { settings } = getAppState()
  updateState({ settings: { ...settings, features: { ...settings.features, mentions_updates_only: true } } })
  expect(counts()).toEqual([0, 1])
})

test("what was read stays read when it is moved, by one mark after the merge and no undo step", async () => {
  await follow("list(read(a) other)")
  stamp("a", { et: by(OWNER, NOW - 5) })
  act(() => updatesOf(item("read"))!.markSubtreeRead())
  clearStacks()
  remote(item("a"), "move", { parentid: "other", priority: 0 })
  await Promise.resolve()
  expect(unread()).toBe("")
  expect(Object.fromEntries(readStates)).toEqual({ "read.all": NOW - 3 * DAY, a: NOW - 5, "a.all": NOW - 3 * DAY })
  expect(getMainProjectTree().getPendingOperationList()).toHaveLength(2)
  expect(undo()).toBe(false)
})

test("an edit and its stamps are one operation, whose undo leaves the stamps of others", async () => {
  await follow("list(a)")
  const before = operations().length
  act(() => item("a").applyLocalEdit(`hi ${mention(THIRD, OWNER, 5)}`))
  expect(operations()).toHaveLength(before + 1)
  expect(item("a").name).toBe(`hi ${mention(THIRD, ME, NOW)}`)
  expect(item("a").metadata.changes).toEqual({ et: by(ME), mn: { "3_1": NOW } })

  remote(item("a"), "edit", { metadataPatches: [{ op: "add", path: ["changes", "mv"], value: by(OWNER) }] })
  undo()
  expect(item("a").metadata.changes).toEqual({ mv: by(OWNER) })
})

test("moves are stamped, but not indenting, nor a refused move; a copy leaves the stamps behind", async () => {
  await follow("list(a(b) c)")
  hooks("move:indent-outdent", {}, () => act(() => item("a").moveUnder([item("c")], 0)).length > 0)
  act(() => item("b").moveUnder([item("a")], 0))
  expect([item("a").metadata.changes, item("c").metadata.changes]).toEqual([undefined, undefined])
  act(() => item("place").moveUnder([item("c")], 0))
  expect(item("c").metadata.changes).toEqual({ mv: { ...by(ME), from: "a" } })

  stamp("b", { et: by(OWNER) })
  remote(item("b"), "edit", { name: mention(THIRD, OWNER, 5) })
  const [copy] = act(() => item("place").duplicateUnder([item("a")], 0))
  expect(copy!.children[0]!.metadata.changes).toEqual({ mn: { "3_1": NOW } })
})

test("a private outline gets no stamps, and an item holds its participants from the moment it is shared", () => {
  treeOf(readRecords("a(b) c"))
  act(() => {
    item("b").applyLocalEdit("text")
    item("b").applyLocalComplete()
    item("a").moveUnder([item("c")], 0)
  })
  expect(["a", "b", "c"].map(id => item(id).metadata.toJSON())).toEqual([{}, {}, {}])

  act(() => {
    item("a").applyLocalShare()
    hooks("sharing:email:added", { item: item("a"), email: "abc" }, undefined)
  })
  expect(Object.fromEntries(getParticipants(item("b")))).toEqual({ 1: "Me", d_96354: "abc (invited)" })
  expect(getUserNames().get("d_96354")).toBe("abc (invited)")
  hooks("sharing:email:removed", { item: item("a"), email: "abc", userId: ME }, undefined)
  expect(getParticipants(item("b")).size).toBe(0)
})

test.each([
  { isReadOnly: false, names: ["Me", "Ann"] },
  { isReadOnly: true, names: ["Ann", "me (invited)"] },
])(
  "a follower without share settings knows the names, and joins if he may write: %j",
  async ({ isReadOnly, names }) => {
    const participants = { 2: "Ann", 3: { not: "text" }, [hashedEmailKey("me@example.org")]: "me (invited)" }
    await follow("list(a)", { isReadOnly, rootProject: { id: "list", metadata: { participants } } })
    reactor.fire("App", "init", { data: {} as never })
    expect([...getParticipants(item("a")).values()]).toEqual(names)
    expect(getUserNames().get("2")).toBe("Ann")
    expect(getMainProjectTree().rootProject.metadata.searchForChangesAfter).toBe(CLIENT_NOW)
    expect(undo()).toBe(false)
  },
)

test("a follower knows the names of people who are only in a list inside the one that he follows", async () => {
  await follow("list(a)", { rootProjectChildren: [{ id: "a", metadata: { participants: { 7: "Dan" } } }] })
  expect(getUserNames().get("7")).toBe("Dan")
  remote(item("a"), "edit", { metadataPatches: [{ op: "add", path: ["participants", "8"], value: "Eve" }] })
  expect(getUserNames().get("8")).toBe("Eve")
})

test("a copy names whom its text mentions, for when the list is gone, and nobody else", async () => {
  treeOf([{ id: "own" }, { id: "other", shared: {}, metadata: { participants: { 13: "Ida" } } }])
  const participants = { 10: "Fay", 11: "Gus", 14: "N".repeat(1e6) }
  await follow("list(a)", { rootProject: { id: "list", metadata: { participants } } })
  // The number of somebody whom the user knows from another list may be a guess.
  remote(item("a"), "edit", { name: `ask ${[10, 13, 14].map(id => mention(id, OWNER, 5))}` })
  const [copy] = act(() => item("own").duplicateUnder([item("list")], 0))
  expect(copy!.metadata.toJSON()).toEqual({})
  expect(copy!.children[0]!.metadata.mentioned).toEqual({ 10: "Fay", 14: "N".repeat(100) })

  const renamed = [{ id: "list", shared: {}, metadata: { participants: { 10: "Fay Ray" } } }]
  treeOf([{ id: "copy", metadata: { mentioned: { 10: "Fay", 12: "Hal" } } }, ...renamed])
  expect([getUserNames().get("10"), getUserNames().get("12")]).toEqual(["Fay Ray", "Hal"])
})

test.each([
  ["a shared one only those of its list", { shared: {} }, { 10: "Fay" }],
  ["one's own those of all lists that once were around it", {}, { 10: "Fay", 13: "Ida" }],
])("of the people that a row mentions, the copy of %s", (_, sharing, names) => {
  const a = { id: "a", nm: [10, 13].map(id => mention(id, OWNER, 5)).join(" ") }
  const list = { id: "list", ...sharing, metadata: { participants: { 10: "Fay" } }, ch: [a] }
  treeOf([{ id: "once", metadata: { participants: { 13: "Ida" } }, ch: [list] }])
  const [copy] = act(() => item("list").duplicateUnder([item("a")], 0))
  expect(copy!.metadata.mentioned).toEqual(names)
})

test("mentions are written escaped, and read with the last time of each pair", () => {
  treeOf([])
  expect(mentionMarkup({ id: '1"><b>', by: 2, ts: 3 })).toContain('id="1&quot;&gt;&lt;b&gt;"')
  // The second one comes from a clock that runs ahead.
  const name = `${mention(3, 2, 5)} ${mention(4, 2, NOW + 2)} &lt;mention id="9" by="9"&gt;`
  expect(mentionParser.parse(name, mention(3, 2, 4))).toEqual({ "3_2": 4, "4_2": NOW + 2 })
})

test.each([
  [0, "1s ago"],
  [44, "44s ago"],
  [300, "5m ago"],
  [3000, "1h ago"],
  [-2 * DAY, "in 2d"],
  [70 * DAY, "2M ago"],
  [400 * DAY, "1y ago"],
  [800 * DAY, "2Y ago"],
])("%i seconds are %s", (seconds, text) => expect(formatRelativeTime(featureTime.toDate(NOW - seconds))).toBe(text))
