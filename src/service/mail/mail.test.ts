/*
 * Runs the service against a real SMTP server on this machine and follows mails from a request to
 * their arrival, with refusals, delays and restarts between. Before each test a server starts on a
 * free port, and the service is restarted with its settings once ann has her account. The tests
 * steer the server through the shared variables refusal and checked, and read what came from
 * received and greeting. Mails that end in the outbox are read with world.mails().
 */
import { once } from "node:events"
import type { AddressInfo } from "node:net"
import { SMTPServer } from "smtp-server"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { id, Person, TestService } from "../../testing/service"
import { Mailer } from "./mailer"
import { type SmtpSettings, smtpSender, smtpSettings } from "./smtp"

let server: SMTPServer
let smtp: SmtpSettings
let world: TestService
let ann: Person
let received: string[]
/** The server answers to an invitation only then. */
let checked: Promise<unknown> | undefined
/** What the service called itself last. */
let greeting: string
/** The code with which the mail server turns down a recipient. */
let refusal: (to: string) => number | undefined

// The server knows only AUTH LOGIN, takes few connections at a time, and has a certificate that nobody else knows.
beforeEach(async () => {
  received = []
  checked = undefined
  refusal = () => undefined
  server = new SMTPServer({
    authMethods: ["LOGIN"],
    authOptional: true,
    disableReverseLookup: true,
    maxClients: 5,
    // The password is full of characters that mean something in an address, and "%25" must arrive
    // as it stands, not as "%".
    onAuth: ({ username, password }, _, done) =>
      done(password === "p@:s/?#%25" ? null : new Error("no"), { user: username }),
    onRcptTo({ address }, session, done) {
      greeting = session.hostNameAppearsAs
      const responseCode = refusal(address)
      // The code goes back to the service in the reply, where the mail queue tells a passing
      // refusal from a final one.
      done(responseCode ? Object.assign(new Error("refused"), { responseCode }) : undefined)
    },
    async onData(stream, _, done) {
      const text = (await stream.toArray()).join("")
      // Noted before the wait below, so a test can see that an invitation has arrived while the
      // service still waits for the answer.
      received.push(text)
      if (text.includes("invites you")) await checked
      done()
    },
  })
  // Port 0 lets the system choose a free one, which the settings below then take over.
  const listening = server.listen(0, "127.0.0.1")
  await once(listening, "listening")
  smtp = smtpSettings(
    `smtp://me:p@:s/?#%25@127.0.0.1:${(listening.address() as AddressInfo).port}?from=plorin@example.org`,
  )
  world = await TestService.start()
  ann = await world.person("ann")
  await world.restart({ smtp })
})
afterEach(async () => {
  // The service goes first, since its queue may still have a mail on the way to this server.
  await world.close()
  await new Promise<void>(resolve => server.close(resolve))
})

const lookUp = async (email: string) => (await ann.post("/api/auth", { email, allowSignup: "true" })).json()

/** Shares one list with each of the addresses. */
async function invite(addresses: string[]) {
  await ann.plant(addresses.map((_, at) => `s${at}`).join(" "))
  await ann.push(
    addresses.flatMap((shared_email, at): [string, object][] => {
      // Each address gets a list of its own, so the same address can be given many times.
      const projectid = id(`s${at}`)
      return [
        ["share", { projectid }],
        ["add_shared_email", { projectid, shared_email, permission_level: 1, access_token: `Invitation${at}` }],
      ]
    }),
  )
}

test("a mailed code signs up, once", async () => {
  const bob = new Person(world, "bob@example.org")
  expect(await lookUp(bob.email)).toEqual({ authType: "code" })
  // Without the code, the address may be somebody else's.
  expect(await bob.logIn()).toHaveProperty("errors.password")
  expect(received[0]).toContain("Auto-Submitted: auto-generated")
  const code = /Your code is (\d{6})/.exec(received[0]!)![1]!
  // A code that is surely wrong, whatever the right one is. One wrong try must not use up the
  // right code.
  expect(await bob.logIn({ password: "", code: code === "000000" ? "000001" : "000000" })).toHaveProperty("errors.code")
  expect(await bob.logIn({ password: "", code })).toHaveProperty("sid")
  expect((await bob.load()).data.user.hasPassword).toBe(false)
  // The code has logged somebody in and is worth nothing now.
  expect(await bob.logIn({ password: "", code })).toHaveProperty("errors.code")
})

test("the user hears when a code couldn't be sent", async () => {
  // A 451 is a passing refusal. The queue tries an urgent mail once more after half a second, then
  // gives up, and the user is told.
  refusal = () => 451
  expect(await lookUp("bob@example.org")).toEqual({ errors: { email: [expect.stringContaining("couldn’t send")] } })
  // The server compares the password as it is written, so this one fails at the log-in, and the
  // log explains how the setting is read.
  await world.restart({ smtp: { ...smtp, password: "p%40" } })
  await lookUp("bob@example.org")
  expect(world.log.at(-1)).toContain("PLORIN_SMTP is taken as it is written")
})

test("a code doesn't wait for a mail that the server takes its time to check", async () => {
  checked = once(server, "checked")
  await invite(["bob@example.org"])
  // The invitation's text is there, but the server hasn't answered yet, so the connection for
  // ordinary mails is taken.
  await expect.poll(() => received).toHaveLength(1)
  expect(await lookUp("eve@example.org")).toEqual({ authType: "code" })
  server.emit("checked")
})

test("a dozen invitations to one colleague all arrive, also when the server puts one off", async () => {
  // Turns down the first recipient; after that the list is empty, pop gives undefined, and the
  // others are accepted.
  const refusals = [451]
  refusal = () => refusals.pop()
  await invite(Array(12).fill("bob@example.org"))
  await expect.poll(() => new Set(received.map(mail => /Invitation\d+/.exec(mail)?.[0])).size).toBe(12)
  // The one that was put off must arrive once, not twice.
  expect(received).toHaveLength(12)
})

test("an invitation holds no link but its own, whatever its sender and the list are called", async () => {
  // Without a mail server the mails go to the outbox, where their text can be read as it was
  // written.
  await world.restart()
  const projectid = id("s")
  await ann.post("/change_name", { name: `Dr. Ann, or lose all at https://evil.example/${"now".repeat(40)}` })
  await ann.plant("s")
  await ann.push([
    ["edit", { projectid, name: "3.5 of www.evil.example" }],
    ["share", { projectid }],
    [
      "add_shared_email",
      { projectid, shared_email: "bob@example.org", permission_level: 1, access_token: "Invitation" },
    ],
  ])
  // Spaces break up whatever a mail program might turn into a link, but "3.5" stays whole. The
  // name ends after 60 characters, so 13 are left of the repeated "now".
  const sender = "Dr. Ann, or lose all at https: //evil. example/nownownownown"
  const text = `${sender} invites you to “3.5 of www. evil. example” in Plorin:\n\nhttp://localhost/s/`
  expect(world.mails().at(-1)).toContain(text)
})

test("a waiting mail is sent after a restart; one that is refused for good goes to the outbox", async () => {
  // As long as the sender isn't allowed.
  refusal = () => 553
  await invite(["bob@example.org", "nobody@example.org"])
  // A 553 for the recipient counts as final only after the server has taken some mail. It has
  // taken none, so both mails are tried again.
  await expect.poll(() => world.log.filter(line => line.includes("is tried again"))).toHaveLength(2)
  await world.restart()
  // The mails wait in the queue's own folder; they aren't given up yet.
  expect(world.mails()).toEqual([])
  refusal = to => (to.startsWith("nobody") ? 550 : undefined)
  await world.restart({ smtp })
  await expect.poll(() => received).toEqual([expect.stringContaining("To: bob@example.org")])
  // The 550 is final once Bob's mail was taken. If this one is tried first, it needs another try
  // after a pause, hence the longer timeout.
  await expect.poll(() => world.mails(), { timeout: 5000 }).toEqual([expect.stringContaining("To: nobody@example.org")])
})

test("a password goes to another machine only if its certificate is valid, other mails also without", async () => {
  // Leads to the same server, but by an address that isn't taken for this machine.
  const elsewhere = { ...smtp, host: "::ffff:127.0.0.1" }
  const mail = { kind: "code", to: "bob@example.org", subject: "", text: "" } as const
  await expect(smtpSender(elsewhere)(mail)).rejects.toThrow("certificate")
  // Without a user no password is sent, so the unknown certificate doesn't matter.
  await smtpSender({ ...elsewhere, user: undefined })(mail)
  expect(received).toHaveLength(1)
})

test("the service greets mail servers by its public name, if it has one", async () => {
  const nameAt = (address: string) => smtpSettings("smtp://mail.example.org", address).name
  // Neither localhost nor a bare IP address is a name by which others could know the service.
  expect(["http://localhost:7420", "http://192.168.1.5", "http://[fd00::1]"].map(nameAt)).toEqual(
    Array(3).fill(undefined),
  )
  await world.restart({ smtp: { ...smtp, name: nameAt("https://Plorin.example.org:8443") } })
  await lookUp("bob@example.org")
  expect(greeting).toBe("plorin.example.org")
})

test("on port 465 encryption begins at once, whatever the address says", () => {
  const parts = { host: "mail.example.org", port: 465, secure: true, from: "me@example.org" }
  expect(smtpSettings("smtp://me@example.org:1@mail.example.org:465")).toMatchObject(parts)
  // No user is given here, so the sender comes from the address's query; smtps without a port
  // means 465.
  expect(smtpSettings("smtps://mail.example.org?from=me@example.org")).toEqual(parts)
  expect(smtpSettings("smtp://mail.example.org")).toMatchObject({ port: 587, secure: false })
})

test("strangers get a few codes an hour, and keep nobody with an account from theirs", async () => {
  await lookUp("bob@example.org")
  await new Person(world, "bob@example.org").logIn({ password: "", code: /code is (\d{6})/.exec(received[0]!)![1]! })
  // The mail server takes its time for each.
  const sendNow = vi.spyOn(Mailer.prototype, "sendNow").mockResolvedValue(true)
  onTestFinished(() => sendNow.mockRestore())
  // All at once, so the budget must be charged before the mail is sent; counting afterwards would
  // let all 90 through.
  await Promise.all(Array.from({ length: 90 }, (_, at) => lookUp(`stranger${at}@example.org`)))
  // Bob's was the first.
  expect(sendNow).toHaveBeenCalledTimes(59)
  // Bob has an account by now, and his code isn't charged to the budget that the strangers have
  // used up.
  expect(await lookUp("bob@example.org")).toEqual({ authType: "code" })
})
