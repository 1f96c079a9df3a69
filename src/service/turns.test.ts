/*
 * Floods a service with requests, bodies and pushes and checks that other senders still get their
 * answers soon. A new world with two people, ann and eve, is made before each test and closed
 * after it. The first three tests begin far more requests than can be answered at once and compare
 * what was answered, or begun, at a chosen moment. The last one starts the service on a port of
 * its own, because it has to send half a request over a bare socket.
 */
import { connect } from "node:net"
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

/**
 * The test picks the token itself, so that a sender can later be given the same one without
 * reading it from an answer.
 */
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
    // With eve's cookie the three senders are one user, with nothing set they are strangers, and
    // with tokens they come through three links, whose items all belong to eve.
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
      // Lets waiting ticks and promise callbacks run after requests 0, 20, 40 and so on, so that
      // the flood is under way while it still grows.
      if (request % 20 === 0) await new Promise(process.nextTick)
    }
    await ann.push([["edit", { projectid: id("x"), name: "y" }]])
    // All 600 were sent before ann's push. With at most 299 answered, her push has overtaken at
    // least 301 of them.
    expect(answered.length).toBeLessThan(300)
    await Promise.all(flood)
  },
)

test.each(["a user", "strangers"])(
  "a flood of bodies by %s isn't taken in before there is a place for it",
  async who => {
    // Each body declares 900000 bytes but brings two, so it is large by its header alone.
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
      // With a mark of 0, "pull" runs when somebody reads the body. The default of 1 would call it
      // at once, and "begun" would count bodies that nobody has asked for.
      const body = new ReadableStream({ pull }, { highWaterMark: 0 })
      const init = { method: "POST", headers, body, duplex: "half" } as RequestInit
      return world.service.request(new Request("http://localhost/push/send/", init))
    })
    // Small requests don't wait for the large ones.
    const sender = who === "a user" ? eve : new Person(world, "")
    expect((await sender.post("/api/auth", { email: "x" })).status).toBe(200)
    // Several bodies are read side by side, but most of the 300 still wait. None can finish before
    // end() is called.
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
  // A second sender, so that the reset isn't itself a request of the session that it ends.
  const owner = new Person(world, eve.email)
  await owner.post("/accounts/password_reset", { email: eve.email })
  const link = /\/accounts\/password_reset\/\S+/.exec(world.mails().at(-1)!)![0]
  const password = "another password"
  expect((await owner.post(link, { password, repeated: password })).status).toBe(200)
  await Promise.all(flood)
  // Statuses stand in the order of the answers: the first came while the log-in held, the last
  // after the new password had ended it.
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
    // The body is plain ASCII, so its length in characters is also its length in bytes.
    // "connection: close" ends the socket after the answer, without which text(slow) would wait
    // on.
    const head = Object.entries({ host: "localhost", ...headers, "content-length": body.length, connection: "close" })
    const lines = head.map(([name, value]) => `${name}: ${value}\r\n`).join("")
    line.write(`POST /push_and_poll HTTP/1.1\r\n${lines}\r\n${body.slice(0, 1_500_000)}`)
    return line
  }

  const slow = beginPush()
  const answer = text(slow)
  // Gives the first 1,500,000 bytes time to arrive, so that the whole push meets one that is half
  // taken in.
  await delay(200)
  expect(await push()).toEqual({ results: [] })
  slow.write(body.slice(1_500_000))
  expect(await answer).toContain('{"results":[]}')

  const stopped = Array.from({ length: 3 }, beginPush)
  let isAnyEnded = false
  // Without a listener for "error", a connection reset by the service would fail the run as an
  // uncaught error.
  for (const line of stopped) line.on("error", () => {}).on("close", () => (isAnyEnded = true))
  // Whole pushes must succeed until the service closes one of the three stopped lines. If it
  // closed none, the loop would run into the test's time limit.
  while (!isAnyEnded) expect(await push()).toEqual({ results: [] })
  for (const line of stopped) line.destroy()
})
