/*
 * Runs the daily summaries against a test service started afresh for each test, with a clock that
 * stands still until a test moves it. Each test subscribes people, pushes changes, moves the clock
 * past a midnight and runs the daily jobs. It then compares the mails that came out. The order
 * matters, since a run stores for each subscriber up to when changes are told, and the next run
 * starts there.
 */
import { afterEach, beforeEach, expect, test } from "vitest"
import { id, type Person, TestService, trees } from "../../testing/service"

const hour = 3_600_000

let world: TestService
let ann: Person

beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  await ann.plant("a(b c) own")
  // Puts the planted items a day before a test's changes, so the mail about the day of those
  // changes leaves them out.
  world.now += 24 * hour
})
afterEach(() => world.close())

/**
 * The setting is stated in the negative: "no" asks for the mails.
 */
const subscribe = (person: Person) => person.post("/change_settings", { unsubscribe_from_summary_emails: "no" })
const create = (parent: string, text: string): [string, object] => [
  "bulk_create",
  { parentid: id(parent), starting_priority: 0, project_trees: trees(text) },
]

/** The summaries that are sent after so many hours. */
async function summariesAfter(hours: number): Promise<string[]> {
  const before = world.mails().length
  world.now += hours * hour
  await world.service.runDailyJobs()
  return world.mails().slice(before)
}

test("counts the previous day's changes, once, and only for those who asked", async () => {
  const bob = await world.person("bob")
  await bob.plant("x")
  await subscribe(ann)
  // An edit of the new "n" is part of adding it, two edits of "b" are one, and deleting the
  // missing "gone" counts for nothing.
  await ann.push([
    create("a", "n(m)"),
    ["edit", { projectid: id("n"), name: "<b>milk</b> &amp; tea", description: "two" }],
    ["edit", { projectid: id("b"), name: "b1" }],
    ["edit", { projectid: id("b"), name: "b2" }],
    ["move", { projectid: id("c"), parentid: "None", priority: 0 }],
    ["complete", { projectid: id("c") }],
    ["uncomplete", { projectid: id("c") }],
    ["delete", { projectid: id("b") }],
    ["delete", { projectid: id("gone") }],
  ])
  expect(await summariesAfter(24)).toEqual([
    `To: ann@example.org
Subject: Changes in your Plorin on 2025-01-07

Your outline
============
You: 2 additions, 1 edit, 1 move, 1 completion, 1 uncompletion, 1 deletion
  - milk & tea
    two
  - m

You can turn these summaries off in Plorin's settings.
`,
  ])
  expect(await summariesAfter(24)).toEqual([])

  // The clock ran ahead for a moment.
  for (const days of [400, -400]) await summariesAfter(days * 24)
  // The run 400 days ahead stored a time that is now in the future. Later runs ignore such a time
  // and reach back one day from midnight.
  await ann.push([create("a", "new")])
  expect(await summariesAfter(24)).toEqual([expect.stringContaining("  - new")])
})

test("days go by the user's clock, and those on which the service didn't run are made up for", async () => {
  await subscribe(ann)
  await ann.push([], { fields: { timezone: "Pacific/Auckland" } })
  // Stores the midnight that began the seventh in Auckland. Without this run, the one after 72
  // hours would cover only the tenth and miss both items.
  await summariesAfter(0)
  await ann.push([create("a", "one")])
  // Past midnight there, still the seventh here.
  world.now += 3 * hour
  await ann.push([create("a", "two")])
  const [mail] = await summariesAfter(72)
  expect(mail).toContain("from 2025-01-07 to 2025-01-10")
  expect(mail).toContain("2 additions")
})

test.each([
  ["west", "Europe/Berlin", "America/Los_Angeles"],
  ["east", "America/Los_Angeles", "Europe/Berlin"],
])("after a flight %s, no hour is left out and none comes twice", async (_, from, to) => {
  await subscribe(ann)
  const mails: string[] = []
  for (let time = 0; time < 96; time++) {
    await ann.push([create("a", `h${time}`)], { fields: { timezone: time < 40 ? from : to } })
    mails.push(...(await summariesAfter(1)))
  }
  const told = mails.flatMap(mail => mail.match(/(?<= - h)\d+/g) ?? []).map(Number)
  expect(told.length).toBeGreaterThan(60)
  // Numbers must rise by one: 5, 7 would be an hour left out, 5, 5 one told twice.
  expect(told).toEqual(told.map((_, place) => told[0]! + place))
})

test("says who did what in a shared list, and shows followers nothing outside it", async () => {
  const bob = await world.person("bob")
  await bob.post("/change_name", { name: "Bob Stone" })
  await ann.push([
    ["share", { projectid: id("a") }],
    ["add_shared_url", { projectid: id("a"), permission_level: 2, access_token: "tokentokentoken1" }],
  ])
  const { share_id: share } = await (await bob.post("/get-share-id/", { access_token: "tokentokentoken1" })).json()
  await bob.post("/add_shared_subtree", { share_id: share })
  await bob.load()
  await Promise.all([subscribe(ann), subscribe(bob)])
  await bob.push([create("b", "bobs")], { share })
  await ann.push([create("a", "anns out"), create("own", "hid")])
  // Mails show names as they are when sent, so "secret" would reach Bob if items that left the
  // list weren't filtered out. The addition still counts.
  await ann.push([
    ["move", { projectid: id("out"), parentid: id("own"), priority: 0 }],
    ["edit", { projectid: id("out"), name: "secret" }],
  ])

  const [toAnn, toBob] = await summariesAfter(24)
  expect(toAnn).toContain("Bob Stone: 1 addition\n  - bobs")
  expect(toBob).toContain(
    "Shared list “a”\n===============\nann: 2 additions, 1 move\n  - anns\nYou: 1 addition\n  - bobs\n\n",
  )
  expect(toBob).not.toMatch(/secret|hid|Your outline/)
})
