/*
 * Runs backups and restores against a whole test service with its own data folder and a clock that
 * the tests set. Tests turn the switch on through the settings route, move `world.now`, run the
 * daily jobs, and then look at the files or at the outline. A restore is posted with the fields
 * that `formOn` reads from the page, because the token in them works only once. Some tests change
 * or replace backup files by hand, or restart the service on the same data.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { ItemRecord } from "../../doc/model/item-record"
import { id, type Person, TestService } from "../../testing/service"

const day = 86_400_000
const path = "/accounts/restore_from_backup"

let world: TestService
let ann: Person

// Each test starts with Ann alone and her outline of four items: a, which holds b and c, and then
// d.
beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  await ann.plant("a(b c) d")
})
afterEach(() => world.close())

const turnOn = () => ann.post("/change_settings", { backup_to_dropbox: "yes" })
/**
 * Takes the first user's folder it finds, so it fits only while one user has backups. It throws
 * before the first backup, when there is no folder to read.
 */
const folder = () => join(world.folder, "backups", readdirSync(join(world.folder, "backups"))[0]!)
/**
 * Writes an outline the way `plant` takes it, such as "a(b c) d", so the two can be compared as
 * text.
 */
const names = (records: ItemRecord[]): string =>
  records.map(({ nm, ch }) => nm + (ch?.length ? `(${names(ch)})` : "")).join(" ")
const outline = async () => (await ann.load()).main.rootProjectChildren

/** What the form of the page would post for its first choice. */
async function formOn(page: Response) {
  const text = await page.text()
  // Relies on `value` coming right after `name` in the page's HTML. The first match is the first
  // choice, and a field that isn't there gives an empty string.
  const field = (name: string) => new RegExp(`name="${name}" value="([^"]+)"`).exec(text)?.[1] ?? ""
  return { token: field("token"), name: field("name") }
}

test("one backup at once and one a day while the switch is on; thirty are kept", async () => {
  await world.service.runDailyJobs()
  expect(existsSync(join(world.folder, "backups"))).toBe(false)
  await turnOn()
  expect(readdirSync(folder())).toEqual(["plorin-2025-01-06T09-00-00.json"])

  // The first backup is of January 6 and the loop adds January 7 to February 6, which makes 32.
  // Thirty are kept, so January 6 and 7 go and January 8 is the oldest.
  for (let days = 0; days < 31; days++) {
    world.now += day
    await world.service.runDailyJobs()
  }
  const kept = readdirSync(folder()).sort()
  expect([kept.length, kept[0]]).toEqual([30, "plorin-2025-01-08T09-00-00.json"])

  await ann.post("/change_settings", { backup_to_dropbox: "no" })
  world.now += day
  await world.service.runDailyJobs()
  expect(readdirSync(folder()).sort()).toEqual(kept)
})

test("a new backup stays after a clock that ran ahead", async () => {
  await turnOn()
  // Thirty files with later dates already fill the number that is kept. If the oldest dates simply
  // went first, the new backup would be the one removed.
  for (let year = 2026; year < 2056; year++) writeFileSync(join(folder(), `plorin-${year}-06-01T09-00-00.json`), "")
  world.now += day
  await world.service.runDailyJobs()
  expect(readdirSync(folder())).toContain("plorin-2025-01-07T09-00-00.json")
})

test("a restored backup is added once, overwrites nothing, and its items refer to each other", async () => {
  // d mirrors b. Its restored copy has to point to the restored b, not to the one that is still in
  // the outline.
  const metadataPatches = [{ op: "add", path: ["mirror"], value: { originalId: id("b") } }]
  await ann.push([
    ["edit", { projectid: id("d"), metadataPatches }],
    ["share", { projectid: id("a") }],
    ["add_shared_url", { projectid: id("a"), permission_level: 2, access_token: "secretsecretsecr" }],
  ])
  expect(JSON.stringify(await outline())).toContain("secretsecretsecr")
  await turnOn()
  expect(readFileSync(join(folder(), readdirSync(folder())[0]!), "utf8")).not.toContain("secretsecretsecr")
  await ann.push([
    ["edit", { projectid: id("b"), name: "newer" }],
    ["delete", { projectid: id("c") }],
  ])

  const form = await formOn(await ann.get(path))
  await ann.post(path, form)
  // The same form again, as after a second press. Its token is spent, so no second copy may
  // appear.
  await ann.post(path, form)
  const items = await outline()
  // The copy has the old name of b and still has c, while the present outline keeps its newer
  // state. `\s` also matches the narrow no-break space that some versions of the ICU data put
  // before AM.
  expect(names(items)).toMatch(/^Backup of Jan 6, 2025, 9:00\sAM\(a\(b c\) d\) a\(newer\) d$/)
  const [a, d] = items[0]!.ch!
  expect(d!.metadata).toMatchObject({ mirror: { originalId: a!.ch![0]!.id } })
})

test("restored items stay completed on their day", async () => {
  await ann.push([["complete", { projectid: id("b") }]])
  // a is the last item but one both before and after the restore, since the restored item is added
  // at the top.
  const completedAt = async () => (await outline()).at(-2)!.ch![0]!.cp!
  const before = await completedAt()
  await turnOn()
  // Time passes so that a completion stamped with the moment of the restore would differ from the
  // stored one.
  world.now += 30 * day
  await ann.post(path, await formOn(await ann.get(path)))
  const [a] = (await outline())[0]!.ch!
  expect(a!.ch!.map(({ cp }) => cp)).toEqual([before, undefined])
  expect(await completedAt()).toBe(before)
})

test("a large backup comes in pieces, whole and in order, while others are answered", async () => {
  // `chain(3)` gives "l0(l1(l2))", so the outline below gets a branch 700 levels deep beside its
  // two wide lists.
  const chain = (depth: number): string =>
    Array.from({ length: depth }, (_, level) => `l${level}`).join("(") + ")".repeat(depth - 1)
  const list = (name: string) =>
    Array.from({ length: 600 }, (_, place) => `${name}${place}(${name.toUpperCase()}${place})`).join(" ")
  await ann.plant(`${list("a")} ${chain(700)} b(${list("c")}) d`)
  // The file is written in pieces of a million characters.
  for (const name of ["a1", "A2", "l5"])
    await ann.push([["edit", { projectid: id(name), name: name.padEnd(900_000, "x") }]])
  const before = names(await outline())
  await turnOn()
  let isDone = false
  const restored = ann.post(path, await formOn(await ann.get(path))).then(() => (isDone = true))
  const seen: string[] = []
  // Each round lets the event loop turn once and then loads the outline while the restore is under
  // way. A restore that held the thread to its end would never show the unfinished name.
  while (!isDone) {
    await new Promise(setImmediate)
    seen.push((await outline())[0]!.nm ?? "")
  }
  await restored

  expect(seen.some(name => name.endsWith("(not complete yet)"))).toBe(true)
  const [top, ...others] = await outline()
  expect(top!.nm).toMatch(/^Backup of .*M$/)
  expect(names(top!.ch!)).toBe(before)
  expect(names(others)).toBe(before)
})

test.each([
  { backup: "is whole", isWhole: true, name: /^Backup of .*M$/ },
  {
    backup: "is damaged by then",
    isWhole: false,
    name: /^Backup of .*M \(not complete: please delete this and restore it again\)$/,
  },
])(
  "a restore that the end of the service cuts off goes on, or says what to do, when the backup $backup",
  async ({ isWhole, name }) => {
    await ann.plant(Array.from({ length: 900 }, (_, place) => `i${place}(x${place})`).join(" "))
    // x1 lies near the start and x899 at the very end. One is meant to arrive before the service
    // ends, the other only with the rest.
    await ann.push(["x1", "x899"].map(name => ["complete", { projectid: id(name) }]))
    const before = names(await outline())
    await turnOn()
    const form = await formOn(await ann.get(path))
    let changes = 0
    let end = () => {}
    // The service closes at the second change, when the holding item and a first part of its
    // content are stored.
    const ended = new Promise<void>(resolve => {
      // The first change makes the item that holds all others.
      end = () => void (++changes === 2 && resolve(world.service.close()))
    })
    const request = { url: `/ws/signal/${ann.client}/`, cookie: ann.cookie, protocol: undefined }
    const line = world.service.openSignals(request, { send: () => end(), close() {} })
    if (typeof line === "number") throw new Error(`Refused with ${line}`)
    line.send(JSON.stringify({ type: "do.subscribe", channels: [{ type: "OWNER_DOCUMENT_UPDATE" }] }))
    await Promise.all([ann.post(path, form), ended])

    await world.restart()
    const [left] = await outline()
    expect(left!.nm).toContain("(not complete yet)")
    expect(left!.ch!.length).toBeLessThan(900)
    // What the user changes meanwhile holds: the rest neither brings back the first item nor completes the second.
    await ann.push([
      ["delete", { projectid: left!.ch![0]!.id }],
      ["uncomplete", { projectid: left!.ch![1]!.ch![0]!.id }],
    ])
    // Once the deletion of it all is undone, the rest still comes.
    await ann.push([["delete", { projectid: left!.id }]])
    await world.service.runDailyJobs()
    // While the holding item is deleted, the daily jobs add nothing, neither inside it nor
    // elsewhere.
    expect(names(await outline())).toBe(before)
    await ann.push([["undelete", { projectid: left!.id, parentid: "None", priority: 0 }]])
    // An empty file takes the place of the backup, so the rest can't be read any more and the name
    // has to say so.
    if (!isWhole) writeFileSync(join(folder(), readdirSync(folder())[0]!), "")
    await world.service.runDailyJobs()
    await world.service.runDailyJobs()
    const [restored, ...others] = await outline()
    expect(restored!.nm).toMatch(name)
    expect(names(others)).toBe(before)
    if (isWhole) {
      // All is there but i0 with its child, which the user deleted in between.
      expect(names(restored!.ch!)).toBe(before.slice("i0(x0) ".length))
      expect(restored!.ch!.at(-1)!.ch![0]!.cp).toBeDefined()
      expect(restored!.ch![0]!.ch![0]!.cp).toBeUndefined()
    }
  },
)

test("only its owner gets at a backup, with a session or by the link that the app asks for", async () => {
  await turnOn()
  const { name } = await formOn(await ann.get(path))
  const bob = await world.person("bob")
  const { token } = await formOn(await bob.get((await (await bob.post("/api/backups/link")).json()).path))
  // Bob has no backups, so his page has no form and `formOn` finds no token. His token is
  // therefore taken from the link itself.
  expect(token).toBe("")
  const bobsToken = (await (await bob.post("/api/backups/link")).json()).path.split("=")[1]
  // Ann's file name alone, and a path that leads from Bob's folder into hers. Neither is in Bob's
  // list.
  for (const stolen of [name, join("..", readdirSync(join(world.folder, "backups"))[0]!, name)]) {
    expect(await (await bob.post(path, { token: bobsToken, name: stolen })).text()).toContain("no longer there")
  }
  // A foreign page can make the browser send the cookie, but has no token.
  expect((await ann.post(path, { name })).status).toBe(404)

  const link = (await (await ann.post("/api/backups/link")).json()).path
  expect((await ann.get(path, { cookie: "" })).status).toBe(404)
  await ann.post(path, await formOn(await ann.get(link, { cookie: "" })), { cookie: "" })
  // The restored item, a and d: only the post with Ann's link has added something.
  expect(await outline()).toHaveLength(3)
})

test("after a new database, nobody is offered the backups of whoever had their number before", async () => {
  await turnOn()
  expect(await (await ann.get(path)).text()).toContain('type="radio"')
  await world.service.close()
  // Only the files of the database go; the folder with Ann's backups stays.
  for (const name of readdirSync(world.folder)) {
    if (name.startsWith("plorin.db")) rmSync(join(world.folder, name))
  }
  // Bob gets Ann's number but joins a day later, so the number alone must not lead to a backup
  // folder.
  world.now += day
  await world.restart()
  const bob = await world.person("bob")
  expect(bob.id).toBe(ann.id)
  expect(await (await bob.get(path)).text()).toContain("bob@example.org has no backups yet")
})

// The first damage leaves no valid JSON. The other two can still be parsed, so the content has to
// be checked as well, and before anything is added.
test.each([
  ["cut off", (text: string) => text.slice(0, -20)],
  ["with an item twice", (text: string) => text.replace(id("c"), id("b"))],
  ["with a name that is no text", (text: string) => text.replace('"nm":"b"', '"nm":[]')],
])("a backup %s is refused with a word, and nothing changes", async (_, damage) => {
  await turnOn()
  const form = await formOn(await ann.get(path))
  const file = join(folder(), form.name)
  writeFileSync(file, damage(readFileSync(file, "utf8")))
  expect(await (await ann.post(path, form)).text()).toContain("This backup is damaged")
  expect(await ann.outline()).toBe("a(b c) d")
})

test("the backups end with their account", async () => {
  await turnOn()
  await ann.post("/api/delete_account")
  // The first request only sends a mail; the account ends when the path in that mail is posted.
  await ann.post(/\/accounts\/delete\/\S+/.exec(world.mails().at(-1)!)![0])
  // The user's folder has to go too, not just the files in it.
  expect(readdirSync(join(world.folder, "backups"))).toEqual([])
})
