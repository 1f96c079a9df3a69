/*
 * Drives a running service as browsers would and checks log-ins, passwords, addresses, second
 * factors and the end of accounts. All tests share one service, started once, so its clock, mails
 * and accounts carry over from test to test. That is why people get fresh addresses and why times
 * are moved relative to the present value. Links are taken from the latest mails, so a mail must
 * be read before the next one is sent. Whether somebody is logged in is mostly seen from the
 * status of "/get_settings": 200 or 401.
 */
import { TOTP } from "otpauth"
import { afterAll, beforeAll, expect, test } from "vitest"
import { Person, password, TestService } from "../../testing/service"

let world: TestService
beforeAll(async () => {
  world = await TestService.start()
})
afterAll(() => world.close())

/**
 * Fifteen minutes in milliseconds. After that long, the tests expect failed guesses to be
 * forgotten and a confirmation by password to have lapsed.
 */
const quarter = 900_000
let count = 0
const newPerson = () => world.person(`person${++count}`)
const json = async (response: Promise<Response>) => (await response).json()
/**
 * Gives the path without the origin, ready for get and post. A mail without such a link makes the
 * test fail right here.
 */
const linkIn = (mail: string) => /http:\/\/localhost(\/accounts\/\S+)/.exec(mail)![1]!

test("a new user signs up with a password and finds one empty item", async () => {
  // This is just a browser with an address in mind. The account comes into being further down,
  // with the first accepted password.
  const ann = new Person(world, "ann@example.org")
  expect((await ann.get("/get_user_data/")).status).toBe(404)
  expect((await ann.get("/get_initialization_data")).status).toBe(401)
  // The wish to sign up is told twice, by the form and by the screen named in the header. Both
  // must agree, or the unknown address is refused.
  const lookUp = (allowSignup: string, beacon: string) =>
    json(ann.post("/api/auth?client_version=23", { email: ann.email, allowSignup }, { pl_beacon: beacon }))
  expect(await lookUp("false", "signup-screen")).toHaveProperty("errors.email")
  expect(await lookUp("true", "login-screen")).toHaveProperty("errors.email")
  // Some proxies drop the header.
  const form = { email: ann.email, allowSignup: "true", beacon: "login-screen" }
  expect(await json(ann.post("/api/auth?client_version=23", form))).toHaveProperty("errors.email")
  // No look-up has allowed a sign-up so far, so a password alone creates no account.
  expect(await ann.logIn()).toHaveProperty("errors.password")
  expect(await lookUp("true", "signup-screen")).toEqual({ authType: "password" })
  // "too short" has 9 characters, one less than the shortest password allowed.
  expect(await ann.logIn({ password: "too short" })).toHaveProperty("errors.password")
  expect(await ann.logIn()).toEqual({ sid: expect.stringMatching(/^\w+$/) })

  const { main, data } = await ann.load()
  expect(main.rootProjectChildren).toMatchObject([{ nm: "" }])
  expect(data.user).toMatchObject({ email: ann.email, hasPassword: true, firstName: "" })
  const firstLoad = async () => Object.fromEntries((await json(ann.get("/get_user_data"))).globals).FIRST_LOAD_FLAGS
  expect(await firstLoad()).toEqual({ isNewUser: true, showFriendRecommendation: false })
  // Even an empty exchange of changes ends the state of a new user.
  await ann.push([])
  expect(await firstLoad()).toEqual({ isNewUser: false, showFriendRecommendation: false })
})

test("guessing a password is slowed down, also for addresses without an account", async () => {
  const ann = await newPerson()
  // Both addresses must get the same answers, or the difference would tell which of them has an
  // account.
  for (const email of [ann.email, "nobody@example.org"]) {
    for (let guess = 0; guess < 5; guess++) {
      expect(await ann.logIn({ email, password: "wrong guess" })).toEqual({
        errors: { password: [expect.any(String)] },
      })
    }
    // The sixth try is refused although Ann's password is right this time: the limit is looked at
    // before the password.
    expect(await ann.logIn({ email })).toHaveProperty("errors.__all__")
  }
  world.now += quarter
  expect(await ann.logIn()).toHaveProperty("sid")
})

test("many requests at once get past neither the limit nor another's password", async () => {
  const ann = await newPerson()
  // All 20 are under way together. Five are compared and 15 refused, which holds only if a guess
  // is counted before its slow comparison.
  const guesses = await Promise.all(Array.from({ length: 20 }, () => ann.logIn({ password: "wrong guess" })))
  expect(guesses.filter(({ errors }) => errors.password)).toHaveLength(5)
  expect(guesses.filter(({ errors }) => errors.__all__)).toHaveLength(15)

  const eve = new Person(world, "race@example.org")
  await eve.post("/api/auth", { email: eve.email, allowSignup: "true" })
  // Both try to create the same account with different passwords. The slower one must be measured
  // against the password that the faster one has set, not come in with its own.
  const sameTime = ["correct horse", "another horse"].map(password => eve.logIn({ password }))
  expect((await Promise.all(sameTime)).filter(({ sid }) => sid)).toHaveLength(1)
})

test("the page of one user never logs in or saves as another", async () => {
  const ann = await newPerson()
  const bob = await newPerson()
  const before = await ann.outline()
  // The extra field names the user whose outline the page shows. Ann's page asks to log in as Bob,
  // and is told that it is logged out instead.
  expect(await ann.logIn({ email: bob.email, crosscheck_user_id: String(ann.id) })).toEqual({ logged_out: true })
  const fields = { crosscheck_user_id: String(bob.id) }
  // A new item at the top level would show in the outline, so the comparison at the end proves
  // that nothing was saved.
  const create: [string, object] = ["create", { projectid: "None", parentid: "None", priority: 0 }]
  expect(await ann.exchange([ann.tree([create])], fields)).toEqual({ logged_out: true })
  expect((await ann.post("/change_name", { name: "Bob", ...fields })).status).toBe(403)
  expect(await ann.outline()).toBe(before)
})

test("a page whose account is lost knows it, saves nothing to whoever has its number now, and signs up again", async () => {
  const bob = await newPerson()
  const { dateJoined } = (await bob.load()).data.user
  const before = await bob.outline()
  // A number may have been given to somebody else after an account was lost. The date of joining
  // tells the two apart.
  const pageOf = (joined: string) => ({ crosscheck_user_id: String(bob.id), crosscheck_joined: joined })
  const lost = pageOf("2020-01-01T00:00:00.000Z")
  const isKnown = async (fields: object) => (await json(bob.post("/api/auth/known", { ...fields }))).isKnown
  // A page that sends neither number nor date counts as known, as there is nothing to contradict.
  expect([await isKnown(lost), await isKnown(pageOf(dateJoined)), await isKnown({})]).toEqual([false, true, true])
  expect(await isKnown({ ...lost, crosscheck_user_id: "undefined" })).toBe(false)
  // Had this been accepted, Bob's outline would have lost its items to a page that belongs to
  // somebody else.
  expect(await bob.exchange([bob.tree([["delete", { projectid: "None" }]])], lost)).toEqual({ logged_out: true })
  expect((await bob.post("/change_name", { name: "Ann", ...lost })).status).toBe(403)
  // The same request with the right date passes, so the refusal above is due to the date alone.
  expect((await bob.post("/change_name", { name: "Bob", ...pageOf(dateJoined) })).status).toBe(200)
  expect(await bob.outline()).toBe(before)

  const ann = new Person(world, "lost@example.org")
  // The old number and date are still sent along here. They must not bar the way to a new account.
  await ann.post("/api/auth", { email: ann.email, allowSignup: "true", ...lost })
  expect(await ann.logIn(lost)).toHaveProperty("sid")
})

test("log-ins end by logging out, after 90 days without use, and when the password changes", async () => {
  const ann = await newPerson()
  const other = await ann.secondPage()
  // A log-in of its own for the same account, which the change of password has to end.
  const elsewhere = new Person(world, ann.email)
  await elsewhere.logIn()
  elsewhere.client = "unknown"
  // The list is filled while the line is open, so it can be compared after the password has
  // changed.
  const heard = elsewhere.listen([])
  const isIn = async (person: Person) => (await person.get("/get_settings")).status === 200

  const change = (fields: object) => json(ann.post("/change_password", { ...fields }))
  const next = { new_password1: "another horse", new_password2: "another horse" }
  expect(await change({ ...next, old_password: "wrong guess" })).toHaveProperty("errors.old_password")
  expect(await change({ ...next, new_password2: "typing slip", old_password: password })).toHaveProperty(
    "errors.new_password2",
  )
  expect(await change({ ...next, old_password: password })).toEqual({ success: true })
  // The page that made the change stays logged in. The other log-in is refused, and its open line
  // is closed at once.
  expect([await isIn(ann), await isIn(elsewhere), heard]).toEqual([true, false, ["closed"]])
  expect(await elsewhere.logIn()).toHaveProperty("errors.password")

  // 20 weeks are 140 days, well over 90, but each request starts the 90 days anew.
  for (let week = 0; week < 20; week++) {
    world.now += 7 * 86_400_000
    expect(await isIn(ann)).toBe(true)
  }
  // One day more than the limit, with no request in between.
  world.now += 91 * 86_400_000
  expect(await isIn(ann)).toBe(false)
  await ann.logIn({ password: "another horse" })
  // From a page that still shows the outline of whoever was logged in before.
  await ann.post("/ajax_logout", { crosscheck_user_id: "0" })
  expect(await isIn(ann)).toBe(true)
  const copy = ann.cookie
  await ann.post("/ajax_logout")
  // Puts the cookie back after logging out. The log-in must have ended in the service, not merely
  // have been forgotten by the browser.
  ann.cookie = copy
  expect([await isIn(ann), await isIn(other)]).toEqual([false, false])
  expect(await ann.exchange([ann.tree([])])).toEqual({ logged_out: true })
})

test("whoever is logging in with the old password while it changes isn't in afterwards", async () => {
  const ann = await newPerson()
  const thieves: Person[] = []
  // Logs in with the old password again and again, as a new browser each time, until it is
  // refused. Those that got in are kept for the check at the end.
  const logInAgainAndAgain = async () => {
    for (
      let thief = new Person(world, ann.email);
      "sid" in (await thief.logIn());
      thief = new Person(world, ann.email)
    ) {
      thieves.push(thief)
    }
  }
  // The three loops are started but not awaited, so their log-ins overlap with the change of
  // password.
  const attacks = [logInAgainAndAgain(), logInAgainAndAgain(), logInAgainAndAgain()]
  const next = { new_password1: "another horse", new_password2: "another horse" }
  expect(await json(ann.post("/change_password", { old_password: password, ...next }))).toEqual({ success: true })
  await Promise.all(attacks)
  // A log-in may have compared the old password before the change and been stored after it. That
  // one must be out, too.
  for (const thief of thieves) expect((await thief.get("/get_settings")).status).toBe(401)
})

test("a browser that has two log-ins here, under different names, loses both when it logs out or in", async () => {
  const isIn = async (person: Person) => (await person.get("/get_settings")).status === 200
  for (const leave of [(page: Person) => page.post("/ajax_logout"), (page: Person) => page.logIn()]) {
    const [ann, bob] = [await newPerson(), await newPerson()]
    const browser = new Person(world, ann.email)
    // Bob's token goes under one cookie name and Ann's under the name it came with, so a single
    // request carries two log-ins.
    browser.cookie = `plorin_session=${bob.cookie.split("=")[1]}; ${ann.cookie}`
    await leave(browser)
    // The cookies of Ann and Bob themselves are tried here, so both log-ins must have ended in the
    // service.
    expect([await isIn(ann), await isIn(bob)]).toEqual([false, false])
  }
})

test("a clock that was far ahead for a moment has ended no log-in and no link, and locks nobody out", async () => {
  const ann = await newPerson()
  await world.service.runDailyJobs()
  await ann.post("/accounts/password_reset", { email: ann.email })
  const reset = linkIn(world.mails().at(-1)!)

  world.now += 400 * 86_400_000
  // The daily jobs run once at the right time and once 400 days ahead, when the log-in and the
  // link look long expired. Neither may be removed on the strength of that one look.
  await world.service.runDailyJobs()
  await newPerson()
  // These failures are noted with a time far in the future. Once the clock is back, they must not
  // count as recent for the next 400 days.
  for (let guess = 0; guess < 5; guess++) await ann.logIn({ password: "wrong guess" })
  world.now -= 400 * 86_400_000
  expect(await new Person(world, ann.email).logIn()).toHaveProperty("sid")
  // After a restart the log-in and the link have to come from what was stored, not from memory.
  await world.restart()
  expect([(await ann.get("/get_settings")).status, (await ann.get(reset)).status]).toEqual([200, 200])
})

test("a forgotten password, a new address and the end of an account go by links that work once", async () => {
  const ann = await newPerson()
  const reader = new Person(world, "")
  // An empty form still posts, as an object counts as true. Without a form the link is just
  // opened. The reader has no log-in, so the link alone must do.
  const open = (path: string, form?: Record<string, string>) => (form ? reader.post(path, form) : reader.get(path))

  const page = await open("/accounts/password_reset", { email: "<b>@example.org" })
  expect(await page.text()).not.toContain("<b>@")
  // With "no-referrer", browsers send the form from the origin "null", which is refused.
  expect(page.headers.get("referrer-policy")).toBe("same-origin")
  const thief = await ann.secondPage()
  const heard = thief.listen([])
  await open("/accounts/password_reset/", { email: ann.email })
  const reset = linkIn(world.mails().at(-1)!)
  // The misspelt repetition brings the form again with status 200 and doesn't use up the link,
  // which is needed two steps later.
  expect((await open(reset, { password: "third horse", repeated: "thrid horse" })).status).toBe(200)
  expect(await ann.logIn({ password: "third horse" })).toHaveProperty("errors")
  await open(reset, { password: "third horse", repeated: "third horse" })
  expect([(await thief.get("/get_settings")).status, heard]).toEqual([401, ["closed"]])
  // The link was used up by the successful change.
  expect((await open(reset, { password: "fourth horse", repeated: "fourth horse" })).status).toBe(404)
  expect(await ann.logIn({ password: "third horse" })).toHaveProperty("sid")

  const bob = await newPerson()
  expect(await json(ann.post("/api/change_email", { email: bob.email }))).toMatchObject({ success: false })
  expect(await json(ann.post("/api/change_email", { email: "new@example.org" }))).toEqual({ success: true })
  const confirm = linkIn(world.mails().at(-1)!)
  // Until the new address is confirmed, the account can be entered with either of the two.
  for (const email of [ann.email, "new@example.org"]) {
    expect(await ann.logIn({ email, password: "third horse" })).toHaveProperty("sid")
  }
  // Just opening the link must change nothing, since mail programs may fetch links by themselves.
  // The post that follows confirms the address.
  await open(confirm)
  expect(await ann.logIn({ password: "third horse" })).toHaveProperty("sid")
  await open(confirm, {})
  // From here on the old address leads nowhere, so later log-ins name the new one.
  expect(await ann.logIn({ password: "third horse" })).toHaveProperty("errors")

  // Fetched while the account still exists, because the questions about the deleted account need
  // it.
  const { dateJoined } = (await ann.load()).data.user
  await ann.post("/api/delete_account")
  const end = linkIn(world.mails().at(-1)!)
  await open(end)
  expect((await ann.get("/get_settings")).status).toBe(200)
  await open(end, {})
  expect((await ann.get("/get_settings")).status).toBe(401)
  expect(await ann.logIn({ email: "new@example.org", password: "third horse" })).toHaveProperty("errors")
  const shown = { crosscheck_user_id: String(ann.id), crosscheck_joined: dateJoined }
  // A deleted account is still recognised by number and date, so its page can tell deletion from
  // loss. With another date, the number alone proves neither.
  expect(await json(ann.post("/api/auth/known", shown))).toEqual({ isKnown: true, isDeleted: true })
  const lost = { ...shown, crosscheck_joined: "2020-01-01T00:00:00.000Z" }
  expect(await json(ann.post("/api/auth/known", lost))).toEqual({ isKnown: false, isDeleted: false })
})

test("an unattended page can't give the account another address, and the present one hears of the wish", async () => {
  const ann = await newPerson()
  const wish = { email: "thief@example.org" }
  // Lets the confirmation from logging in lapse, so the session is valid but no longer enough for
  // a new address.
  world.now += quarter
  const demand = await ann.post("/api/change_email", wish)
  expect([demand.status, await demand.json()]).toEqual([403, { authType: "password" }])
  expect((await ann.load()).data.user.email).toBe(ann.email)

  await ann.post("/api/auth/sudo/", { password })
  expect(await json(ann.post("/api/change_email", wish))).toEqual({ success: true })
  // The warning to the present address is sent before the link, so it is the last mail but one.
  // "[^]*" also matches line breaks, which a dot wouldn't.
  expect(world.mails().at(-2)).toMatch(new RegExp(`^To: ${ann.email}\n[^]*thief@example.org`))
  const confirm = linkIn(world.mails().at(-1)!)
  world.now += quarter
  // The confirmation has lapsed again, but the account's present address needs none. Entering it
  // withdraws the wish, so the link mailed before is dead.
  expect(await json(ann.post("/api/change_email", { email: ann.email }))).toEqual({ success: true })
  expect((await ann.post(confirm)).status).toBe(404)
})

// Each row is one way to change how the account is entered. Links mailed earlier may be in the
// wrong hands, so none of them may outlive such a change.
test.each<[string, (ann: Person, links: Record<"reset" | "confirm", string>) => Promise<Response>]>([
  ["password by mail", (ann, { reset }) => ann.post(reset, { password: "new horse 1", repeated: "new horse 1" })],
  [
    "password in the settings",
    ann =>
      ann.post("/change_password", {
        new_password1: "new horse 1",
        new_password2: "new horse 1",
        old_password: password,
      }),
  ],
  ["address", (ann, { confirm }) => ann.post(confirm)],
])("a new %s ends the links that were mailed before, and the wish for another address", async (_name, change) => {
  const ann = await newPerson()
  const linkOf = async (path: string, form = {}) => {
    expect((await ann.post(path, form)).status).toBe(200)
    return linkIn(world.mails().at(-1)!)
  }
  const confirm = await linkOf("/api/change_email", { email: `other-${ann.email}` })
  const end = await linkOf("/api/delete_account")
  const reset = await linkOf("/accounts/password_reset", { email: ann.email })
  expect((await change(ann, { reset, confirm })).status).toBe(200)
  // This covers the link that made the change as well as the unused ones.
  for (const link of [reset, confirm, end]) expect((await ann.get(link)).status).toBe(404)
})

test("the second factor", async () => {
  const ann = await newPerson()
  world.now += quarter
  const demand = await ann.get("/api/mfa/init/")
  expect([demand.status, await demand.json()]).toEqual([403, { authType: "password" }])
  expect(await json(ann.post("/api/auth/sudo/", { password: "wrong guess" }))).toHaveProperty("errors")
  expect(await json(ann.post("/api/auth/sudo/", { password }))).toEqual({})
  const { secret, url, recovery_codes } = await json(ann.get("/api/mfa/init/"))
  expect(url).toMatch(/^otpauth:\/\/totp\/Plorin/)
  // Codes depend on the time, so they are made for the service's clock and not for the real one.
  const code = () => new TOTP({ secret }).generate({ timestamp: world.now })
  expect(await json(ann.post("/api/mfa/enable/", { mfa_code: "000000" }))).toHaveProperty("errors")
  expect(await json(ann.post("/api/mfa/enable/", { mfa_code: code() }))).toEqual({})

  // The password alone gives only half a log-in: neither settings nor outline may be reached
  // before the second step is done.
  const enter = async (path: string, fields: Record<string, string>) => {
    expect(await ann.logIn()).toMatchObject({ is_mfa_required: true })
    expect((await ann.get("/get_settings")).status).toBe(401)
    expect(await ann.exchange([ann.tree([])])).toEqual({ logged_out: true })
    return json(ann.post(path, fields))
  }
  // This is the code that has just switched the factor on. A code works once, so the clock has to
  // move on a minute before the next one.
  expect(await enter("/api/auth/mfa/", { mfa_code: code() })).toHaveProperty("errors")
  world.now += 60_000
  expect(await enter("/api/auth/mfa/", { mfa_code: code() })).not.toHaveProperty("errors")
  expect((await json(ann.get("/get_settings"))).mfa).toEqual({ enabled: true })
  // The clock ran ahead for a moment.
  for (const days of [400, -400]) {
    // The two rounds add up to two minutes, so the second code is new. Yet it is older than the
    // one used 400 days ahead, and must be accepted all the same.
    world.now += days * 86_400_000 + 60_000
    expect(await enter("/api/auth/mfa/", { mfa_code: code() })).not.toHaveProperty("errors")
  }

  const first = recovery_codes[0]
  expect(await enter("/api/auth/mfa/recovery-code/", { recovery_code: first })).toEqual({})
  expect(await enter("/api/auth/mfa/recovery-code/", { recovery_code: first })).toHaveProperty("errors")
  // Uses up all codes but the first, which is spent, and the last. The last one then brings ten
  // new codes, so the user isn't left without any.
  for (const recovery_code of recovery_codes.slice(1, -1))
    await enter("/api/auth/mfa/recovery-code/", { recovery_code })
  const last = await enter("/api/auth/mfa/recovery-code/", { recovery_code: recovery_codes.at(-1) })
  expect(last.recovery_codes).toHaveLength(10)
  // Switching the factor off asks for the password again.
  await ann.post("/api/auth/sudo/", { password })
  expect(await json(ann.post("/api/mfa/disable/"))).toEqual({})
  expect(await ann.logIn()).toEqual({ sid: expect.any(String) })
})

// An origin that differs only by its port is already foreign. The body in the fourth row is short,
// so the refusal goes by the length the header declares.
test.each<[string, string, Record<string, string>, number]>([
  ["from a foreign page", "/change_name", { origin: "http://localhost:3000" }, 403],
  ["without the header that only the page sends", "/change_name", { "x-requested-with": "" }, 403],
  ["from the service's own page", "/change_name", { origin: "http://localhost" }, 200],
  ["with too long a body", "/change_name", { "content-length": String(2 ** 21) }, 413],
  ["for an unknown path", "/no_such_path", {}, 404],
  ["for an unknown feature", "/features/enable/nothing", {}, 404],
])("a request %s", async (_name, path, headers, status) => {
  const ann = await newPerson()
  expect((await ann.post(path, { name: "Ann" }, headers)).status).toBe(status)
})

// Each row spoils one part of an otherwise valid request, so the status can be due to that part
// alone.
test.each<[string, Partial<{ url: string; cookie: string; origin: string }>, number]>([
  ["nobody", { cookie: "" }, 401],
  ["a foreign page", { origin: "http://localhost:3000" }, 403],
  ["another user's page", { url: "/ws/signal/99999xabc/" }, 403],
  ["another path", { url: "/ws/other/" }, 404],
])("signals are refused to %s", async (_name, request, status) => {
  const ann = await newPerson()
  const line = { send: () => {}, close: () => {} }
  const right = { url: `/ws/signal/${ann.client}/`, cookie: ann.cookie }
  expect(world.service.openSignals({ ...right, ...request }, line)).toBe(status)
  // An unknown client is accepted with an object in place of a status. Only a client that names
  // another user is refused.
  expect(world.service.openSignals({ ...right, url: "/ws/signal/unknown/" }, line)).toBeTypeOf("object")
})

test("an address that isn't confirmed gets no reset link, gives way to a sign-up, and ends with its link", async () => {
  const eve = await newPerson()
  const lookUp = (email: string, allowSignup: string) =>
    json(new Person(world, email).post("/api/auth", { email, allowSignup }))
  const ann = new Person(world, "wanted@example.org")
  await eve.post("/api/change_email", { email: ann.email })
  const confirmation = linkIn(world.mails().at(-1)!)
  await ann.post("/accounts/password_reset", { email: ann.email })
  // The latest mail is still Eve's confirmation, so the request for a reset has sent nothing to
  // the address she merely wished for.
  expect(linkIn(world.mails().at(-1)!)).toBe(confirmation)

  await lookUp(ann.email, "true")
  expect(await ann.logIn({ password: "her own password" })).toHaveProperty("sid")
  // Ann gets an account of her own instead of entering Eve's, and Eve falls back to her confirmed
  // address.
  expect((await ann.load()).data.user.id).not.toBe(eve.id)
  expect((await eve.load()).data.user.email).toBe(eve.email)
  expect((await eve.post(confirmation)).status).toBe(404)

  await eve.post("/api/change_email", { email: "forgotten@example.org" })
  // Without a sign-up, the pending address still counts as Eve's, and her page shows it.
  expect(await lookUp("forgotten@example.org", "false")).toEqual({ authType: "password" })
  expect((await eve.load()).data.user.email).toBe("forgotten@example.org")
  // One day in milliseconds, the life of the link. After that the address is unknown again and
  // Eve's former one is back, without anybody having opened a page.
  world.now += 86_400_000
  expect(await lookUp("forgotten@example.org", "false")).toHaveProperty("errors.email")
  expect((await eve.load()).data.user.email).toBe(eve.email)
})
