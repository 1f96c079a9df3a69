/*
 * Gives the process a pretended heap limit of 800,000 bytes and lets two answers outgrow it: the
 * trash listing and the daily summary mail. Both must come cut short instead of failing, the trash
 * from its newest end, the mail from its oldest.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { id, type Person, TestService } from "../testing/service"

// Vitest lifts this above the imports, so code that reads the limit while it loads gets the small
// one, too.
vi.mock("node:v8", () => ({ getHeapStatistics: () => ({ heap_size_limit: 800_000 }) }))

let world: TestService
let ann: Person
beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  await ann.plant("a")
})
afterEach(() => world.close())

/**
 * 60 names of 900 characters make 54,000, more than the 51,000 that the whole answer may have.
 */
const long = (name: string) => name.padEnd(900, ".")
const namesOf = (length: number) => Array.from({ length }, (_, at) => `n${at}`)

test("a trash larger than the memory answers with its newest part", async () => {
  const names = namesOf(60)
  await ann.push([["edit", { projectid: id("a"), name: long("a") }]])
  for (const name of names) {
    const projectid = id(name)
    await ann.push([
      ["create", { projectid, parentid: id("a"), priority: 0 }],
      ["edit", { projectid, name: long(name) }],
      ["delete", { projectid }],
    ])
  }
  const answer = await (await ann.get(`/trash/contents/${Number.MAX_SAFE_INTEGER}/0/`)).text()
  const listed = JSON.parse(answer).deleted_nodes.map(({ name }: { name: string }) => name)
  expect(listed.length).toBeGreaterThan(20)
  // The cut may fall anywhere, but what is listed must be an unbroken run from the last deletion
  // backwards.
  expect(listed).toEqual(names.toReversed().slice(0, listed.length).map(long))
  expect(answer.length).toBeLessThan(51_000)
})

test("a day's log larger than the memory is told of as far as it goes", async () => {
  await ann.post("/change_settings", { unsubscribe_from_summary_emails: "no" })
  for (const name of namesOf(30)) {
    const item = { id: id(name), nm: name, no: "x".repeat(9000) }
    await ann.push([["bulk_create", { parentid: "None", starting_priority: 0, project_trees: JSON.stringify([item]) }]])
  }
  world.now += 86_400_000
  await world.service.runDailyJobs()
  // Between 20 and 29 additions are told of, though 30 items were made after "a".
  expect(world.mails().join()).toMatch(/You: 2\d additions, 1 deletion\n {2}- a\n {2}- n0\n/)
})
