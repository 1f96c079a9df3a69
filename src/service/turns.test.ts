import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs"
import { connect } from "node:net"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { setTimeout as delay } from "node:timers/promises"
import { afterEach, beforeEach, expect, test } from "vitest"
import { id, Person, TestService } from "../testing/service"
import { startService } from "."

let world: TestService
let ann: Person
let eve: Person
beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  eve = await world.person("eve")
})
afterEach(() => world.close())

const link = (item: string, access_token: string): [string, object][] => [
  ["share", { projectid: id(item) }],
  ["add_shared_url", { projectid: id(item), permission_level: 2, access_token }],
]

test.each(["a user", "a stranger", "visitors of many links"])(
  "a flood of requests by %s keeps nobody else waiting",
  async who => {
    await eve.plant("a b c")
    await eve.push(["a", "b", "c"].flatMap(item => link(item, `Token-of-${item}`)))
    await ann.plant("x")
    const senders = ["a", "b", "c"].map(item => {
      const sender = new Person(world, "")
      if (who === "a user") sender.cookie = eve.cookie
      if (who === "visitors of many links") sender.linkToken = `Token-of-${item}`
      return sender
    })
    const answered: string[] = []
    const flood: Promise<unknown>[] = []
    for (let request = 0; request < 600; request++) {
      flood.push(senders[request % 3]!.get("/ping").then(() => answered.push("flood")))
      if (request % 20 === 0) await new Promise(process.nextTick)
    }
    await ann.push([["edit", { projectid: id("x"), name: "y" }]])
    expect(answered.length).toBeLessThan(300)
    await Promise.all(flood)
  },
)

test.each(["a user", "strangers"])(
  "a flood of bodies by %s isn't taken in before there is a place for it",
  async who => {
    const headers = {
      "x-requested-with": "XMLHttpRequest",
      "content-type": "application/json",
      "content-length": "900000",
      ...(who === "a user" && { cookie: eve.cookie }),
    }
    let begun = 0
    let end = () => {}
    const isOver = new Promise<void>(resolve => {
      end = resolve
    })
    const flood = Array.from({ length: 300 }, () => {
      const pull = async (controller: ReadableStreamDefaultController) => {
        begun++
        await isOver
        controller.enqueue(Buffer.from("{}"))
        controller.close()
      }
      const body = new ReadableStream({ pull }, { highWaterMark: 0 })
      const init = { method: "POST", headers, body, duplex: "half" } as RequestInit
      return world.service.request(new Request("http://localhost/push/send/", init))
    })
    // Small ones pass by.
    const sender = who === "a user" ? eve : new Person(world, "")
    expect((await sender.post("/api/auth", { email: "x" })).status).toBe(200)
    expect(begun).toBeGreaterThan(5)
    expect(begun).toBeLessThan(50)
    end()
    expect(new Set((await Promise.all(flood)).map(({ status }) => status))).toEqual(
      new Set([who === "a user" ? 400 : 401]),
    )
    expect(begun).toBe(300)
  },
)

test("what still waits when a log-in ends is refused", async () => {
  const statuses: number[] = []
  const flood: Promise<unknown>[] = []
  for (let request = 0; request < 3000; request++) {
    flood.push(eve.get("/get_settings").then(({ status }) => statuses.push(status)))
    if (request % 20 === 0) await new Promise(process.nextTick)
  }
  const owner = new Person(world, eve.email)
  await owner.post("/accounts/password_reset", { email: eve.email })
  const link = /\/accounts\/password_reset\/\S+/.exec(world.mails().at(-1)!)![0]
  const password = "another password"
  expect((await owner.post(link, { password, repeated: password })).status).toBe(200)
  await Promise.all(flood)
  expect([statuses[0], statuses.at(-1)]).toEqual([200, 401])
})

test("a large push on a slow line holds up no other device, and pushes that stopped on their way give way", async () => {
  await world.service.close()
  const service = await startService({ port: 0, dataFolder: world.folder, now: () => world.now })
  world.service = service
  const headers = {
    cookie: ann.cookie,
    origin: service.address,
    "x-requested-with": "XMLHttpRequest",
    "content-type": "application/x-www-form-urlencoded",
  }
  const body = `client_id=x&push_poll_id=x&push_poll_data=[]&more=${"x".repeat(2_000_000)}`
  const push = async () => (await fetch(`${service.address}/push_and_poll`, { method: "POST", headers, body })).json()
  const beginPush = () => {
    const line = connect(service.port, "localhost")
    const head = Object.entries({ host: "localhost", ...headers, "content-length": body.length, connection: "close" })
    const lines = head.map(([name, value]) => `${name}: ${value}\r\n`).join("")
    line.write(`POST /push_and_poll HTTP/1.1\r\n${lines}\r\n${body.slice(0, 1_500_000)}`)
    return line
  }

  const slow = beginPush()
  const answer = text(slow)
  await delay(200)
  expect(await push()).toEqual({ results: [] })
  slow.write(body.slice(1_500_000))
  expect(await answer).toContain('{"results":[]}')

  const stopped = Array.from({ length: 3 }, beginPush)
  let isAnyEnded = false
  for (const line of stopped) line.on("error", () => {}).on("close", () => (isAnyEnded = true))
  while (!isAnyEnded) expect(await push()).toEqual({ results: [] })
  for (const line of stopped) line.destroy()
})

// Each id once asked each list: that took most of a minute, in which nobody else was served.
test("thousands of ids are checked against hundreds of lists in a moment", async () => {
  const names = Array.from({ length: 500 }, (_, at) => `s${at}`)
  await eve.plant(names.join(" "))
  await eve.push(names.map(name => ["share", { projectid: id(name) }]))
  const send_to = Array.from({ length: 10_000 }, (_, at) => String(at + 100))
  expect((await eve.postJson("/push/send/", { send_to, title: "x" })).status).toBe(403)
}, 15_000)

test("lists that lie in each other are sent again only up to a limit, and the outermost always", async () => {
  const levels = 24
  const names = Array.from({ length: levels }, (_, at) => `n${at}`)
  await eve.plant(`${names.join("(")}${")".repeat(levels - 1)}`)
  await eve.push([["edit", { projectid: id(names.at(-1)!), description: "x".repeat(1_000_000) }]])
  await eve.push(names.flatMap(name => link(name, `Token-of-${name}`)))
  // The innermost first, as if the outer ones were an afterthought.
  for (const name of names.toReversed()) {
    const { share_id } = await (await ann.post("/get-share-id/", { access_token: `Token-of-${name}` })).json()
    await ann.post("/add_shared_subtree", { share_id })
  }
  const { others } = await ann.load()
  expect(others.length).toBeGreaterThan(10)
  expect(others.length).toBeLessThan(levels)
  expect(others.map(({ rootProject }) => rootProject!.id)).toContain(id(names[0]!))
}, 30_000)

test("all lists in one that is shared as well are sent, whatever their size", async () => {
  await eve.plant("a(b c d)")
  for (const parent of ["b", "c"]) {
    const items = Array.from({ length: 10 }, (_, at) => ({ id: id(`${parent}${at}`), nm: "x".repeat(1_000_000) }))
    await eve.push([
      ["bulk_create", { parentid: id(parent), starting_priority: 0, project_trees: JSON.stringify(items) }],
    ])
  }
  await eve.push(["a", "b", "c", "d"].flatMap(name => link(name, `Token-of-${name}`)))
  for (const name of ["a", "b", "c", "d"]) {
    const { share_id } = await (await ann.post("/get-share-id/", { access_token: `Token-of-${name}` })).json()
    await ann.post("/add_shared_subtree", { share_id })
  }
  const { others } = await ann.load()
  expect(others.map(({ rootProject }) => rootProject!.id)).toEqual(["a", "b", "c", "d"].map(id))
}, 30_000)

test("every line hears of an edit that lies in many lists", async () => {
  const names = Array.from({ length: 30 }, (_, at) => `n${at}`)
  await eve.plant(`${names.join("(")}${")".repeat(names.length - 1)}`)
  const { own } = await eve.push(names.map(name => ["share", { projectid: id(name) }]))
  const channels = own!.ops.map(({ data }) => ({ type: "EMBED_DOCUMENT_UPDATE", shared_id: (data as any).share_id }))
  const other = await eve.secondPage()
  const heard = Array.from({ length: 90 }, () => other.listen(channels))
  await eve.push([["edit", { projectid: id(names.at(-1)!), name: "x" }]])
  await expect.poll(() => heard.filter(signals => signals.length === names.length)).toHaveLength(heard.length)
})

test("hundreds of files go with the items that named them, and one that another item names stays", async () => {
  const folders = Array.from({ length: 450 }, (_, at) => at.toString(16).padStart(32, "0"))
  const root = join(world.folder, "files")
  for (const folder of folders) {
    mkdirSync(join(root, folder), { recursive: true })
    writeFileSync(join(root, folder, "original"), "x")
  }
  const item = (name: string, objectFolder: string) => ({
    id: id(name),
    nm: "",
    metadata: { s3File: { objectFolder } },
  })
  const ch = folders.map((folder, at) => item(`f${at}`, folder))
  const project_trees = JSON.stringify([{ id: id("top"), nm: "", ch }, item("copy", folders[7]!)])
  await eve.push([["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]])
  await eve.push([["delete", { projectid: id("top") }]])
  expect(await (await eve.post(`/trash/delete_permanently/${id("top")}/`)).json()).toEqual({ succeeded: true })
  expect(readdirSync(root)).toEqual([folders[7]])
  expect(existsSync(join(root, folders[7]!, "original"))).toBe(true)
})
