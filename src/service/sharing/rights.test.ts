/*
 * Puts every role in `roles` through every entry of `ways` on a running service and compares what
 * worked with the role's level. A scene begins as a new owner with a shared list, and its steps
 * run in order, each free to swap the person or the token that later steps and the test will use.
 * The ways then run one after another on that same scene, so later ones meet what earlier ones
 * changed. The tests behind the table take up single rules, such as what a visitor's page hears
 * when the link changes. They share one service, and the counter `scenes` keeps their accounts and
 * tokens apart.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import type { Operation } from "../../doc/operations/types"
import { id, Person, show, TestService } from "../../testing/service"

let world: TestService
const pageFolder = mkdtempSync(join(tmpdir(), "plorin-page-"))

beforeAll(async () => {
  // The stub names no share, so a share id that a test finds in a page's text was put there by the
  // service.
  writeFileSync(join(pageFolder, "index.html"), "<head></head><body>the outliner</body>")
  world = await TestService.start({ pageFolder })
})
afterAll(async () => {
  await world.close()
  rmSync(pageFolder, { recursive: true })
})

/** Ann's list s(a b), somebody on its page, and the token in that page's address. */
interface Scene {
  ann: Person
  /**
   * Starts as somebody without an account. The steps `owner` and `account` replace it, so a step
   * that acts for the person must come after them.
   */
  person: Person
  share: string
  /**
   * The token the person will come with, which needn't be the one the list has now. After
   * `newToken` or `guesses` the two differ, and that is the point of those roles.
   */
  token: string
}

/**
 * Counted up for each owner and again by the `account` step, so no name comes twice. With steps
 * link(1) and account the first scene has ann1, TokenNumber1 and bob2, and the next one starts
 * with ann3.
 */
let scenes = 0
const s = { projectid: id("s") }
type Step = (scene: Scene) => Promise<unknown>

async function arrange(...steps: Step[]): Promise<Scene> {
  const ann = await world.person(`ann${++scenes}`)
  await ann.plant("s(a b) zzzz")
  const { own } = await ann.push([["share", s]])
  // The share's id is read from the operation as the service returns it, as the test doesn't
  // choose it.
  const share = (own!.ops[0] as Operation<"share">).data.share_id!
  const scene = { ann, person: new Person(world, ""), share, token: `TokenNumber${scenes}` }
  for (const step of steps) await step(scene)
  // Set after the steps, since they may have replaced both the person and the token. What the
  // steps send before this goes without the scene's link token, so `joins` works by the token in
  // its form alone.
  scene.person.linkToken = scene.token
  return scene
}

const link =
  (permission_level: number): Step =>
  ({ ann, token }) =>
    ann.push([["add_shared_url", { ...s, permission_level, access_token: token }]])
const invitation =
  (permission_level: number): Step =>
  async scene => {
    const invited = { ...s, shared_email: "b@example.org", permission_level, access_token: scene.token }
    await scene.ann.push([["add_shared_email", invited]])
    // The mail ends with the invitation's address and a line break, so this takes what follows the
    // last slash. That is longer than the token Ann's page gave, and from here on the person comes
    // with the mailed one.
    scene.token = /[^/]+(?=\n$)/.exec(world.mails().at(-1)!)![0]
  }
const byAnn =
  (type: string, data: object = {}): Step =>
  ({ ann }) =>
    ann.push([[type, { ...s, ...data }]])
const owner: Step = async scene => (scene.person = await scene.ann.secondPage())
const account: Step = async scene => (scene.person = await world.person(`bob${++scenes}`))
/**
 * Asking for the share id by token is what makes a user a follower. `adds` afterwards puts the
 * list into the user's own outline, which is a request of its own.
 */
const joins: Step = ({ person, token }) => person.post("/get-share-id/", { access_token: token })
const adds: Step = ({ person, share }) => person.post("/add_shared_subtree", { share_id: share })
const guesses: Step = async scene => (scene.token = "AnotherToken1234")
/**
 * Pushed without touching scene.token, so the visitor still comes with the former one. The random
 * part is drawn once, when the module loads, which is enough because a single role uses this step.
 */
const newToken = byAnn("add_shared_url", { permission_level: 2, access_token: `New${Math.random()}` })

/** 0 is no access. Somebody who `mayLogIn` gets the page with its log-in screen, and nothing of the list. */
const roles: { role: string; steps: Step[]; level: number; isVisitor?: true; mayLogIn?: true }[] = [
  { role: "the owner", steps: [link(1), owner], level: 3 },
  { role: "a follower who may view", steps: [link(1), account, joins], level: 1 },
  { role: "a follower who may edit", steps: [link(2), account, joins], level: 2 },
  { role: "a follower who may share", steps: [link(3), account, joins], level: 3 },
  { role: "a user who opens the link", steps: [link(2), account], level: 2 },
  { role: "an invited user", steps: [invitation(2), account], level: 2 },
  { role: "somebody invited, not logged in", steps: [invitation(3)], level: 0, isVisitor: true, mayLogIn: true },
  { role: "a second user of one invitation", steps: [invitation(3), account, joins, adds, account], level: 0 },
  {
    role: "a removed user",
    steps: [invitation(3), account, joins, byAnn("remove_shared_email", { shared_email: "b@example.org" })],
    level: 0,
  },
  { role: "a follower of a link that is off", steps: [link(3), account, joins, byAnn("remove_shared_url")], level: 0 },
  { role: "a stranger with an account", steps: [link(3), account, guesses], level: 0 },
  { role: "a visitor who may view", steps: [link(1)], level: 1, isVisitor: true },
  { role: "a visitor who may edit", steps: [link(2)], level: 2, isVisitor: true },
  { role: "a visitor with full access", steps: [link(3)], level: 2, isVisitor: true },
  { role: "a visitor of a link that is off", steps: [link(2), byAnn("remove_shared_url")], level: 0, isVisitor: true },
  { role: "a visitor with the former token", steps: [link(2), newToken], level: 0, isVisitor: true },
  { role: "a visitor of a deleted list", steps: [link(2), byAnn("delete")], level: 0, isVisitor: true },
  { role: "a stranger", steps: [link(3), guesses], level: 0, isVisitor: true },
]

/** Starts as the list's page does. Undefined when the service refuses. */
async function start({ person, share }: Scene) {
  const response = await person.get(`/get_initialization_data?share_id=${share}`)
  if (!response.ok) return undefined
  // The raw text is kept beside the parsed tree, so that a way can search all of the answer for a
  // word or a token and not just the part it knows.
  const text = await response.text()
  const { projectTreeData, ...rest } = JSON.parse(text)
  person.client = response.headers.get("plclientid")!
  // Without the client id and this base a later push would not speak for the page just started.
  // Calling `start` again moves both forward.
  person.bases.set(share, projectTreeData.mainProjectTreeInfo.initialMostRecentOperationTransactionId)
  return { text, tree: projectTreeData.mainProjectTreeInfo, ...rest }
}

function push({ person, share }: Scene, ...operations: [string, object][]) {
  // The user id goes along only for somebody with a cookie. For a visitor the spread adds no
  // field.
  const fields = { share_id: share, ...(person.cookie && { crosscheck_user_id: String(person.id) }) }
  return person.push(operations, { share, fields })
}

async function runs(scene: Scene, type: string, data: object): Promise<boolean> {
  const { own } = await push(scene, [type, data])
  // Two refusals count as false: the whole push is turned away and there is no own transaction, or
  // it is taken and the operation is marked as a no-op.
  return own !== undefined && !own.ops[0]!.server_data?.was_noop
}

/** What is heard of the list. A socket that is refused hears nothing. */
function listen({ person, share }: Scene): unknown[] {
  person.client ||= "someclient"
  try {
    return person.listen([{ type: "EMBED_DOCUMENT_UPDATE", shared_id: share }, { type: "DOCUMENT_UNSHARED" }])
  } catch (error) {
    // Just a refusal with 401 counts as hearing nothing. Any other error fails the test here and
    // can't pass for a missing right.
    expect(String(error)).toContain("Refused with 401")
    return []
  }
}

/** Each way in, from the least level that it needs. Some are for accounts only. */
const ways: { way: string; from: number; needsAccount?: true; works(scene: Scene): Promise<boolean> }[] = [
  {
    way: "read the list",
    from: 1,
    works: async scene => show((await start(scene))?.tree.rootProjectChildren ?? []) === "a b",
  },
  { way: "poll", from: 1, works: async scene => !(await push(scene)).result.error },
  {
    way: "hear of a change",
    from: 1,
    async works(scene) {
      // Listening has to begin before Ann's edit, or the signal would be missed by those who may
      // hear it too.
      const heard = listen(scene)
      await scene.ann.push([["edit", { projectid: id("a"), name: "by ann" }]])
      return heard.length > 0
    },
  },
  { way: "edit", from: 2, works: scene => runs(scene, "edit", { projectid: id("b"), name: "changed" }) },
  { way: "edit outside", from: Infinity, works: scene => runs(scene, "edit", { projectid: id("zzzz"), name: "x" }) },
  { way: "see outside", from: Infinity, works: async scene => Boolean((await start(scene))?.text.includes("zzzz")) },
  { way: "see the tokens", from: 3, works: async scene => Boolean((await start(scene))?.text.includes(scene.token)) },
  { way: "share", from: 3, works: scene => runs(scene, "share", { projectid: id("a") }) },
  ...["enable", "disable"].map(change => ({
    way: `${change} the team space`,
    from: 3,
    works: async ({ ann, person }: Scene) =>
      (await person.post(`/api/team-spaces/${change}/`, { project_id: id("s"), owner_id: String(ann.id) })).ok,
  })),
  {
    way: "notify the owner",
    from: 1,
    needsAccount: true,
    async works({ ann, person }) {
      const title = `for ${ann.email}`
      const { ok } = await person.postJson("/push/send/", { send_to: [String(ann.id)], title, body: "" })
      // Checks both directions at once: a mail to Ann exists exactly if the request was answered
      // with success. Her address in the title keeps mails of other scenes from matching.
      expect(world.mails().some(mail => mail.startsWith(`To: ${ann.email}\nSubject: ${title}`))).toBe(ok)
      return ok
    },
  },
  {
    way: "be notified by the owner",
    from: 1,
    needsAccount: true,
    async works({ ann, person }) {
      const title = `from ${ann.email}`
      await ann.postJson("/push/send/", { send_to: [String(person.cookie ? person.id : -1)], title, body: "" })
      return world.mails().some(mail => mail.includes(title))
    },
  },
  {
    way: "follow",
    from: 1,
    needsAccount: true,
    async works({ person, share }) {
      const reply = await (await person.post("/add_shared_subtree", { share_id: share })).json()
      // The owner can't add the own list, but that answer shows that the service knows the list as
      // the owner's, so it counts as a way in for level 3.
      return reply.success === true || reply.error === "adding_own_shared_project"
    },
  },
]

describe.each(roles)("$role", ({ steps, level, isVisitor, mayLogIn }) => {
  test("may do what the level allows, and no more", async () => {
    const scene = await arrange(...steps)
    const page = await scene.person.get(`/s/any-name/${scene.token}`)
    expect(page.status).toBe(level || mayLogIn ? 200 : 404)
    const text = await page.text()
    // The page names the share if it is served and doesn't if it is refused. Somebody invited but
    // not logged in gets 200 at level 0, and so the id, though none of the ways work.
    expect(text.includes(scene.share)).toBe(page.ok)
    if (!page.ok && !isVisitor) expect(text).toContain(`logged in as ${scene.person.email}`)
    expect(page.headers.get("referrer-policy")).toBe("strict-origin")

    const working: string[] = []
    for (const { way, works } of ways) if (await works(scene)) working.push(way)
    // A visitor at level 2 may read, poll, hear of changes and edit. The team space needs 3, the
    // notifications and following need an account, and a way from Infinity is reached by no level.
    // Both lists keep the order of `ways`, so toEqual can compare them directly.
    const allowed = ways.filter(({ from, needsAccount }) => level >= from && !(needsAccount && isVisitor))
    expect(working).toEqual(allowed.map(({ way }) => way))
    expect(world.log).toEqual([])
  })
})

test("nobody hides what others have written below a mirror", async () => {
  const scene = await arrange(link(2))
  await start(scene)
  const metadata = { mirror: { originalId: id("b"), isMirrorRoot: true } }
  const [mirror, more] = [id("mirr"), id("more")]
  // The row has the mirror metadata and an empty name. Below it a move, a bulk move and a new item
  // are all refused at level 2, while the same move below the ordinary item b goes through.
  const project_trees = JSON.stringify([{ id: mirror, nm: "", metadata }])
  expect(await runs(scene, "bulk_create", { parentid: "None", starting_priority: 0, project_trees })).toBe(true)
  const below = { parentid: mirror, priority: 0 }
  expect(await runs(scene, "move", { projectid: id("a"), ...below })).toBe(false)
  expect(await runs(scene, "bulk_move", { projectids_json: JSON.stringify([id("a")]), ...below })).toBe(false)
  expect(await runs(scene, "create", { projectid: more, ...below })).toBe(false)
  expect(await runs(scene, "move", { projectid: id("a"), parentid: id("b"), priority: 0 })).toBe(true)
  // An item with words stays one, whatever somebody has written into its metadata.
  const metadataPatches = [{ op: "add", path: ["mirror"], value: metadata.mirror }]
  expect(await runs(scene, "edit", { projectid: id("a"), metadataPatches })).toBe(true)
  expect(await runs(scene, "create", { projectid: more, parentid: id("a"), priority: 0 })).toBe(true)
})

test("a visitor gets nothing of an account, and no other tree", async () => {
  const scene = await arrange(link(3))
  const other = await arrange(link(3))
  const { person, share } = scene
  expect(await start(scene)).not.toHaveProperty("user")
  for (const path of ["/get_initialization_data", "/get_settings", "/trash/contents/1/0/", "/get_tree_data/"]) {
    // The path stands in the compared value so that a failure tells which address answered
    // otherwise.
    expect([path, (await person.get(path)).status]).toEqual([path, 401])
  }
  expect(await start({ ...other, person })).toBeUndefined()
  expect((await push({ ...other, person })).result.error).toBe("shared_project_does_not_exist")
  // The share_id field names the visitor's own list while the tree in the body names another one,
  // or the outline of an account. The service has to compare the two and not just look at the
  // field.
  for (const tree of ["", other.share]) {
    await expect(person.exchange([person.tree([], tree)], { share_id: share })).rejects.toThrow("403")
  }
  const heard = listen({ ...other, person })
  await other.ann.push([["unshare", s]])
  expect(heard).toEqual([])
})

test.each([
  { change: "the link is turned off", step: byAnn("remove_shared_url") },
  {
    change: "the link gets a new token",
    step: byAnn("add_shared_url", { permission_level: 2, access_token: "Newer123" }),
  },
  { change: "the list is deleted", step: byAnn("delete") },
])("a visitor is told and cut off when $change", async ({ step }) => {
  const scene = await arrange(link(2))
  await start(scene)
  const heard = listen(scene)
  await step(scene)
  // The order matters: the page is first told that the list is gone, and then its socket is
  // closed.
  expect(heard).toMatchObject([{ shared_id: scene.share, channel: { type: "DOCUMENT_UNSHARED" } }, "closed"])
})

test("a visitor's page follows the link's level, but never to the tokens", async () => {
  const scene = await arrange(link(1))
  await start(scene)
  await link(3)(scene)
  const { transactions } = await push(scene)
  // The link goes from 1 to 3, but a visitor is told 2, the most that one can have. The comparison
  // is exact, so an access_token in the data would fail it.
  expect(transactions.flatMap(({ ops }) => ops.map(({ data }) => data))).toEqual([
    { projectid: "None", permission_level: 2 },
  ])
})

test("the share's id opens the page only for those who have joined", async () => {
  const scene = await arrange(link(2), account)
  const status = async () => (await scene.person.get(`/s/${scene.share}`)).status
  await scene.person.get(`/s/name/${scene.token}`)
  // Opening the link's page while logged in is not yet joining. The 404 turns into 200 after
  // `start`, which is the request that makes the user a follower.
  expect(await status()).toBe(404)
  await start(scene)
  expect(await status()).toBe(200)
})

test("a new user's first start isn't spent on a link's page, and what is read there stays the user's own", async () => {
  const scene = await arrange(link(1), account)
  expect(JSON.stringify((await start(scene)).globals)).not.toContain("isNewUser")
  const { result } = await push(scene, ["set_read_state", { read_state_changes: { [id("a")]: 7 } }])
  expect(result.need_refreshed_project_tree).toBeUndefined()
  expect(result.server_run_operation_transaction_json).toBeDefined()
  const { data } = await scene.person.load()
  expect(data.settings.read_states).toEqual({ [id("a")]: 7 })
  expect(Object.fromEntries(data.globals).FIRST_LOAD_FLAGS.isNewUser).toBe(true)
  // The read mark was pushed by way of Ann's list, but it lands in the user's own settings and
  // Ann's outline gets no transaction from it.
  expect((await scene.ann.push([])).transactions).toEqual([])
})

test("a notification goes once to each other follower named, to no stranger, and only while the budget lasts", async () => {
  const scene = await arrange(link(1), account, joins)
  const bob = scene.person
  await account(scene)
  await joins(scene)
  const stranger = await world.person(`stranger${scenes}`)
  // Six names lead to one mail: the sender is left out, bob counts once though named twice, and
  // the stranger, the odd id and the unknown number get nothing.
  const send_to = [scene.person.id, bob.id, stranger.id, bob.id, "d_1", 999_999].map(String)
  const notify = () => scene.person.postJson("/push/send/", { send_to, title: "Look\nBcc: x", body: "at this" })
  const before = world.mails().length
  await notify()
  expect(world.mails().slice(before)).toEqual([`To: ${bob.email}\nSubject: Look Bcc: x\n\nat this\n`])
  // The call above and these 49 make 50 notifications, and the next one is answered with 429.
  for (let count = 1; count < 50; count++) await notify()
  expect((await notify()).status).toBe(429)
})
