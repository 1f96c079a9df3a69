/*
 * Runs the store against a small service in memory, with the current time passed in, so neither
 * network nor clock matters. Each test gets its own world from trashOf and changes it between
 * calls: it cuts the connection, refuses an item, or lets one appear in the outline. The store
 * sees these changes at its next request or lookup, and the tests then compare its contents, its
 * status and the log of requests.
 */
import { expect, test } from "vitest"
import { type DeletedItemRecord, TrashItemStatus, TrashLoadState, TrashStore } from "./trash-store"

const DAY = 86_400_000
/**
 * Built from local time, as the date in loadedSinceMessage is formatted in local time too. A week
 * earlier is thus January 23 in any time zone.
 */
const NOW = new Date(2025, 0, 30, 12).getTime()

/**
 * A negative daysAgo puts the deletion after NOW.
 */
type Deletion = Partial<DeletedItemRecord> & { projectid: string; daysAgo: number }

/** A trash of a user who joined 20 days ago, over a service that can be cut off or refuse items. */
function trashOf(deletions: Deletion[], onRestored?: (id: string) => void) {
  const world = { deletions, isDown: false, refused: [] as string[], live: [] as string[], asked: [] as string[] }
  const store = new TrashStore({
    hasItemLoadedInClientFn: id => world.live.includes(id),
    getUserJoinDate: () => NOW - 20 * DAY,
    onRestored,
    async request(path) {
      // The path starts with a slash, so the first part is empty and the second is "trash". After
      // the verb come the later and earlier times for contents, or else the item's id.
      const [, , verb, first, second] = path.split("/")
      // Logged before the connection is checked, so failed requests count as well.
      world.asked.push(verb === "contents" ? "load" : first!)
      if (world.isDown) throw new Error("No connection")
      if (verb !== "contents") {
        if (world.refused.includes(first!)) return { succeeded: false }
        world.deletions = world.deletions.filter(one => one.projectid !== first)
        return { succeeded: true }
      }
      const found = world.deletions.filter(({ daysAgo }) => {
        const time = NOW - daysAgo * DAY
        // The earlier end belongs to the span and the later one doesn't, so adjoining weeks never
        // return the same deletion twice.
        return Number(second) <= time && time < Number(first)
      })
      const blank = { ancestors: [], children: [], has_more_children: false }
      return { deleted_nodes: found.map(one => ({ name: one.projectid, ...blank, ...one })) }
    },
  })
  return { store, world, names: () => store.contents.map(item => item.data.name).join(" ") }
}

const threeWeeks = () => [1, 8, 15].map((daysAgo, week) => ({ projectid: "abc"[week]!, daysAgo }))

test("loads week by week, and asks again for a span that failed", async () => {
  const { store, world, names } = trashOf(threeWeeks())
  world.isDown = true
  await store.loadInitial(NOW)
  expect(store.status).toBe(TrashLoadState.Error)

  world.isDown = false
  await store.loadInitial(NOW)
  expect([names(), store.loadedSinceMessage()]).toEqual(["a", "Viewing items deleted since Jan 23, 2025"])

  // The failed load leaves the loaded span as it was, so the next call asks for the same week and
  // finds b. The third reaches back 21 days, past the join date 20 days ago, which completes the
  // history.
  world.isDown = true
  await store.loadMore()
  world.isDown = false
  await store.loadMore()
  await store.loadMore()
  expect([names(), store.loadedSinceMessage()]).toEqual(["a b c", "That's everything you've ever deleted!"])
})

test("opened again, it puts new deletions on top, once each, and drops what undo brought back", async () => {
  const { store, world, names } = trashOf(["a", "b", "c"].map(projectid => ({ projectid, daysAgo: 1 })))
  await store.loadInitial(NOW)
  world.live = ["a"]
  world.deletions = ["d", "c"].map(projectid => ({ projectid, daysAgo: -1 }))
  // The second load waits for the first, then asks from a day before NOW + 2 days. That is just
  // when d and c were deleted, so both come again and must replace their earlier entries.
  await Promise.all([store.loadInitial(NOW + 2 * DAY), store.loadInitial(NOW + 3 * DAY)])
  expect(names()).toBe("d c b")
})

// At 90000 hours the service is over ten years ahead. The items are still found because a load of
// newer ones sets no real upper limit.
test.each([-1, 1, 90_000])("shows what was just deleted when the clocks differ by %d hours", async hours => {
  const { store, world, names } = trashOf([{ projectid: "a", daysAgo: -hours / 24 }])
  await store.loadInitial(NOW)
  world.deletions.push({ projectid: "b", daysAgo: -hours / 24 })
  await store.loadInitial(NOW + 1000)
  expect(names()).toBe("a b")
})

test("lists nameless items only for their file or their children", async () => {
  const nameless = { name: "", daysAgo: 1 }
  const { store } = trashOf([
    { ...nameless, projectid: "blank" },
    { ...nameless, projectid: "parent", children: ["x"] },
    { ...nameless, projectid: "file", metadata: { s3File: { fileName: "a<b>.pdf" } } },
    { ...nameless, projectid: "unnamed file", metadata: { s3File: { fileName: "" } } },
  ])
  await store.loadInitial(NOW)
  expect(store.contents.map(item => item.data.name)).toEqual(["", "a&lt;b&gt;.pdf", "Uploaded file"])
})

test("emptying reaches all weeks and unlisted items, and goes past one that is refused", async () => {
  const { store, world, names } = trashOf([...threeWeeks(), { projectid: "blank", name: "", daysAgo: 9 }])
  world.refused = ["a"]
  await store.loadInitial(NOW)
  await store.empty()
  // The refused a is asked for once, though it stays listed through the later rounds.
  expect(world.asked.join(" ")).toBe("load a load b blank load c")
  expect([names(), store.contents[0]!.status]).toEqual(["a", TrashItemStatus.Error])
})

test("emptying stops at the first load that fails", async () => {
  const { store, world } = trashOf(threeWeeks())
  await store.loadInitial(NOW)
  world.isDown = true
  await store.empty()
  expect([world.asked.join(" "), store.status, store.isEmptying]).toEqual(["load a load", TrashLoadState.Error, false])
})

test("a restored item shows as such once, when it has come back", async () => {
  const restored: string[] = []
  const { store, world } = trashOf([{ projectid: "a", daysAgo: 1 }], id => restored.push(id))
  await store.loadInitial(NOW)
  const [item] = store.contents
  await item!.restore()
  // The service has agreed, but the item isn't in the outline yet, so it has to stay Restoring.
  store.noteArrivals()
  expect([item!.status, restored]).toEqual([TrashItemStatus.Restoring, []])

  world.live = ["a"]
  store.noteArrivals()
  store.noteArrivals()
  expect([item!.status, restored]).toEqual([TrashItemStatus.Restored, ["a"]])
})
