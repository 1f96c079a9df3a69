import { afterAll, beforeAll, expect, test } from "vitest"
import { id, type Person, TestService, trees } from "../../testing/service"

let world: TestService
let ann: Person
beforeAll(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
})
afterAll(() => world.close())

const ids = (names: string) => JSON.stringify(names.split(" ").map(id))
const create = (name: string, parent: string, priority: number): [string, object] => [
  "create",
  { projectid: id(name), parentid: id(parent), priority },
]
const remove = (name: string): [string, object] => ["delete", { projectid: id(name) }]
const bring = (name: string, parent: string | undefined, priority: number): [string, object] => [
  "undelete",
  { projectid: id(name), ...(parent && { parentid: id(parent) }), priority },
]
const move = (names: string, parent: string, priority: number): [string, object] =>
  names.includes(" ")
    ? ["bulk_move", { projectids_json: ids(names), parentid: id(parent), priority }]
    : ["move", { projectid: id(names), parentid: id(parent), priority }]
const paste = (text: string, parent: string, starting_priority: number): [string, object] => [
  "bulk_create",
  { parentid: id(parent), starting_priority, project_trees: trees(text) },
]

// "!" before an operation: it is refused, and the page is asked to take a fresh copy.
test.each<[string, string, (["!", string, object] | [string, object])[], string]>([
  ["creates in order", "a b", [create("x", "None", 1), create("y", "a", 9)], "a(y) x b"],
  ["creates a live id", "a b", [["!", ...create("b", "a", 0)], create("x", "a", 0)], "a(x) b"],
  ["pastes trees", "a(b)", [paste("x(y(z)) w", "a", 0)], "a(x(y(z)) w b)"],
  ["pastes a live id", "a b", [["!", ...paste("x(b)", "a", 0)]], "a b"],
  ["moves within a parent", "a b c d e", [move("a c", "None", 2)], "b d a c e"],
  ["moves to another parent", "a(b c) d(e)", [move("c b", "d", 1)], "a d(e c b)"],
  ["moves below itself", "a(b(c))", [["!", ...move("a", "c", 0)], move("c", "None", 0)], "c a(b)"],
  ["crossing moves lose nothing", "a b", [move("a", "b", 0), ["!", ...move("b", "a", 0)]], "b(a)"],
  ["deletes and restores a subtree", "a(b(c)) d", [remove("a"), bring("a", "d", 5)], "d(a(b(c)))"],
  ["restores to the former parent", "a(b c)", [remove("c"), bring("c", undefined, 0)], "a(c b)"],
  ["what was deleted before stays deleted", "a(b c)", [remove("b"), remove("a"), bring("a", "None", 0)], "a(c)"],
  [
    "restores a part alone",
    "a(b(c)) d",
    [remove("a"), ["!", ...bring("b", "d", 0)], bring("a", "None", 0)],
    "a(b(c)) d",
  ],
  ["puts into a deleted item", "a b", [remove("a"), ["!", ...move("b", "a", 0)], ["!", ...create("x", "a", 0)]], "b"],
  [
    "uses the id of a deleted item again",
    "a(b(c)) d",
    [remove("a"), create("a", "d", 0), remove("a"), bring("a", "None", 0), bring("b", "None", 0)],
    "b(c) a d",
  ],
  ["deletes the root", "a", [["!", ...remove("None")]], "a"],
])("%s", async (_name, before, steps, after) => {
  await ann.plant(before)
  const operations = steps.map(step => (step[0] === "!" ? [step[1], step[2]] : step)) as [string, object][]
  const { own, result } = await ann.push(operations)
  const refused = steps.map(step => step[0] === "!")
  expect(own!.ops.map(operation => operation.server_data?.was_noop === true)).toEqual(refused)
  expect(result.need_refreshed_project_tree === true).toBe(refused.includes(true))
  expect(await ann.outline()).toBe(after)
})

test("logs the true place of what was put behind a sibling", async () => {
  await ann.plant("a b c(d) e")
  const behind = (name: string) => ({ parentid: "None", after: id(name) })
  const { own } = await ann.push([
    ["bulk_create", { ...behind("b"), starting_priority: 0, project_trees: trees("x") }],
    ["move", { ...behind("c"), priority: 0, projectid: id("d") }],
    ["bulk_move", { ...behind("x"), priority: 9, projectids_json: ids("e a") }],
    remove("c"),
    ["undelete", { ...behind("b"), priority: 5, projectid: id("c") }],
    ["move", { ...behind("gone"), priority: 0, projectid: id("d") }],
  ])
  expect(await ann.outline()).toBe("d b c x e a")
  const places = own!.ops.map(({ data }: any) => data.starting_priority ?? data.priority)
  expect(places).toEqual([2, 4, 2, undefined, 1, 0])
  expect(JSON.stringify(own)).not.toContain('"after"')
})

test("keeps the order of siblings through thousands of insertions at one spot", async () => {
  await ann.plant("a z")
  const names = Array.from({ length: 3000 }, (_value, index) => `n${index.toString(36)}`)
  await ann.push(names.map(name => create(name, "None", 1)))
  expect(await ann.outline()).toBe(["a", ...names.toReversed(), "z"].join(" "))
  await world.restart()
  await ann.push([create("last", "None", 3001)])
  expect(await ann.outline()).toBe(["a", ...names.toReversed(), "last", "z"].join(" "))
})

test("stores and sends outlines thousands of levels deep", async () => {
  const depth = 5000
  const hex = (level: number) => `${level.toString(16).padStart(8, "0")}-1111-0000-0000-000000000000`
  const records = Array.from({ length: depth }, (_value, level) => `{"id":"${hex(level)}","nm":"x","ch":[`)
  const project_trees = `[${records.join("")}${"]}".repeat(depth)}]`
  await ann.plant("a")
  const { result } = await ann.push([["bulk_create", { parentid: "None", starting_priority: 1, project_trees }]])
  expect(result.need_refreshed_project_tree).toBeUndefined()
  await ann.push([["edit", { projectid: hex(depth - 1), name: "deepest" }]])
  const text = await (await ann.get("/get_initialization_data")).text()
  expect(text).toContain('"nm":"deepest"')
  expect(text.match(/"ch":/g)).toHaveLength(depth - 1)
  await ann.push([["delete", { projectid: hex(0) }]])
  expect(await ann.outline()).toBe("a")
})

test("edits, completes and stamps items with the time and the author of the change", async () => {
  await ann.plant("a b")
  const patch = (op: string, key: string, value?: unknown) => ({ op, path: [key], value })
  await ann.push([
    [
      "edit",
      { projectid: id("a"), name: "<b>A</b>", description: "note", metadataPatches: [patch("add", "pin", 1)] },
      70,
    ],
    ["complete", { projectid: id("a") }, 80],
    ["edit", { projectid: id("b"), description: "gone" }, 80],
    ["edit", { projectid: id("b"), description: "", metadataPatches: [patch("remove", "never")] }, 90],
    ["edit", { projectid: "None", metadataPatches: [patch("add", "style", "calm")] }, 90],
  ])
  const { main, data } = await ann.load()
  const created = { ct: 60, cb: ann.id }
  expect(main.rootProjectChildren).toEqual([
    { id: id("a"), nm: "<b>A</b>", no: "note", metadata: { pin: 1 }, cp: 80, lm: 80, ...created },
    { id: id("b"), nm: "b", lm: 90, ...created },
  ])
  expect(data.rootProjectMetadata).toEqual({ style: "calm" })
  await ann.push([["uncomplete", { projectid: id("a") }, 95]])
  expect((await ann.load()).main.rootProjectChildren[0]).not.toHaveProperty("cp")
})

test("an edit changes what its writer saw, and passes on the text that came of it", async () => {
  await ann.plant("a")
  const edit = (data: object): [string, object] => ["edit", { projectid: id("a"), ...data }]
  await ann.push([edit({ name: "call Ann", description: "one" })])
  await ann.push([edit({ name: "call Ann today", description: "one two" })])
  const seen = { name: { start: 8, end: 0, text: "" }, description: { start: 0, end: 0, text: "one" } }
  const { own } = await ann.push([edit({ name: "call Ann ok", description: "", seen })])
  expect(own!.ops.map(({ data }) => data)).toEqual([
    { projectid: id("a"), name: "call Ann ok today", description: "two" },
  ])
  const [record] = (await ann.load()).main.rootProjectChildren
  expect(record).toMatchObject({ nm: "call Ann ok today", no: "two" })

  // A page that doesn't tell what its writer saw means the text as it is.
  await ann.push([edit({ name: "call Bob", seen: {} })])
  expect((await ann.load()).main.rootProjectChildren[0]!.nm).toBe("call Bob")
})

test.each<[name: string, below: string, joined: string, current: string, after: string]>([
  ["one", "more", "onemore", "one two", "one twomore"],
  ["one two", "more", "one twomore", "one", "onemore"],
  ["<b>one</b>", "<b>more</b>", "<b>onemore</b>", "<b>one two</b>", "<b>one twomore</b>"],
  ["one", "more", "onemore", "one", "onemore"],
  // It was joined before, and an undo taken back.
  ["one", "more", "one twomore", "one two", "one twomore"],
])(
  "an item joined into the next one takes along what others wrote there: %s",
  async (name, below, text, now, after) => {
    await ann.plant("a b")
    const edit = (item: string, name: string, seen?: object): [string, object] => [
      "edit",
      { projectid: id(item), name, seen },
    ]
    await ann.push([edit("a", name), edit("b", below), edit("a", now)])
    const joined = { name, below }
    // A second may end between the two.
    const { own } = await ann.push([edit("b", text, {}), ["delete", { projectid: id("a"), joined }, 61]])
    expect((await ann.load()).main.rootProjectChildren).toMatchObject([{ id: id("b"), nm: after }])
    expect(JSON.stringify(own)).not.toContain("joined")
  },
)

test.each<[undo_data: unknown, after: string]>([
  [{ previous_name: "call Ann" }, "call Ann soon today"],
  [{ previous_name: 7, previous_description: [] }, "call Ann soon"],
  [{ previous_name: "x".repeat(1_000_001) }, "call Ann soon"],
  ["call Ann", "call Ann soon"],
  [undefined, "call Ann soon"],
])("a page of a former version tells what its writer saw by undo data alone: %.60j", async (undo_data, after) => {
  await ann.plant("a")
  await ann.push([["edit", { projectid: id("a"), name: "call Ann today" }]])
  const data = { projectid: id("a"), name: "call Ann soon" }
  const operations = [{ type: "edit", data, client_timestamp: 60, undo_data }]
  await ann.exchange([{ most_recent_operation_transaction_id: ann.bases.get(""), operations }])
  expect((await ann.load()).main.rootProjectChildren[0]!.nm).toBe(after)
})

test("an item of a guide is the user's own once an operation names it", async () => {
  const marked = trees("a b c d e").replaceAll('"nm"', '"gid":"guideContent","nm"')
  // Pages make a class of the mark: this one would be several.
  const project_trees = marked.replace('guideContent","nm":"e"', 'x selected","nm":"e"')
  await ann.plant("z")
  await ann.push([["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]])
  await ann.push([move("a", "None", 1), move("b c", "None", 0), remove("d"), bring("d", "None", 0)])
  const marks = (await ann.load()).main.rootProjectChildren.map(({ nm, gid }) => `${nm}${gid ? "*" : ""}`)
  expect(marks.join(" ")).toBe("d b* c* a e z")
})

test("lists, restores and removes what was deleted", async () => {
  await ann.plant("p(q(x(1 2 3 4 5 6 7)))")
  const start = world.now
  await ann.push([remove("x")])
  world.now += 1000
  await ann.push([remove("p")])
  const contents = async () => {
    const path = `/trash/contents/${world.now + 1}/${start}/`
    const { deleted_nodes } = await (await ann.get(path)).json()
    return deleted_nodes.filter((node: any) => ["x", "p"].includes(node.name))
  }
  const [last, first] = await contents()
  expect(last).toMatchObject({ projectid: id("p"), ancestors: [], children: ["q"], has_more_children: false })
  expect(first).toMatchObject({ name: "x", ancestors: ["p", "q"], children: ["1", "2", "3", "4", "5"] })
  expect(first.has_more_children).toBe(true)

  const ask = async (what: string, name: string) => (await ann.post(`/trash/${what}/${id(name)}/`)).json()
  expect(await ask("restore", "q")).toEqual({ succeeded: false })
  expect(await ask("restore", "x")).toEqual({ succeeded: true })
  expect(await ask("delete_permanently", "x")).toEqual({ succeeded: false })
  expect(await ask("delete_permanently", "p")).toEqual({ succeeded: true })
  expect(await ask("restore", "p")).toEqual({ succeeded: false })
  expect(await ann.outline()).toBe("x(1 2 3 4 5 6 7)")
  expect(await contents()).toEqual([])
})

test("what was deleted with items whose ids new ones take stays in the trash, part by part", async () => {
  await ann.plant("a(b(c(d(e) f)) g)")
  const start = world.now + 1
  const project_trees = trees("a(new c)")
  await ann.push([remove("a"), ["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]])
  const { deleted_nodes } = await (await ann.get(`/trash/contents/${world.now + 1}/${start}/`)).json()
  const names: string[] = deleted_nodes.map(({ name }: { name: string }) => name).sort()
  expect(names).toEqual(["b", "d", "f", "g"])
  for (const name of names) await ann.post(`/trash/restore/${id(name)}/`)
  expect(await ann.outline()).toBe("a(g b new c(f d(e)))")
})

test("what was deleted while the clock was years behind is listed once, with the newest", async () => {
  await ann.plant("a b")
  const today = world.now
  world.now = 0
  await ann.push([remove("a")])
  world.now = today
  await ann.push([remove("b")])
  const listed = async (later: number, earlier: number) => {
    const { deleted_nodes } = await (await ann.get(`/trash/contents/${later}/${earlier}/`)).json()
    return deleted_nodes.map((node: any) => node.name).filter((name: string) => "ab".includes(name || "none"))
  }
  expect(await listed(Number.MAX_SAFE_INTEGER, today)).toEqual(["b", "a"])
  expect(await listed(Number.MAX_SAFE_INTEGER, 0)).toEqual(["b", "a"])
  expect(await listed(today, today - 1)).toEqual([])
})
