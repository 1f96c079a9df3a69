/*
 * Tests two questions about shared lists: whether a mirror may show its original to those around
 * it, and whether a move would give somebody new access to an item. Each row of a table is put
 * into a freshly built tree, with a second, shared tree beside it for items that belong to others.
 * User 1 is the one whose outline it is, and user 2 is usually the other person.
 */
import { expect, test } from "vitest"
import { sharedOutline, treeOf } from "../../testing/outline"
import type { ItemRecord, PermissionLevel, SharedRecord } from "../model/item-record"
import type { Item } from "./item"
import { wouldGainReaders } from "./readers"

const mirror = (id: string, cb: number, originalId: string): ItemRecord => ({
  id,
  cb,
  metadata: { mirror: { originalId, isMirrorRoot: true } },
})

/** A shared item in which these people have entered their names. */
const list = (id: string, people: number[], shared: Partial<SharedRecord>, ch: ItemRecord[]): ItemRecord => ({
  id,
  shared: { share_id: id, ...shared },
  metadata: { participants: Object.fromEntries(people.map(user => [user, "name"])) },
  ch,
})
/**
 * Level 1 lets everybody with the link read. At level 2 only those who have entered their names
 * count as known readers.
 */
const byLink = (permission_level: PermissionLevel) => ({ url_shared_info: { permission_level } })
const toBob = { email: "bob@example.org", access_token: "token", permission_level: 1 as const, user_id: 2 }
/**
 * Has no user id, unlike the invitation above. `mayRead` compares user ids and can't recognise
 * him, while `wouldGainReaders` compares email addresses and can.
 */
const toCarl = { email: "carl@example.org", access_token: "other", permission_level: 2 as const }
const byMail = (...emails: (typeof toBob | typeof toCarl)[]) => ({ email_shared_info: { emails } })

// Unless a row says otherwise, user 2 has made the mirror and it is in `list`. The lists `joined`
// and `others` both have a link of level 2, but user 2 has entered his name only in the first, so
// `task` is shown and `closed` isn't. In `unlinked` his name is still there, but without a link it
// no longer counts.
test.each([
  { name: "the user has put there himself", maker: 1, original: "secret", shows: true },
  { name: "of a private item", original: "secret", shows: false },
  { name: "of the user's whole outline", original: "None", shows: false },
  { name: "of the user's own mirror of a private item", original: "own", shows: false },
  { name: "of an item beside it", original: "near", shows: true },
  { name: "of a list in which its maker writes, too", original: "joined", shows: true },
  { name: "of an item there", original: "task", shows: true },
  { name: "of an item in a list of others", original: "closed", shows: false },
  { name: "of an item in a list whose link has been switched off", original: "former", shows: false },
  { name: "that was named there before that", original: "kept", shows: true },
  { name: "of an item in a list to which its maker is invited", original: "invited", shows: true },
  { name: "of an item that a link lets everybody read", original: "public", shows: true },
  { name: "of an item in its maker's own list", original: "his", shows: true },
  { name: "of an item in a list of others, which the user follows, too", maker: 3, original: "his", shows: true },
  { name: "of the linking item, which the user has taken home", original: "linking", shows: true },
  { name: "that has come into a private place", place: "home", original: "secret", shows: true },
])(
  "a mirror in a shared list, $name, shows it, as does a copy: $shows",
  ({ maker = 2, place = "list", original, shows }) => {
    // Differs from `secret` beside it only in naming `mirr` among its backlink mirrors, and that
    // is enough for it to be shown.
    const linking = { id: "linking", metadata: { mirror: { backlinkMirrorRootIds: { mirr: true } } } }
    const mirrorIn = (id: string) => (id === place ? [mirror("mirr", maker, original)] : [])
    const tree = treeOf([
      { id: "home", ch: [{ id: "secret" }, linking, ...mirrorIn("home")] },
      list("list", [1], byLink(2), [{ id: "near" }, mirror("own", 1, "secret"), ...mirrorIn("list")]),
      list("joined", [1, 2], byLink(2), [{ id: "task" }]),
      list("others", [1, 3], byLink(2), [{ id: "closed" }]),
      list("unlinked", [1, 2], {}, [{ id: "former" }, { id: "kept", metadata: { virtualRootIds: { mirr: true } } }]),
      list("mailed", [1], byMail(toBob), [{ id: "invited" }]),
      list("published", [1], byLink(1), [{ id: "public" }]),
    ])
    // Has to be open before the mirrors are asked for their destinations, because `his` is found
    // only in this tree.
    sharedOutline("root(his)", "share")
    const mirr = tree.getItemById("mirr")!
    // The copy goes to the top level, outside the shared lists. An original that was hidden in the
    // list must stay hidden there, although a mirror that was itself in a private place shows
    // `secret`.
    const [copy] = tree.rootProject.createUnder([mirr.copyProjectTree()], 0) as [Item]
    expect([mirr, copy].map(item => !item.toDestination().isOriginalNotFound)).toEqual([shows, shows])
  },
)

// By default `task` moves from `team` to `list`, where Bob is invited. If `list` invites only Carl
// and `team` both of them, nobody is new. The other way round Carl is, so the item gains a reader.
// A link counts as a gain even if both lists have one, since different strangers may know each.
test.each([
  { name: "invited to both", team: byMail(toBob), gains: false },
  { name: "invited to both, who hasn't come yet", list: byMail(toCarl), team: byMail(toBob, toCarl), gains: false },
  { name: "invited there alone", list: byMail(toBob, toCarl), team: byMail(toBob), gains: true },
  { name: "removed from the item's list, who has left his name there", team: {}, gains: true },
  { name: "who knows the link", list: byLink(1), team: byLink(1), gains: true },
  { name: "invited, while the item is private", item: "secret", team: byMail(toBob), gains: true },
  { name: "invited, while the item is in a list of others", item: "theirs", team: byMail(toBob), gains: true },
  { name: "who reads it in a list around both", item: "near", team: {}, gains: false },
])("somebody $name gains an item that comes into a list: $gains", ({ item = "task", list: shared, team, gains }) => {
  const tree = treeOf([
    { id: "secret" },
    list("list", [1, 2], { ...byMail(toBob), ...shared }, []),
    list("team", [1, 2], team, [{ id: "task" }]),
    list("outer", [1], { ...byMail(toBob), ...byLink(2) }, [{ id: "near" }, list("inner", [1], byMail(toBob), [])]),
  ])
  const others = sharedOutline("root(theirs)", "share")
  // `near` and `inner` are both within `outer`, so `inner` is the only list to be entered. Bob is
  // already invited to `outer`, and its link opens nothing new.
  const place = tree.getItemById(item === "near" ? "inner" : "list") as Item
  // `theirs` isn't in the first tree, so it is taken from the shared one.
  const moving = (tree.getItemById(item) ?? others.getItemById(item)) as Item
  expect(wouldGainReaders(moving, place)).toBe(gains)
})
