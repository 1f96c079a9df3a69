/*
 * Runs several devices against one service and checks that they end with the outline that the
 * service holds. A typical case lets `pair` open two devices of one user, changes them through
 * `act` while one or both are offline, brings them online in a chosen order and ends in
 * `expectSame`. That order decides whose change the service takes first, and with it the expected
 * outline. Further groups add lost replies, starts from disk, older copies of the service's data
 * and lists shared with other users. World and devices are variables that all tests share, set
 * anew for each.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest"
import { outlineOfService, outlineText } from "./comparable-outline"
import type { Device } from "./device"
import { SeededRandom } from "./random"
import { World } from "./world"

let world: World
/**
 * The tables of `test.each` are built before any device exists. Their rows therefore hold
 * functions that read `a` and `b` only when a test calls them; a row that used a device directly
 * would find it undefined.
 */
let a: Device
let b: Device

beforeEach(async () => {
  world = await World.open()
})
afterEach(() => world.close())

/** Two devices of one user over the same outline. */
async function pair(outline: string) {
  // The outline is planted and settled before the second device opens, so `b` starts from what the
  // service already has. The tests count on both pages knowing the same items under the same ids.
  a = await world.device("ann")
  plant(a, outline)
  await world.calm()
  b = await world.device("ann")
}

/** "a(b c) d" as items of these names. */
function plant(device: Device, outline: string) {
  // Whatever the page already holds goes first, so that the outline afterwards is exactly the
  // planted one. The tuples of `items()` begin with the id.
  for (const id of JSON.parse(device.page.items()).map(([id]: [string]) => id)) device.page.remove(id)
  // Builds JSON step by step. "a(b c) d" first becomes {"nm":"a"}({"nm":"b"} {"nm":"c"})
  // {"nm":"d"}. Then "}(" gives way to a list of children, which leaves the item open, and ")"
  // closes both list and item. Last, the spaces after a closed item become commas, so the order of
  // the steps matters. Names can't contain spaces or round brackets here; tests that need such
  // names paste JSON themselves. An empty outline gives an empty list.
  const json = outline
    .replace(/[^\s()]+/g, name => `{"nm":"${name}"}`)
    .replace(/}\(/g, ',"ch":[')
    .replace(/\)/g, "]}")
    .replace(/([}\]])\s+/g, "$1,")
  device.page.paste("None", 0, `[${json}]`)
}

/** What a user does, by the names of the items: "rename a x", "move a,b under c at 1". */
function act(device: Device, ...commands: string[]) {
  const { page } = device
  // Names are looked up when the command runs, so a command has to use the name that the page
  // shows by then: after "rename c x" the next one must say x. "None" isn't a name but the top of
  // the outline and passes unchanged.
  const id = (name: string) => (name === "None" ? name : page.id(name))
  for (const command of commands) {
    const [verb, ...words] = command.split(" ") as [string, ...string[]]
    // Words count by their position: in "create x under c at 1" the first is x, the third c and
    // the fifth 1, while "under" and "at" are there for the reader only. Without a fifth word the
    // place is 0.
    const [name = "", second = "", third = "", , fifth = "0"] = words
    if (verb === "create") page.create(id(third), Number(fifth), name)
    else if (verb === "rename") page.rename(id(name), second)
    else if (verb === "note") page.note(id(name), second)
    else if (verb === "mark") page.mark(id(name), second, JSON.stringify(third))
    else if (verb === "complete") page.complete(id(name))
    else if (verb === "remove") page.remove(id(name))
    else if (verb === "move") page.move(name.split(",").map(id).join(), id(third), Number(fifth))
    else if (verb === "mirror") page.mirror(id(name), id(third), Number(fifth))
    else if (verb === "link") page.note(id(name), `<a href="http://localhost/#/${id(third).slice(-12)}">link</a>`)
    else if (verb === "cut") page.cut(id(name))
    else if (verb === "paste") page.pasteCopied(id(third), Number(fifth))
    else if (verb === "undo") page.undo()
    else if (verb === "redo") page.redo()
    else throw new Error(`Unknown command ${command}`)
  }
}

/** All devices and the service hold the same, which looks like this. */
async function expectSame(outline: string, devices = [a, b]) {
  // Waits first, so a test may call this right after its last change. The default devices are read
  // at each call and are the two of the running test.
  await world.calm()
  for (const device of devices) {
    // Each device asks with its own session, because a guest is served another outline than the
    // owner. That is why the views of owner and guest are checked by separate calls.
    const served = outlineOfService(await device.network.request("/get_initialization_data"))
    expect(outlineText(JSON.parse(device.page.outline()))).toBe(served)
    // The comparison with the service alone would also pass if both were wrong in the same way, so
    // the page must show the expected text, too.
    expect(device.page.show()).toBe(outline)
    // Equal outlines aren't enough: a page could have reached them by way of a failure. Lines of
    // the log that report an invalid result or start with a type, reference or range error fail
    // the test.
    expect(device.log.filter(line => /invalidResult|^(Type|Reference|Range)Error/.test(line))).toEqual([])
  }
}

// In each row the changes of `a` reach the service first and those of `b` second. A place that `b`
// has chosen is shifted by what came before: in "insert above a move" it moves c and d to place 2
// of "a b e", but x has meanwhile gone in at 0, and they end up at 3, still behind b. When both
// insert at place 1, the later y stands in front of x.
describe("two devices that know nothing of each other's change", () => {
  test.each<[name: string, before: string, a: string[], b: string[], after: string]>([
    ["edit different items", "a b", ["rename a x"], ["rename b y"], "x y"],
    ["rename one item: the later commit wins", "a", ["rename a x"], ["rename a y"], "y"],
    ["change a name and its note", "a", ["rename a x"], ["note a n"], "x:n"],
    ["insert at one place", "a b", ["create x under None at 1"], ["create y under None at 1"], "a y x b"],
    ["insert above and below an item", "a b", ["create x under None at 0"], ["create y under None at 1"], "x a y b"],
    [
      "insert above lines that are taken back and brought back",
      "a b(c)",
      ["create n under None at 0"],
      ["create x under None at 1", "create y under None at 2", "undo", "redo", "remove b", "undo"],
      "n a x y b(c)",
    ],
    ["insert above a move", "a b(c d) e", ["create x under None at 0"], ["move c,d under None at 2"], "x a b c d e"],
    ["remove above a move", "a b c(d) e", ["remove a"], ["move d under None at 3"], "b c d e"],
    ["move above a move", "a b c d e", ["move e under None at 0"], ["move a,b under None at 4"], "e c d a b"],
    [
      "insert above moves that are undone and redone",
      "a b c(d) e f",
      ["create x under None at 0"],
      ["move b,f,e under d at 0", "undo", "move d,e under None at 1", "undo", "redo"],
      "x a d e b c f",
    ],
    ["insert and move there", "a b c", ["create x under None at 1"], ["move c under None at 1"], "a c x b"],
    ["move several to one parent", "a(b) c d", ["move c,d under a at 1"], ["move d under a at 0"], "a(d b c)"],
    ["insert beyond the end", "a b", ["remove b"], ["create x under None at 2"], "a x"],
    ["move items into each other", "a b", ["move a under b at 0"], ["move b under a at 0"], "b(a)"],
    ["delete an item and edit it", "a b", ["remove a"], ["rename a x"], "b"],
    ["delete an item and add to it", "a b", ["remove a"], ["create x under a at 0", "rename x y"], "b"],
    ["delete an item and move another into it", "a b", ["remove a"], ["move b under a at 0"], "b"],
    ["edit an item and delete it", "a(b)", ["rename b x"], ["remove a"], ""],
  ])("%s", async (_name, before, first, second, after) => {
    await pair(before)
    // Both go offline before either changes anything, so neither can take the other's change into
    // account.
    for (const device of [a, b]) device.goOffline()
    act(a, ...first)
    act(b, ...second)
    a.goOnline()
    // Without this wait the two pushes would race, and rows such as "the later commit wins" would
    // have no fixed result.
    await world.calm()
    b.goOnline()
    await expectSame(after)
    // The same outline could still hide that one page lags behind in the service's log, so both
    // must have arrived at the same transaction.
    expect(a.page.transactionId()).toBe(b.page.transactionId())
  })
})

// `write` is what `a` does to the row while `b` is offline, `remove` what `b` then does without
// knowing of it. In the join case `a` gets x below it meanwhile, so it stays, while the joined row
// carries the name a as well: "a(x) a b". In the last case the row itself is gone, and the a that
// would have been joined with it survives.
test.each<[name: string, write: (row: string) => void, remove: (row: string) => void, after: string]>([
  ["it deletes", row => a.page.rename(row, "x"), row => b.page.remove(row), "a x b"],
  ["whose creation it undoes", row => a.page.rename(row, "x"), () => b.page.undo(), "a x b"],
  ["it deletes, if only below it", row => a.page.create(row, 0, "x"), row => b.page.remove(row), "a (x) b"],
  ["it joins with the next", () => act(a, "create x under a at 0"), row => b.page.join(row), "a(x) a b"],
  ["it joins with the next, or deletes that", row => a.page.remove(row), row => b.page.join(row), "a b"],
])("a device spares what another one has put meanwhile into a row %s", async (_name, write, remove, after) => {
  await pair("a b")
  const row = b.page.create("None", 1, "")
  // The empty row has to be known to both devices before `b` goes offline, or `a` would have
  // nothing to write into.
  await world.calm()
  b.goOffline()
  write(row)
  await world.calm()
  remove(row)
  // On its own page the removal takes effect at once; only the exchange with the service brings
  // the spared row back.
  expect(b.page.show()).toBe("a b")
  b.goOnline()
  await expectSame(after)
})

// The steps of `b` are: create the row, rename a to c, remove the row. Two undos take back the
// last two. If `a` has filled the row, its x stays throughout. If `a` has deleted it, the first
// undo brings the empty row back, which shows as the two spaces in "a  b".
test.each<[name: string, change: (row: string) => void, after: string, undone: string]>([
  ["filled", row => a.page.rename(row, "x"), "c x b", "a x b"],
  ["deleted, too", row => a.page.remove(row), "c b", "a  b"],
])("a device that deletes what another one has %s can still undo its steps", async (_name, change, after, undone) => {
  await pair("a b")
  const row = b.page.create("None", 1, "")
  act(b, "rename a c")
  await world.calm()
  b.goOffline()
  change(row)
  await world.calm()
  b.page.remove(row)
  b.goOnline()
  await expectSame(after)
  b.page.undo()
  b.page.undo()
  await expectSame(undone)
})

/** The service runs the device's next push, and the device doesn't hear of it. */
function loseReply({ network }: Device) {
  // Polls without operations pass untouched, so the loss hits a push that changes something. The
  // function takes itself out before it answers, which lets the repeated push through; otherwise
  // the device could not get its confirmation.
  network.intercept = (path, form) => {
    if (path !== "/push_and_poll" || !form.get("push_poll_data")!.includes("operations")) return undefined
    network.intercept = undefined
    return "lose reply"
  }
}

describe("what several devices write into one text is all there", () => {
  /** Changes the name of the first item as its page shows it. */
  const write = ({ page }: Device, change: (text: string) => string) => {
    // The id is the first and the name the fourth part of an item's tuple. An empty page has no
    // first tuple and makes this line throw.
    const [[id, , , name]] = JSON.parse(page.items())
    page.rename(id, change(name))
  }
  test.each<[name: string, trouble: (device: Device) => unknown]>([
    ["after a long time offline", () => {}],
    ["when one of them starts again from its disk", device => device.restart()],
    ["when the answer to one of them is lost", loseReply],
  ])("%s", async (_name, trouble) => {
    await pair("milk")
    const c = await world.device("ann")
    const devices = [a, b, c]
    for (const device of devices) device.goOffline()
    // Each device adds its words around the same "milk" without seeing the others'. The words of
    // `a` and `b` both go directly behind it, and as `b` comes online later, ". Ask the neighbours
    // first!" stands in front of " ok" in the result.
    write(a, text => `${text} ok`)
    write(b, text => `${text}. Ask the neighbours first`)
    write(c, text => `buy ${text}`)
    await world.clock.advance(10_000)
    write(b, text => `${text}!`)
    write(c, text => text.replace("milk", "<b>milk</b>"))
    for (const device of devices) {
      // The trouble comes while the device is still offline. A restart therefore has only the disk
      // to take the unsent words from, and a reply that is to be lost is already waited for when
      // the first push goes out.
      await trouble(device)
      device.goOnline()
      await world.calm()
      // By now the page shows the merged text, and the number is added to that. So 0, 1 and 2 also
      // prove that each device can go on writing after its merge.
      write(device, text => `${text} ${devices.indexOf(device)}`)
    }
    await expectSame("buy <b>milk</b>. Ask the neighbours first! ok 0 1 2", devices)
  })

  test.each<[name: string, trouble: (device: Device) => unknown]>([
    ["after both have split it", () => {}],
    ["after both have split it, and one starts again from its disk", device => device.restart()],
    ["after both have split it, and the answer to one is lost", loseReply],
  ])("once and in order, %s", async (_name, trouble) => {
    // The fixed seed makes the fifteen rounds the same in each run, so a failing one can be
    // repeated.
    const random = new SeededRandom(1)
    const words = "ab cd ef gh ij kl mn"
    await pair("")
    for (let round = 0; round < 15; round++) {
      plant(a, "")
      // The text has spaces, which `plant` can't express. The neighbours "top" and "end" would
      // show a part that has landed outside the place of the row.
      a.page.paste("None", 0, JSON.stringify([{ nm: "top" }, { nm: words }, { nm: "end" }]))
      await world.calm()
      const row = a.page.id(words)
      // Chance decides who comes online first, so that both orders of commit are covered.
      const devices = random.chance(0.5) ? [a, b] : [b, a]
      for (const device of devices) {
        device.goOffline()
        // The number given to `split` counts the words that go into the upper part. The row keeps
        // its id and the rest of the text, so further splits of the same row cut into what is
        // left.
        for (let left = 1 + random.below(3); left > 0; left--) device.page.split(row, 1 + random.below(3))
      }
      for (const device of devices) {
        await trouble(device)
        device.goOnline()
        await world.calm()
      }
      // Where the text is cut depends on the round, so the page of `a` itself serves as the
      // expected outline and this line proves only that all agree.
      await expectSame(a.page.show())
      // An upper part keeps the space at its end, and the outline puts another between items.
      // Reducing these to one space leaves the bare words, each of which has to be there once and
      // in its order.
      expect(a.page.show().split(/\s+/).join(" ")).toBe(`top ${words} end`)
    }
  })

  // `upper` is "buy milk now" and `lower` is "more". While `a` changes these offline, `b` writes
  // "so buy oat milk now" into the upper one. Split after two words, that text has to fall into
  // "so buy oat milk " and "now", with "oat" in the first part; the two spaces in the expected
  // outline mark the cut. Where the split or join has been taken back, there is no such cut.
  test.each<[name: string, change: (upper: string, lower: string) => void, after: string]>([
    ["joined and parted", (_, lower) => [a.page.join(lower), act(a, "undo")], "so buy oat milk now more"],
    [
      "joined and parted, below words of the other one,",
      (_, lower) => [a.page.join(lower), act(a, "undo"), b.page.rename(lower, "six more")],
      "so buy oat milk now six more",
    ],
    ["split", upper => a.page.split(upper, 2), "so buy oat milk  now more"],
    ["split and joined", upper => [a.page.split(upper, 2), act(a, "undo")], "so buy oat milk now more"],
    ["split, joined and split", upper => [a.page.split(upper, 2), act(a, "undo", "redo")], "so buy oat milk  now more"],
  ])("once and in its place, though another one has %s its text unseen", async (_name, change, after) => {
    await pair("")
    a.page.paste("None", 0, JSON.stringify([{ nm: "buy milk now" }, { nm: "more" }]))
    await world.calm()
    const upper = a.page.id("buy milk now")
    a.goOffline()
    change(upper, a.page.id("more"))
    // `b` writes the whole text of a row that for `a` has another shape by now, and its change is
    // committed first.
    b.page.rename(upper, "so buy oat milk now")
    await world.calm()
    a.goOnline()
    await expectSame(after)
  })

  test("also what both type before its second part after both have split it", async () => {
    await pair("")
    a.page.paste("None", 0, JSON.stringify([{ nm: "buy milk" }]))
    await world.calm()
    const row = a.page.id("buy milk")
    // After the split the row holds only "milk", so the new name puts the word in front of the
    // second part: "fresh milk" on one device and "cold milk" on the other. The later commit is
    // that of `b`, and its word comes first. "buy" was cut off by both and must still be there
    // once.
    for (const [device, word] of [
      [a, "fresh"],
      [b, "cold"],
    ] as const) {
      device.goOffline()
      device.page.split(row, 1)
      device.page.rename(row, `${word} milk`)
    }
    a.goOnline()
    await world.calm()
    b.goOnline()
    await world.calm()
    await expectSame(a.page.show())
    expect(a.page.show().split(/\s+/)).toEqual(["buy", "cold", "fresh", "milk"])
  })

  test("once, though one of them takes his split back before he is online, and does it again afterwards", async () => {
    await pair("")
    a.page.paste("None", 0, JSON.stringify([{ nm: "buy milk" }]))
    await world.calm()
    const row = a.page.id("buy milk")
    for (const device of [a, b]) {
      device.goOffline()
      device.page.split(row, 1)
    }
    // The split and its undo both happen before `a` has heard of the other split. What `a` sends
    // must leave the split of `b` alone, and the redo then has to recognise that the text is cut
    // already.
    act(a, "undo")
    b.goOnline()
    await world.calm()
    a.goOnline()
    await world.calm()
    act(a, "redo")
    await expectSame("buy  milk")
  })

  test("the same on all pages, when a part comes back that was deleted before the service had it", async () => {
    await pair("")
    a.page.paste("None", 0, JSON.stringify([{ nm: "buy milk" }]))
    await world.calm()
    const row = a.page.id("buy milk")
    for (const device of [a, b]) {
      device.goOffline()
      device.page.split(row, 1)
    }
    // "buy ", with its space, is the new item that the split has made for the upper part. It goes
    // again before the service has heard of it, and the undo below has to bring it back on both
    // pages although `b` has meanwhile delivered a part with the same word.
    a.page.remove(a.page.id("buy "))
    b.goOnline()
    await world.calm()
    a.goOnline()
    await world.calm()
    act(a, "undo")
    await expectSame(" buy  milk")
  })

  test("though one of them has it on the page twice, in a list and in one inside it", async () => {
    await pair("list(inner(row))")
    const guest = await world.device("bob")
    plant(guest, "own")
    // The guest joins the outer list and also the inner one, so the row stands on his page in two
    // places that belong to the same item.
    for (const name of ["list", "inner"]) {
      const access_token = a.page.shareByLink(a.page.id(name), 2)
      await world.calm()
      const { share_id } = await guest.network.request("/get-share-id/", { access_token })
      await guest.network.request("/add_shared_subtree", { share_id })
    }
    await world.calm()
    guest.goOffline()
    // The two copies get different texts in one go. Both additions, "one" and "two", must reach
    // the single row that the owner has.
    guest.page.renameCopies("row", ["row one", "row two"])
    guest.goOnline()
    await expectSame("list(inner(row two one))")
    await expectSame("{inner(row two one)} {list(inner(row two one))} own", [guest])

    // A new item must appear in both places as well, and its undo must take it out of both without
    // touching the merged row.
    act(guest, "create new under inner at 0")
    await expectSame("list(inner(new row two one))")
    act(guest, "undo")
    await expectSame("list(inner(row two one))")
  })
})

/** The deletions whose item has a name like "x", without that of `plant`. */
async function trashed(device = a) {
  // Twice the present time lies decades ahead, far beyond the few days by which the tests advance
  // their clock.
  const { deleted_nodes } = await device.network.request(`/trash/contents/${Date.now() * 2}/0/`)
  // Only names that begin with x, y or z count. A test that looks for its words here has to name
  // them so; rows called a to d and the item "What the older copy lacks" are left out.
  return deleted_nodes.filter(({ name }: { name: string }) => /^[xyz]/.test(name))
}

describe("what was written in a place that another device has deleted is in the trash", () => {
  // Both sets of commands write below a, which the other device deletes. Restored items have lost
  // their place c and come back at the top level beside d; z stays below y because it was created
  // there.
  const items = ["rename c x", "note x n"]
  const newItems = ["create y under c at 0", "create z under y at 0", "create x under c at 0"]
  test.each([
    { name: "an item", commands: items, restarts: false, restored: "d x:n" },
    { name: "new items", commands: newItems, restarts: false, restored: "d y(z) x" },
    { name: "new items, by a page that was started again", commands: newItems, restarts: true, restored: "d y(z) x" },
  ])("$name", async ({ commands, restarts, restored }) => {
    await pair("a(b(c)) d")
    b.goOffline()
    act(b, ...commands)
    await world.calm()
    // The page ends before the deletion, with its changes unsent. After the restart it has to
    // learn of the deletion and still find those words on its disk.
    if (restarts) b.kill()
    act(a, "remove a")
    await world.calm()
    b.goOnline()
    if (restarts) await b.restart()
    // The deletion stands: what was written offline doesn't bring a, b or c back into the outline.
    await expectSame("d")
    for (const { projectid } of await trashed()) await a.network.request(`/trash/restore/${projectid}/`, {})
    await expectSame(restored)
  })

  test("words that are typed while the deletion arrives", async () => {
    await pair("a(b(c)) d")
    b.goOffline()
    act(a, "remove a")
    await world.calm()
    // The long latency keeps the exchange open, so the new name is typed while the news of the
    // deletion is on its way and the page still shows the item.
    b.network.latency = 500
    b.goOnline()
    await world.clock.until(() => b.page.isExchanging())
    act(b, "rename c x")
    await expectSame("d")
    // Matching against an array also fixes its length, so this proves that x is in the trash once
    // and not twice.
    expect(await trashed()).toMatchObject([{ name: "x" }])
  })

  test("once, though somebody went on writing while it was refused", async () => {
    await pair("a(b(c)) d")
    b.goOffline()
    act(b, "rename c x")
    act(a, "remove a")
    await world.calm()
    b.network.latency = 500
    b.goOnline()
    await world.clock.until(() => b.page.isExchanging())
    // The push with x is under way and can't have been answered after 100 of its 500 milliseconds.
    // The page writes on in that time, and the trash must hold the last text, "xy", instead of one
    // entry for each of the two.
    await world.clock.advance(100)
    act(b, "rename x xy")
    await expectSame("d")
    expect(await trashed()).toMatchObject([{ name: "xy" }])
  })

  test("once, though the reply to the push that had saved it was lost", async () => {
    await pair("a(b) c d")
    a.goOffline()
    act(a, "rename d y", "rename c x")
    act(b, "remove d")
    await world.calm()
    // All replies to `a` get lost until the function is removed. The service does commit the new
    // name x, but `a` can't know and keeps repeating its push.
    a.network.intercept = path => (path === "/push_and_poll" ? "lose reply" : undefined)
    a.goOnline()
    // Once `b` shows x, the service must have saved it. Only then does the deletion hit something
    // that was stored, unlike that of d, which came before the new name y was sent.
    await world.clock.until(() => b.page.show().includes("x"))
    act(b, "remove x")
    await world.clock.advance(2_000)
    a.network.intercept = undefined
    await expectSame("a(b)")
    // y was refused because d was already deleted, while x was saved and deleted afterwards. Each
    // must be there once, and the order of the two doesn't matter.
    expect((await trashed()).map(({ name }: { name: string }) => name).sort()).toEqual(["x", "y"])
  })
})

describe("when an older copy of the service's data is put back, the words that it lacks are in the trash", () => {
  // Puts the service back to "a(b) c d" while the pages have already seen the confirmed changes.
  // The wait before `restoreCopy` matters: changes that were still unsent would simply be sent
  // afterwards.
  const loseNewest = async (...commands: string[]) => {
    await pair("a(b) c d")
    await world.copyDatabase()
    act(a, ...commands)
    await world.calm()
    await world.restoreCopy()
  }
  // Only x, y and z are words that can get lost. The deletion of d and the completion of b leave
  // nothing to keep, so the outline shows d again and b open.
  const commands = ["create x under a at 0", "create y under x at 0", "rename c z", "remove d", "complete b"]

  test.each([
    {
      name: "of pages that are open, one of which goes on writing",
      prepare: async () => {
        a.network.latency = 500
        // `a` goes on writing in the middle of an exchange, before the page can have learnt that
        // the service has fallen back. So it holds "yz", while the other page knows only "y".
        await world.clock.until(() => a.page.isExchanging())
        await world.clock.advance(100)
        act(a, "rename y yz")
      },
      words: "yz",
      // What the other page had of it.
      older: ["y"],
    },
    { name: "of a page that is opened later", prepare: () => a.restart(), words: "y", older: [] },
    {
      name: "of pages that would fetch their outlines anew, once others have written on",
      // Both pages end and find an outline on their disk that counts as too old. A fresh one from
      // the service would lack the lost words, so these must be taken from the stored one first.
      prepare: async () => {
        for (const device of [a, b]) {
          device.kill()
          device.disk.stores.get("initializationData")!.set("initializationData__writeTimestamp", "0")
        }
        // The note is written and emptied again. The outline stays as it was, but the service's
        // log has moved on since the copy was put back.
        act(await world.device("ann"), "note c 1", "note c ")
        await world.calm()
        for (const device of [a, b]) await device.start()
      },
      words: "y",
      older: [],
    },
  ])("$name", async ({ prepare, words, older }) => {
    await loseNewest(...commands)
    await prepare()
    await expectSame("a(b) c d")
    // Each device puts there what it has, and nothing twice.
    expect((await trashed()).map(({ name }: { name: string }) => name)).toEqual(older)
    const { deleted_nodes } = await a.network.request(`/trash/contents/${Date.now() * 2}/0/`)
    // The lost words lie below an item of this name, which `trashed` doesn't count. Two pages have
    // lost the same words, and still there must be one such item.
    const found = deleted_nodes.filter(({ name }: { name: string }) => name === "What the older copy lacks")
    expect(found).toHaveLength(1)
    for (const { projectid } of found) await a.network.request(`/trash/restore/${projectid}/`, {})
    await world.calm()
    // The whole branch comes back with its shape: y below x, and z as the name that c had last.
    expect(a.page.show()).toContain(`What the older copy lacks(x(${words}) z)`)
  })

  test("also when it is put back once more, and of items that are mirrored", async () => {
    await pair("c d")
    act(a, "mirror c under d at 0")
    await world.calm()
    await world.copyDatabase()
    act(a, "rename c x", "create y under x at 0")
    await world.calm()
    // Putting the copy back a second time also takes away what the service got after the first.
    // The page has to put the words into the trash again, yet the restored outline must show them
    // once.
    for (let times = 0; times < 2; times++) {
      await world.restoreCopy()
      await a.restart()
      await world.calm()
    }
    const found = await trashed()
    for (const { projectid } of found) await a.network.request(`/trash/restore/${projectid}/`, {})
    // A mirror is shown as an empty pair of brackets, so "d()" is the item d with the mirror of c
    // below it.
    await expectSame("c d() x(y)")
  })

  test("also when a copy of the whole data folder is put back, twice, once others have written on", async () => {
    await pair("a c")
    // An item without a name whose only content will be a file in its metadata. That has to be
    // saved like words.
    const empty = a.page.create("None", 2, "")
    await world.calm()
    world.copyFolder()
    for (const name of ["x", "y"]) {
      // While `a` is offline, only the page of `b` learns of the new item, the note and the file.
      // When the copy is put back, nobody else can supply them.
      a.goOffline()
      act(b, `create ${name} under None at 0`, `note c ${name}`)
      b.page.mark(empty, "s3File", `{"objectFolder":"${name}"}`)
      await world.calm()
      b.goOffline()
      await world.restoreCopy()
      a.goOnline()
      // The log passes its former number.
      for (let count = 0; count < 9; count++) {
        act(a, `note a ${count}`)
        await world.calm()
      }
      const stored = () => b.disk.stores.get("initializationData")!.get("initializationData")
      const former = stored()
      b.goOnline()
      // `b` has to store the service's new outline first. The restart then begins from a disk
      // whose outline lacks the lost words, and they must have gone to the trash by then.
      await world.clock.until(() => stored() !== former)
      await b.restart()
      // The last of the nine notes is 8, and the space at the end stands for the item without a
      // name.
      await expectSame("a:8 c ")
    }
    const { deleted_nodes } = await a.network.request(`/trash/contents/${Date.now() * 2}/0/`)
    for (const { projectid } of deleted_nodes) await a.network.request(`/trash/restore/${projectid}/`, {})
    await world.calm()
    // One group for each round, the later one first: the new item, c with the note of that round,
    // and the nameless item with its file, which shows as nothing between the spaces.
    expect(a.page.show()).toContain("What the older copy lacks(y c:y  x c:x )")
  })
})

test("two metadata keys changed apart both survive", async () => {
  await pair("a")
  act(a, "mark a x 1")
  act(b, "mark a y 2")
  await expectSame("a")
  // Both values are texts because `act` writes them so. A service that stored the metadata as a
  // whole would keep only the key of the later push.
  expect(JSON.parse(a.page.outline()).main.ch[0].metadata).toEqual({ x: "1", y: "2" })
})

describe("a push", () => {
  test.each([
    { name: "whose reply is lost after the commit", verdict: "lose reply" as const },
    { name: "whose request is lost", verdict: "lose request" as const },
  ])("$name is run once, in the service's order", async ({ verdict }) => {
    await pair("a")
    const sent: string[] = []
    // Records the id and the repeat flag of each push that has operations, and disturbs only the
    // first of them.
    a.network.intercept = (path, form) => {
      if (path !== "/push_and_poll" || !form.get("push_poll_data")!.includes("operations")) return undefined
      sent.push(`${form.get("push_poll_id")} ${form.get("is_redo")}`)
      return sent.length === 1 ? verdict : undefined
    }
    act(a, "create x under None at 0")
    await world.clock.until(() => sent.length === 1)
    // A second passes before the next edits, so x had a push to itself and "later" comes
    // afterwards.
    await world.clock.advance(1_000)
    act(a, "create later under None at 0")
    act(b, "create y under None at 0")
    // All three go in at place 0, so the last one committed stands first. With a lost reply x was
    // committed before y, which gives "y x a"; with a lost request it comes only with the
    // repetition, after y, which gives "x y a". "later" follows in both cases.
    await expectSame(verdict === "lose reply" ? "later y x a" : "later x y a")
    const [id] = sent[0]!.split(" ")
    // The repeated push has the same id, by which the service can tell that it has run it already,
    // and is marked as a repetition. The first has no such field, which reads as "null" in the
    // text.
    expect(sent.slice(0, 2)).toEqual([`${id} null`, `${id} true`])
  })

  test("survives a service that ends between commit and reply", async () => {
    await pair("a")
    // Removes itself at the first request of whatever kind, so only that one reply can get lost.
    a.network.intercept = path => {
      a.network.intercept = undefined
      return path === "/push_and_poll" ? "lose reply" : undefined
    }
    act(a, "create x under None at 0")
    await world.clock.advance(600)
    world.stopService()
    // This is typed while no service is there. It has to wait behind the unconfirmed creation of
    // x, since it names an item that the page doesn't yet know to be saved.
    act(a, "rename x y")
    await world.clock.advance(20_000)
    expect(a.page.isOffline()).toBe(true)
    await world.startService()
    await expectSame("y a")
    expect(a.page.isOffline()).toBe(false)
  })

  test.each([
    { name: "over the outline that it left", isFetched: false },
    { name: "over a newer outline that holds the push already", isFetched: true },
  ])("cut off by the end of the page is finished $name", async ({ isFetched }) => {
    await pair("a")
    a.network.intercept = path => (path === "/push_and_poll" ? "lose reply" : undefined)
    act(a, "create x under None at 0", "move a under x at 0")
    // The change on the other page proves that the push has been committed, though `a` has no
    // answer.
    await world.clock.until(() => !b.page.show().startsWith("a"))
    // y is put in front of a, which gives "x(y a)". If the restarted page had its push run a
    // second time, a would move to place 0 again and stand before y.
    act(b, "create y under x at 0")
    await world.clock.advance(2_000)
    a.kill()
    a.network.intercept = undefined
    // So old that the page asks for a new one.
    if (isFetched) a.disk.stores.get("initializationData")!.set("initializationData__writeTimestamp", "0")
    await a.start()
    await expectSame("x(y a)")
  })

  test("isn't sent before the disk holds it: sent anew, it would undo what came after it", async () => {
    await pair("a")
    act(a, "rename a x")
    await world.clock.advance(200)
    // From here a write to the disk takes a hundred seconds. When `b` shows x, the push has gone
    // out, so the disk must already know of it. A page that started without that knowledge would
    // send x as a new change, which would win over y as the later commit.
    a.disk.latency = 100_000
    await world.clock.until(() => b.page.show() === "x")
    a.kill()
    a.disk.latency = 20
    act(b, "rename x y")
    await world.calm()
    await a.start()
    await expectSame("y")
  })

  test("that holds something the service can't take loses only that, and words of it are in the trash", async () => {
    await pair("a b c")
    a.goOffline()
    act(a, "rename a x")
    // Puts an operation into the page's queue that no command of `act` could make. It sits between
    // valid ones, so the test shows that those before and after it are still taken.
    a.page.inject(JSON.stringify({ type: "edit", data: { projectid: "no id", name: "z" } }))
    act(a, "rename b y", "complete c")
    a.goOnline()
    await world.clock.advance(2_000)
    await expectSame("x y c✓")
    expect(await trashed()).toMatchObject([{ name: "z" }])
  })

  test("ends, though the service takes its words in no form", async () => {
    await pair("a")
    // The name is a number here, so moving the words to the trash fails as well. The page has to
    // give up in the end instead of sending them again and again.
    a.page.inject(JSON.stringify({ type: "edit", data: { projectid: "no id", name: 5, description: "z" } }))
    let pushes = 0
    // Counts polls as well as pushes. `void` turns the sum into undefined, which lets each request
    // pass.
    a.network.intercept = path => void (pushes += Number(path === "/push_and_poll"))
    act(a, "rename a x")
    await expectSame("x")
    await world.clock.advance(60_000)
    expect(pushes).toBeLessThan(20)
  })
})

test("days of work offline keep their times", async () => {
  await pair("a b")
  a.goOffline()
  const day = 86_400_000
  // Each pair of changes gets a second of its own, so the queue covers several minutes before the
  // page ends for three days.
  for (let count = 0; count < 250; count++) {
    act(a, `create x${count} under None at 0`, `rename x${count} y${count}`)
    await world.clock.advance(1_000)
  }
  act(a, "complete a")
  // Kept as the time at which a was completed. b follows only after the restart, more than three
  // days later, and both reach the service in one go.
  const first = world.clock.now
  await world.clock.advance(1_000)
  a.kill()
  await world.clock.advance(3 * day)
  await a.start()
  act(a, "complete b", "move y7,y8,y9 under b at 0")
  act(b, "rename a z")
  a.goOnline()
  // Each new item goes in at place 0, so the list runs from y249 down to y0. The three that were
  // moved below b are missing from it.
  const names = Array.from({ length: 250 }, (_, place) => `y${249 - place}`).filter(name => !/^y[789]$/.test(name))
  await expectSame(`${names.join(" ")} z✓ b✓(y7 y8 y9)`)
  // Also after a start from what was stored of it.
  await a.restart()
  for (const { page } of [a, b]) {
    // The completion must carry the time of the click, not that of the push. Two seconds of
    // tolerance cover what passes around the measurement.
    expect(Math.abs(page.completedAt(page.id("z")) - first)).toBeLessThan(2_000)
    expect(page.completedAt(page.id("b")) - page.completedAt(page.id("z"))).toBeGreaterThan(3 * day - 2_000)
  }
})

// `n` comes from the other device after the step and must stay through undo and redo. It is
// created at place 9, beyond the end, so it goes last and moves none of the places that the step
// remembers. The move of several is the hardest row: a and c return to two separate places.
test.each<[name: string, before: string, does: string, undone: string, redone: string]>([
  ["a creation", "a b", "create x under a at 0", "a b n", "a(x) b n"],
  ["a move of several", "a b c d", "move a,c under d at 0", "a b c d n", "b d(a c) n"],
  ["a deletion", "a(b) c", "remove a", "a(b) c n", "c n"],
  ["a completion", "a b", "complete a", "a b n", "a✓ b n"],
  ["a new name", "a b", "rename a x", "a b n", "x b n"],
])("undoes and redoes %s while others' changes arrive", async (_name, before, does, undone, redone) => {
  await pair(before)
  act(a, does)
  await world.calm()
  act(b, "create n under None at 9")
  await world.calm()
  act(a, "undo")
  await expectSame(undone)
  act(a, "redo")
  await expectSame(redone)
})

test("brings back what another device has deleted, also on pages that never knew it", async () => {
  await pair("a(b) c")
  act(a, "remove a")
  await world.calm()
  // Opened only after the deletion, so this page has never held a or b. The undo has to bring it
  // the whole items and not just a sign that they are back.
  const late = await world.device("ann")
  late.goOffline()
  act(late, "rename c mine")
  await late.page.store("css", "x")
  act(a, "undo")
  await world.calm()
  late.goOnline()
  await expectSame("a(b) mine", [a, b, late])
  expect(await a.page.stored("css")).toBe("x")
})

test("a deletion is undone even if the page gets a fresh outline, without the deleted items, before that is sent", async () => {
  await pair("a(b) c")
  act(a, "remove a")
  await world.calm()
  // The fresh outline no longer contains a and b. The undo is made while it is on its way, so the
  // page must keep the restored items and the new name when it takes the outline over.
  a.page.askForFreshCopy()
  a.network.latency = 500
  act(b, "rename c d")
  await world.clock.until(() => a.page.isExchanging())
  act(a, "undo", "rename b words")
  await expectSame("a(words) d")
})

test("settings, expansion and the user's own values are there on the next device", async () => {
  await pair("a(b)")
  a.page.expand(a.page.id("a"), true)
  await a.page.store("css", "x")
  await a.network.request("/change_settings", { theme: "dark" })
  await world.calm()
  const late = await world.device("ann")
  expect([late.page.isExpanded(late.page.id("a")), await late.page.stored("css")]).toEqual([true, "x"])
  expect(JSON.parse(late.page.setting("theme"))).toBe("dark")
})

test("a session that ends keeps all edits until the user is back, and never gives them to somebody else", async () => {
  await pair("a")
  await a.network.request("/ajax_logout", {})
  act(a, "rename a x")
  await world.clock.advance(60_000)
  // The page goes on trying, the change counts as unsaved, and the other device has seen nothing
  // of it.
  expect([a.page.isExchanging(), a.page.hasUnsavedData(), b.page.show()]).toEqual([true, true, "a"])

  // Somebody else's session would be valid for a push. The page has to notice that the user is
  // another one and hold the words back until ann returns.
  await world.logIn(a, "eve")
  a.page.logIn()
  await world.clock.advance(20_000)
  expect([a.page.hasUnsavedData(), b.page.show()]).toEqual([true, "a"])

  await world.logIn(a, "ann")
  a.page.logIn()
  await expectSame("x")
})

test("a fresh outline that comes for somebody else, who has logged in meanwhile, isn't taken over", async () => {
  await pair("a")
  const eve = await world.device("eve")
  plant(eve, "theirs")
  await world.calm()
  const { cookie } = a.network
  // The session changes at the very moment when the outline is requested, so the service answers
  // with that of eve. The page must keep its own outline and the new name x.
  a.network.intercept = path => {
    if (path === "/get_initialization_data") a.network.cookie = eve.network.cookie
    return undefined
  }
  a.page.askForFreshCopy()
  act(a, "rename a x")
  await world.clock.advance(20_000)
  expect(a.page.show()).toBe("x")

  // The function goes before the cookie comes back, since the next request for an outline would
  // otherwise swap the session again.
  a.network.intercept = undefined
  a.network.cookie = cookie
  a.page.logIn()
  await expectSame("x")
})

test("a change shows on the other device within a second", async () => {
  await pair("a b c d")
  const expectSoon = async (outline: string) => {
    const start = world.clock.now
    await world.clock.until(() => b.page.show() === outline)
    // The half second in which typing is collected isn't the other device's.
    expect(world.clock.now - start).toBeLessThan(1_500)
  }
  b.hasFocus = false
  act(a, "rename a w")
  await expectSoon("w b c d")

  // While the other one is in an exchange of its own.
  b.network.latency = 500
  act(b, "rename d z")
  await world.clock.until(() => b.page.isExchanging())
  // The exchange that is under way keeps its long latency, and only what is sent from now on is
  // fast. So b must learn of the change although it is still waiting for an answer.
  b.network.latency = 30
  act(a, "rename b x")
  await expectSoon("w x c z")

  world.stopService()
  await world.startService()
  // Gives both pages time to find the restarted service, since the limit is meant for a change and
  // not for that.
  await world.clock.advance(10_000)
  act(a, "rename c y")
  await expectSoon("w x y z")
})

describe("a shared list", () => {
  let guest: Device

  // At level 1 a guest may only read, at level 2 also write. `guest` is set here, so the tests
  // that use it have to call this first or open a guest themselves. The token is returned for
  // those that join once more.
  async function shareWithBob(outline: string, list: string, level: number) {
    await pair(outline)
    const token = a.page.shareByLink(a.page.id(list), level)
    await world.calm()
    guest = await world.device("bob")
    plant(guest, "own")
    await world.calm()
    await join(token)
    await world.calm()
    return token
  }

  async function join(token: string, device = guest) {
    // Joining takes two requests: the token of the link is exchanged for the id of the share, and
    // that is added to the user's outline.
    const { share_id } = await device.network.request("/get-share-id/", { access_token: token })
    return device.network.request("/add_shared_subtree", { share_id })
  }

  test("goes both ways, with its authors and without secrets", async () => {
    await shareWithBob("a(b) c", "a", 2)
    act(guest, "create x under a at 0", "rename b y")
    act(a, "note a n")
    await expectSame("a:n(x y) c")
    await expectSame("{a:n(x y)} own", [guest])
    const { page } = guest
    expect([page.author(page.id("x")), page.isReadOnly(page.id("x"))]).toEqual([page.userId(), false])
    expect(a.page.author(a.page.id("x"))).toBe(page.userId())
    // The item c lies outside the list, so neither it nor a token may be anywhere in the guest's
    // data, even where the page doesn't show it.
    expect(page.outline()).not.toMatch(/access_token|"c"/)
  })

  test.each<[name: string, mover: "owner" | "guest", command: string, list: string, rest: string]>([
    ["within it", "guest", "move d under a at 2", "a(x b c d)", " e"],
    ["into it", "owner", "move e under a at 2", "a(x b c(d) e)", ""],
  ])("keeps in place what moves %s while somebody else writes there", async (_name, mover, command, list, rest) => {
    await shareWithBob("a(b c(d)) e", "a", 2)
    const [writing, moving] = mover === "guest" ? [a, guest] : [guest, a]
    // The one who moves is offline and commits second, so x has already shifted the places. "move
    // d under a at 2" has to end behind c at place 3.
    moving.goOffline()
    act(moving, command)
    act(writing, "create x under a at 0")
    await world.calm()
    moving.goOnline()
    await expectSame(list + rest)
    await expectSame(`{${list}} own`, [guest])
  })

  test("leaves a guest his steps of undo when a row comes into it that was completed long ago", async () => {
    await shareWithBob("a(b) c", "a", 2)
    act(a, "complete c")
    const completed = a.page.completedAt(a.page.id("c"))
    await world.clock.advance(60_000)
    act(guest, "rename b x")
    await world.calm()
    act(a, "move c under a at 1")
    await expectSame("{a(x c✓)} own", [guest])
    expect(guest.page.completedAt(guest.page.id("c"))).toBe(completed)
    // The arrival of the completed row isn't a step of the guest. His undo must take back his own
    // new name and leave the row in the list.
    guest.page.undo()
    await expectSame("{a(b c✓)} own", [guest])
  })

  test("follows new rights at once; edits from before a demotion are taken back", async () => {
    await shareWithBob("a(b)", "a", 2)
    const { page } = guest
    // At level 3 the guest's page also counts the list as shared, which ends with the demotion to
    // level 1 below.
    a.page.shareByLink(a.page.id("a"), 3)
    await world.calm()
    expect([page.isReadOnly(page.id("b")), page.isShared(page.id("a"))]).toEqual([false, true])

    guest.goOffline()
    act(guest, "rename b mine")
    a.page.shareByLink(a.page.id("a"), 1)
    await world.calm()
    guest.goOnline()
    await expectSame("a(b)")
    await expectSame("{a(b)} own", [guest])
    expect([page.isReadOnly(page.id("b")), page.isShared(page.id("a"))]).toEqual([true, false])
  })

  test("follows the better rights of a link that somebody opens who was invited before", async () => {
    // Bob has come in by a link at level 1 and is then invited at the same level. With the first
    // link gone, the new one at level 2 must change nothing until he opens it, and then it has to
    // count on both of his pages.
    await shareWithBob("a(b)", "a", 1)
    const other = await world.device("bob")
    const list = a.page.id("a")
    a.page.shareWith(list, "bob@example.org", 1)
    await world.calm()
    await join(a.page.invitationToken(list, "bob@example.org"))
    a.page.stopLink(list)
    await world.calm()
    const token = a.page.shareByLink(list, 2)
    await world.calm()
    const areReadOnly = () => [guest, other].map(({ page }) => page.isReadOnly(page.id("b")))
    expect(areReadOnly()).toEqual([true, true])
    await join(token)
    await world.calm()
    expect(areReadOnly()).toEqual([false, false])
  })

  test.each<[name: string, before: string, commands: string[], after: string]>([
    ["items move out", "a(b c) d", ["move b under d at 0"], "{a(c)} own"],
    ["items move in", "a(b) d(e)", ["move d under a at 0"], "{a(d(e) b)} own"],
    ["one moves in and one out", "a(b) c d", ["move b,c under d at 0", "move c under a at 0"], "{a(c)} own"],
    [
      "an item is deleted outside and comes back inside",
      "a(b) c",
      ["remove c", "undo", "move c under a at 1"],
      "{a(b c)} own",
    ],
    ["the list itself moves", "a(b) c", ["move a under c at 0"], "{a(b)} own"],
  ])("shows what is in it when %s", async (_name, before, commands, after) => {
    await shareWithBob(before, "a", 2)
    // The wait after each command sends it by itself, so the guest sees items cross the border of
    // the list one at a time.
    for (const command of commands) {
      act(a, command)
      await world.calm()
    }
    await expectSame(after, [guest])
  })

  test("has no word twice when somebody takes a split back that others have made, too", async () => {
    await shareWithBob("a(b)", "a", 2)
    const row = a.page.id("b")
    a.page.rename(row, "buy milk")
    await world.calm()
    for (const device of [a, guest]) {
      device.goOffline()
      device.page.split(row, 1)
    }
    // The undo belongs to a split that the service hasn't seen, while the guest's split is
    // committed first. Joined text and separate parts must not both arrive, or "milk" would be
    // there twice.
    act(a, "undo")
    guest.goOnline()
    await world.calm()
    a.goOnline()
    await expectSame("a(buy  milk)")
    await expectSame("{a(buy  milk)} own", [guest])
  })

  test.each<[name: string, close: (device: Device) => void]>([
    ["its link ends", ({ page }) => page.stopLink(page.id("a"))],
    ["it is no longer shared", ({ page }) => page.unshare(page.id("a"))],
    ["it is deleted", ({ page }) => page.remove(page.id("a"))],
  ])("closes when %s, and opens again when that is undone", async (name, close) => {
    const token = await shareWithBob("a(b) c", "a", 2)
    close(a)
    await expectSame("{closed} own", [guest])
    act(a, "undo")
    await world.calm()
    const link = a.page.shareByLink(a.page.id("a"), 2)
    // A bare "unshare" comes back without its link. The share dialog ends the link first, in the same step.
    if (name !== "it is no longer shared") expect(link).toBe(token)
    await world.calm()
    // Opening the link again must not add a second place for the list: the guest still has it
    // once, in front of "own".
    await join(link)
    await expectSame("{a(b)} own", [guest])
  })

  type Page = Device["page"]
  test.each<[name: string, isOffline: boolean, takeBack: (page: Page, list: string) => void]>([
    ["undoes it", false, page => page.undo()],
    ["undoes it offline", true, page => page.undo()],
    [
      "removes the only person it knows of",
      true,
      (page, list) => {
        page.stopSharingWith(list, "bob@example.org")
        page.unshare(list)
      },
    ],
  ])("keeps whom another device has invited when the one that has shared it %s", async (_name, isOffline, takeBack) => {
    await pair("a(b)")
    const list = a.page.id("a")
    a.page.shareWith(list, "bob@example.org", 2)
    await world.calm()
    if (isOffline) a.goOffline()
    // When `a` is offline it knows of bob only. Taking the sharing back must then remove bob and
    // leave cat, whose invitation it has never seen.
    b.page.shareWith(list, "cat@example.org", 2)
    await world.calm()
    guest = await world.device("cat")
    plant(guest, "own")
    const token = b.page.invitationToken(list, "cat@example.org")
    await join(token)
    await world.calm()

    takeBack(a.page, list)
    a.goOnline()
    await expectSame("own {a(b)}", [guest])
    await expectSame("a(b)")
    // Cat's invitation must be the same as before and not a new one, while the lookup for bob has
    // to fail.
    expect(a.page.invitationToken(list, "cat@example.org")).toBe(token)
    expect(() => b.page.invitationToken(list, "bob@example.org")).toThrow()
  })

  test.each<[name: string, share: (page: Page, list: string) => unknown, change: (page: Page, list: string) => void]>([
    [
      "invites somebody else",
      (page, list) => page.shareWith(list, "bob@example.org", 2),
      (page, list) => page.shareWith(list, "cat@example.org", 2),
    ],
    [
      "takes back the invitation",
      (page, list) => page.shareWith(list, "bob@example.org", 2),
      (page, list) => page.stopSharingWith(list, "bob@example.org"),
    ],
    ["removes the link", (page, list) => page.shareByLink(list, 2), (page, list) => page.stopLink(list)],
  ])(
    "leaves the earlier steps to the device that undoes the sharing while another one %s",
    async (_name, share, change) => {
      await pair("a(b)")
      const list = a.page.id("a")
      act(a, "rename b x")
      share(a.page, list)
      await world.calm()
      a.goOffline()
      change(b.page, list)
      await world.calm()
      // The first undo takes back the sharing, which the other device has changed meanwhile, and
      // must use up just that step. The second one then reaches the earlier new name of b.
      a.page.undo()
      a.goOnline()
      await expectSame("a(x)")
      expect(a.page.isShared(list)).toBe(b.page.isShared(list))
      a.page.undo()
      await expectSame("a(b)")
    },
  )

  test("opens again for whoever had accepted an invitation that is undone and redone", async () => {
    await pair("a(b)")
    const list = a.page.id("a")
    a.page.shareWith(list, "cat@example.org", 2)
    await world.calm()
    guest = await world.device("cat")
    plant(guest, "own")
    await join(a.page.invitationToken(list, "cat@example.org"))
    await world.calm()
    for (let time = 0; time < 2; time++) {
      // The guest doesn't join again. His place in the outline shows the list as closed and has to
      // open by itself when the redo restores the invitation.
      a.page.undo()
      await expectSame("own {closed}", [guest])
      a.page.redo()
      await expectSame("own {a(b)}", [guest])
    }
    await expectSame("a(b)")
  })

  // `left` is what the owner has afterwards and `seen` what stands in the guest's place for the
  // list. Both tests below use these rows.
  const ends: [name: string, close: (device: Device) => void, left: string, seen: string][] = [
    ["is no longer shared", ({ page }) => page.unshare(page.id("a")), "a(b)", "closed"],
    ["is deleted", ({ page }) => page.remove(page.id("a")), "", "closed"],
    ["may only be viewed", ({ page }) => page.shareByLink(page.id("a"), 1), "a(b)", "a(b)"],
  ]
  test.each(ends)("that %s leaves a guest's unsent words in the guest's trash only", async (_, close, left, seen) => {
    await shareWithBob("a(b)", "a", 2)
    guest.goOffline()
    act(guest, "rename b x")
    guest.page.comment(guest.page.id("a"), "!")
    close(a)
    await world.calm()
    guest.network.latency = 500
    guest.goOnline()
    await world.clock.until(() => guest.page.isExchanging())
    await world.clock.advance(100)
    // The push with x is being refused while this is typed. The trash must get "x y" once and not
    // x as well, and the owner's trash must get nothing.
    guest.page.rename(guest.page.id("x"), "x y")
    await expectSame(left)
    await expectSame(`{${seen}} own`, [guest])
    expect([await trashed(), await trashed(guest)]).toMatchObject([[], [{ name: "x y" }]])
    const { deleted_nodes } = await guest.network.request(`/trash/contents/${Date.now() * 2}/0/`)
    // A comment has nothing to stand at any more.
    expect(deleted_nodes.find(({ name }: { name: string }) => name.endsWith("!")).metadata?.layoutMode).toBeUndefined()
  })

  test.each(ends)("that %s does so also when the guest comes back after months", async (_, close, left, seen) => {
    await shareWithBob("a(b)", "a", 2)
    guest.goOffline()
    act(guest, "rename b x")
    await world.calm()
    guest.page.rename(guest.page.id("x"), "x y")
    await world.calm()
    guest.kill()
    // The stored outline counts as too old, so the page starts with one in which the list is
    // already closed. The unsent words are then only on the disk.
    guest.disk.stores.get("initializationData")!.set("initializationData__writeTimestamp", "0")
    close(a)
    await world.calm()
    guest.goOnline()
    await guest.start()
    await expectSame(left)
    await expectSame(`{${seen}} own`, [guest])
    expect([await trashed(), await trashed(guest)]).toMatchObject([[], [{ name: "x y" }]])
  })

  // `open` undoes `close` before the guest has his fresh outline. If just the row b was deleted,
  // the new name of c is accepted and x is lost; without the right to write, both are refused. y
  // was created below x and stays there in the trash.
  test.each<[name: string, close: () => void, open: () => void, left: string, lost: string[]]>([
    ["whose row is deleted", () => act(a, "remove b"), () => act(a, "undo"), "a(b z)", ["x"]],
    [
      "that may only be viewed",
      () => a.page.shareByLink(a.page.id("a"), 1),
      () => a.page.shareByLink(a.page.id("a"), 2),
      "a(b c)",
      ["x", "z"],
    ],
  ])("%s for a moment leaves what was refused in the guest's trash", async (_name, close, open, left, lost) => {
    await shareWithBob("a(b c)", "a", 2)
    guest.goOffline()
    act(guest, "rename b x", "create y under x at 0", "rename c z")
    close()
    await world.calm()
    guest.network.latency = 5_000
    // Opens the list again at the moment when the guest asks for a fresh outline. That one shows
    // the list as writable, so the page can't tell from it what had been refused. The function
    // removes itself first, as `open` must run once.
    guest.network.intercept = path => {
      if (!path.startsWith("/get_initialization_data")) return undefined
      guest.network.intercept = undefined
      open()
      return undefined
    }
    guest.goOnline()
    await world.calm()
    await expectSame(left)
    await expectSame(`{${left}} own`, [guest])
    const found = await trashed(guest)
    expect(found.map(({ name }: { name: string }) => name).sort()).toEqual(lost)
    expect(found.flatMap(({ children }: { children: string[] }) => children)).toEqual(["y"])
  })

  test.each<[name: string, replace: (write: () => void) => unknown]>([
    ["", write => write()],
    [
      ", though the page that replaced it gets no answer",
      write => {
        write()
        loseReply(a)
      },
    ],
    [
      ", though that page ends before the answer",
      async write => {
        write()
        loseReply(a)
        a.goOnline()
        // The guest can see the word only if the service has it, so the page ends with its push
        // committed and unanswered.
        await world.clock.until(() => guest.page.show().includes("yoghurt"))
        a.kill()
        await a.start()
      },
    ],
    [
      ", when it arrives while the other one is typed",
      async write => {
        a.network.latency = 500
        a.goOnline()
        await world.clock.until(() => a.page.isExchanging())
        write()
      },
    ],
  ])("gives a word that two have replaced back to the first of them%s", async (_name, replace) => {
    await shareWithBob("a(b)", "a", 2)
    a.goOffline()
    act(guest, "rename b xylophone")
    await world.calm()
    // Awaited because some of the variants take time of their own. Whichever way it happens, the
    // word of `a` is committed second and stays, and the guest gets his own back in his trash.
    await replace(() => act(a, "rename b yoghurt"))
    a.goOnline()
    await expectSame("a(yoghurt)")
    await expectSame("{a(yoghurt)} own", [guest])
    expect([await trashed(), await trashed(guest)]).toMatchObject([[], [{ name: "xylophone" }]])
  })

  test("keeps a comment as its writer has it, and what a guest wrote in an item that went into it", async () => {
    await shareWithBob("a(b c)", "a", 2)
    guest.goOffline()
    act(guest, "rename b x")
    // Inner calls run first: the comment is created, and its id is then the target for b. The
    // guest's new name for b is still unsent.
    a.page.move(a.page.id("b"), a.page.comment(a.page.id("c"), "!"), 0)
    await world.calm()
    guest.page.rename(guest.page.id("x"), "x y")
    guest.goOnline()
    await world.calm()
    // The guest's page finds the same item under its old name again, so the refused text is gone
    // from the page and is only in the trash.
    expect(a.page.id("b")).toBe(guest.page.id("b"))
    expect([await trashed(), await trashed(guest)]).toMatchObject([[], [{ name: "x y" }]])
  })

  test("keeps what others have commented meanwhile when somebody deletes the only comment that he knows of", async () => {
    await shareWithBob("a(b)", "a", 2)
    const comment = a.page.comment(a.page.id("b"), "c")
    await world.calm()
    for (const device of [a, guest]) device.goOffline()
    // For `a` this was the last comment on b. The deletion must not sweep away the one that `b`
    // has added or the one that the guest hasn't sent yet.
    a.page.remove(comment)
    guest.page.comment(guest.page.id("b"), "unsent")
    b.page.comment(b.page.id("b"), "confirmed")
    await world.calm()
    for (const device of [a, guest]) device.goOnline()
    await world.calm()
    for (const { page } of [a, guest]) expect(page.show()).toMatch(/unsent confirmed/)
  })

  test("that one device adds shows on the user's other one", async () => {
    await shareWithBob("a(b) c(d)", "a", 2)
    const other = await world.device("bob")
    const token = a.page.shareByLink(a.page.id("c"), 2)
    await world.calm()
    await join(token)
    await expectSame("{c(d)} {a(b)} own", [guest, other])
    act(guest, "remove own")
    // The list's place is an item of the guest's own outline. Its id is read from there, because
    // the name c belongs to the item inside the list.
    guest.page.remove(JSON.parse(guest.page.outline()).main.ch[0].id)
    await expectSame("{a(b)}", [guest, other])
    act(guest, "undo")
    await expectSame("{c(d)} {a(b)}", [guest, other])
  })

  test("keeps what is written in it after the list around it was removed and the page started again", async () => {
    await shareWithBob("a(b(c))", "a", 2)
    const token = a.page.shareByLink(a.page.id("b"), 2)
    await world.calm()
    await join(token)
    await expectSame("{b(c)} {a(b(c))} own", [guest])
    // The outer list goes, and with it one of two places that show b. The other must go on taking
    // changes, and these must reach the owner.
    guest.page.remove(JSON.parse(guest.page.outline()).main.ch[1].id)
    await world.calm()
    act(guest, "rename c x")
    expect(guest.page.show()).toBe("{b(x)} own")
    await world.clock.advance(200)
    guest.kill()
    // So old that the page asks for a new one, without the removed list.
    guest.disk.stores.get("initializationData")!.set("initializationData__writeTimestamp", "0")
    await guest.start()
    await expectSame("a(b(x))")
  })

  test("gets what is written in it though the page starts again from an outline that was stored before it came", async () => {
    await shareWithBob("a(b) c(d)", "a", 2)
    // A copy, since the page goes on writing to the store itself.
    const stored = new Map(guest.disk.stores.get("initializationData"))
    const token = a.page.shareByLink(a.page.id("c"), 2)
    await world.calm()
    await join(token)
    await world.calm()
    guest.goOffline()
    act(guest, "rename d x")
    await world.clock.advance(1_000)
    guest.kill()
    // Only the outline falls back to the time before the new list. The other stores keep the
    // unsent change of d, whose list the page doesn't find in what it has stored.
    guest.disk.stores.set("initializationData", stored)
    guest.goOnline()
    await guest.start()
    await expectSame("a(b) c(x)")
    expect(await trashed(guest)).toEqual([])
    expect(guest.log.join()).not.toContain("still in progress after completion")
  })

  test("that was closed and opened while the user had removed it shows again with its place", async () => {
    await shareWithBob("a(b)", "a", 2)
    const other = await world.device("bob")
    guest.page.remove(JSON.parse(guest.page.outline()).main.ch[0].id)
    await world.calm()
    // The list closes and opens while the guest has no place for it. His undo must then bring back
    // the place together with the opened content, on both of his pages.
    act(a, "remove a")
    await expectSame("own", [guest, other])
    act(a, "undo")
    await world.calm()
    act(guest, "undo")
    await world.clock.until(() => other.page.show() !== "own")
    expect(other.page.faults()).toBe("")
    await expectSame("{a(b)} own", [guest, other])
  })

  test("that is added anew just when its deletion is undone shows once, in its former place", async () => {
    const token = await shareWithBob("a(b)", "a", 2)
    const other = await world.device("bob")
    guest.page.move(JSON.parse(guest.page.outline()).main.ch[0].id, guest.page.id("own"), 0)
    guest.page.remove(JSON.parse(guest.page.outline()).main.ch[0].ch[0].id)
    await world.calm()
    // No wait follows, so the service adds the list by the link while the page undoes the deletion
    // of its former place. Two places for one list would be a fault; the one below "own" wins.
    await join(token)
    act(guest, "undo")
    await expectSame("own({a(b)})", [guest, other])
    await Promise.all([guest, other].map(device => device.restart()))
    expect([guest, other].map(({ page }) => page.faults())).toEqual(["", ""])
  })

  test("keeps no read mark on a page that had only been signalled it when the service lost its newest data", async () => {
    await shareWithBob("a(b) c", "a", 2)
    await world.copyDatabase()
    // `b` hears of the mark but can't fetch it, as all its requests for changes get lost. After
    // the copy is put back, no page may keep a mark that the service doesn't have.
    b.network.intercept = path => (path === "/push_and_poll" ? "lose request" : undefined)
    a.page.markRead(a.page.id("a"), true)
    await world.clock.until(() => !a.page.hasUnsavedData())
    await world.clock.advance(1_000)
    await world.restoreCopy()
    b.network.intercept = undefined
    await expectSame("a(b) c")
    expect([a.page.readStates(), b.page.readStates()]).toEqual(["[]", "[]"])
    // Marking again must work after the loss, which shows that `a` no longer takes the list for
    // read.
    a.page.markRead(a.page.id("a"), true)
    await world.calm()
    expect(b.page.readStates()).toMatch(/\.all",\d+/)
  })

  test("takes nothing from outside, whatever a page sends", async () => {
    await shareWithBob("a(b) c", "a", 2)
    // The guest's outline has one entry for his own items and one for each share, and here there
    // is just one share.
    const shareId = Object.keys(JSON.parse(guest.page.outline())).find(key => key !== "main")!
    const edit = (projectid: string) => ({
      type: "edit",
      data: { projectid, name: "!" },
      executed_by: 1,
      client_timestamp: 1,
    })
    const { page } = a
    // The ids come from the owner's page, as c is unknown to the guest's. The operations try to
    // edit an item outside the list, delete its top item, pull c into it and end the sharing.
    const operations = [
      edit(page.id("c")),
      { type: "delete", data: { projectid: page.id("a") }, client_timestamp: 1 },
      { type: "move", data: { projectid: page.id("c"), parentid: page.id("a"), priority: 0 }, client_timestamp: 1 },
      { type: "unshare", data: { projectid: page.id("a") }, client_timestamp: 1 },
    ]
    // Sent as a plain request, past the guest's page and whatever that would hold back, so the
    // refusal has to come from the service.
    await guest.network.request("/push_and_poll", {
      client_id: "x",
      push_poll_id: "crafted1",
      push_poll_data: JSON.stringify([{ share_id: shareId, most_recent_operation_transaction_id: "99", operations }]),
    })
    await expectSame("a(b) c")
  })
})

test.each<[how: string, a: string[], later: string[], b: string[]]>([
  ["while neither knew of the other's", ["mirror c under d at 0"], [], ["mirror c under e at 0"]],
  ["and one was deleted for a while", ["mirror c under d at 0", "remove d"], ["undo"], ["mirror c under e at 0"]],
])("an item lives on in each of the mirrors that two devices have made of it %s", async (_, first, later, second) => {
  await pair("a(c) d e")
  act(a, ...first)
  // With a later step, `a` has to deliver its mirror and the removal of d first, so that the other
  // mirror is made while d is deleted.
  if (later.length) await world.calm()
  act(b, ...second)
  await world.calm()
  act(a, ...later)
  await expectSame("a(c) d() e()")
  // The content is shown in one place and moves on when that goes: first a is removed, then d, and
  // c must be left whole in e.
  for (const name of ["a", "d"]) {
    act(a, `remove ${name}`)
    await world.calm()
  }
  await expectSame("e(c)")
})

test("what the trash brings back reaches all devices", async () => {
  await pair("a(b(c)) d")
  // Taken while the item is still on the page, since a deleted one can't be looked up by its name.
  const id = a.page.id("b")
  act(a, "remove b")
  await world.calm()
  act(b, "remove a")
  await world.calm()
  expect(await a.network.request(`/trash/restore/${id}/`, {})).toEqual({ succeeded: true })
  // The item returns without its former parent, which has been deleted as well, and so goes to the
  // end of the top level with its child.
  await expectSame("d b(c)")
})

// What has a mirror elsewhere changes places with it when the item around it goes.
test.each<[name: string, before: string, mirrored: string]>([
  ["child", "a b(c)", "c"],
  ["grandchild", "a b(c(d))", "d"],
])(
  "a backlink shows what its item holds after that was cut and pasted with a mirrored %s",
  async (_, before, mirrored) => {
    await pair(before)
    // The link gives a its backlink to b, and the mirror gives the child a second place there.
    // Cutting b hands the content to that place, and pasting has to fit both together; the page
    // checks its own state after each stage.
    for (const commands of [
      ["link b to a", `mirror ${mirrored} under a at 0`],
      ["cut b", "paste it under None at 0"],
    ]) {
      act(a, ...commands)
      expect(a.page.faults()).toBe("")
    }
  },
)
