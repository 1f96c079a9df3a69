/*
 * Checks that notifying, moving, loading and live updates still work when there are hundreds of
 * lists, deep nesting or very large texts. Eve plants outlines and shares items of them, and where
 * a test needs a follower, Ann enters through the links. Speed is mostly bounded by the 15-second
 * timeouts of two tests; the others check which lists arrive, in which order answers come, or how
 * many signals are heard.
 */
import { setImmediate as letOthersRun } from "node:timers/promises"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { id, type Person, TestService } from "../../testing/service"

let world: TestService
let ann: Person
let eve: Person
// A new service for each test lets names such as n0 and a be used again without meeting items of
// an earlier test.
beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  eve = await world.person("eve")
})
afterEach(() => world.close())

/**
 * Yields two operations for one item, sharing it before adding its link. The token follows from
 * the name, so `follow` can work it out again without reading an answer.
 */
const link = (item: string): [string, object][] => [
  ["share", { projectid: id(item) }],
  ["add_shared_url", { projectid: id(item), permission_level: 2, access_token: `Token-of-${item}` }],
]

/** Ann opens the link of each list. */
async function follow(names: string[]) {
  // One after the other, since the second request needs the id from the first, and the order of
  // the names becomes the order of joining.
  for (const name of names) {
    const { share_id } = await (await ann.post("/get-share-id/", { access_token: `Token-of-${name}` })).json()
    await ann.post("/add_shared_subtree", { share_id })
  }
}

// Each id once asked each list: that took most of a minute, in which nobody else was served.
test("thousands of ids are checked against hundreds of lists in a moment", async () => {
  const names = Array.from({ length: 500 }, (_, at) => `s${at}`)
  await eve.plant(names.join(" "))
  await eve.push(names.map(name => ["share", { projectid: id(name) }]))
  // As many ids as the route's schema takes. They run from 100 to 10099 and must miss Eve's own:
  // she owns the shares, so her id would count as a recipient and there would be no 403.
  const send_to = Array.from({ length: 10_000 }, (_, at) => String(at + 100))
  expect((await eve.postJson("/push/send/", { send_to, title: "x" })).status).toBe(403)
}, 15_000)

test("thousands of items that lie each in the one before are moved at once in a moment", async () => {
  await eve.plant("list(a)")
  await eve.push(link("list"))
  await follow(["list"])
  const { others } = await ann.load()
  const ids = Array.from(
    { length: 14_000 },
    (_, at) => `${at.toString(16).padStart(8, "0")}-1111-0000-0000-000000000000`,
  )
  // Two ids A and B would give `[{"id":"A","ch":[{"id":"B","ch":[]}]}]`. Joining text avoids the
  // deep recursion of stringifying such an object.
  const project_trees = `${ids.map(each => `[{"id":"${each}","ch":`).join("")}[]${"}]".repeat(ids.length)}`
  const share = others[0]!.shareId!
  await ann.push([["bulk_create", { parentid: id("a"), starting_priority: 0, project_trees }]], { share })
  const move = { projectids_json: JSON.stringify(ids), parentid: id("a"), priority: 0 }
  const { own } = await ann.push([["bulk_move", move]], { share })
  expect(own!.ops[0]).not.toHaveProperty("server_data")
}, 15_000)

test("lists that lie in each other are sent again only up to a limit, and the outermost always", async () => {
  const levels = 24
  const names = Array.from({ length: levels }, (_, at) => `n${at}`)
  // With three levels this would be `n0(n1(n2))`. The large description sits in the innermost
  // item, so each list around it carries that megabyte too.
  await eve.plant(`${names.join("(")}${")".repeat(levels - 1)}`)
  await eve.push([["edit", { projectid: id(names.at(-1)!), description: "x".repeat(1_000_000) }]])
  await eve.push(names.flatMap(link))
  // The innermost first, as if the outer ones were an afterthought.
  await follow(names.toReversed())
  const { others } = await ann.load()
  expect(others.length).toBeGreaterThan(10)
  expect(others.length).toBeLessThan(levels)
  expect(others.map(({ rootProject }) => rootProject!.id)).toContain(id(names[0]!))
})

test("all lists in one that is shared as well are sent, whatever their size", async () => {
  await eve.plant("a(b c d)")
  for (const parent of ["b", "c"]) {
    const items = Array.from({ length: 10 }, (_, at) => ({ id: id(`${parent}${at}`), nm: "x".repeat(1_000_000) }))
    await eve.push([
      ["bulk_create", { parentid: id(parent), starting_priority: 0, project_trees: JSON.stringify(items) }],
    ])
  }
  await eve.push(["a", "b", "c", "d"].flatMap(link))
  await follow(["a", "b", "c", "d"])
  const { others } = await ann.load()
  // Compares the order as well, which is that of joining. Though b and c hold ten megabytes each,
  // the small d after them must not be dropped.
  expect(others.map(({ rootProject }) => rootProject!.id)).toEqual(["a", "b", "c", "d"].map(id))
})

test("others are answered while somebody starts with many lists", async () => {
  const names = Array.from({ length: 10 }, (_, at) => `n${at}`)
  await eve.plant(names.join(" "))
  await eve.push(names.flatMap(link))
  await follow(names)
  // As if each list took so long.
  let time = performance.now()
  const clock = vi.spyOn(performance, "now").mockImplementation(() => (time += 60))
  const answered: string[] = []
  const ask = (who: Person, path: string) => who.get(path).then(() => answered.push(path))
  const start = ask(ann, "/get_initialization_data")
  // Gives Ann's request a turn to begin before Eve's is sent.
  await letOthersRun()
  await ask(eve, "/get_settings")
  await start
  clock.mockRestore()
  expect(answered).toEqual(["/get_settings", "/get_initialization_data"])
})

test("every line hears of an edit that lies in many lists", async () => {
  const names = Array.from({ length: 30 }, (_, at) => `n${at}`)
  await eve.plant(`${names.join("(")}${")".repeat(names.length - 1)}`)
  const { own } = await eve.push(names.map(name => ["share", { projectid: id(name) }]))
  const channels = own!.ops.map(({ data }) => ({ type: "EMBED_DOCUMENT_UPDATE", shared_id: (data as any).share_id }))
  const other = await eve.secondPage()
  const heard = Array.from({ length: 90 }, () => other.listen(channels))
  // The innermost item lies in all 30 lists, so one edit owes each of the 90 listeners 30 signals.
  // A listener with fewer or more isn't counted.
  await eve.push([["edit", { projectid: id(names.at(-1)!), name: "x" }]])
  await expect.poll(() => heard.filter(signals => signals.length === names.length)).toHaveLength(heard.length)
})
