/*
 * Checks how short and virtual ids are built and matched, how items are looked up by them, how
 * metadata changes become patches that can be applied and taken back, and how invitations are
 * kept. The tests share one mocked reporter, through which refusals and missing id parts are
 * observed. It is cleared and installed again before each test, so an expectation on a log or
 * warning sees only what its own test caused.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { errorReporting } from "../../org/errors/report"
import { ItemMetadata } from "./item-metadata"
import type { ItemRecord } from "./item-record"
import { ItemSharedInfo } from "./item-shared-info"
import type { MetadataPatch } from "./metadata-patch"
import { applyPatches } from "./metadata-patches"
import { ProjectIdMap } from "./project-id-map"
import {
  isTruncatedProjectId,
  isTruncatedVirtualProjectId,
  projectIdMatchesTruncatedProjectId,
  truncateProjectId,
} from "./project-ids"
import {
  makeVirtualProjectId,
  mirrorRootIdFromVirtualId,
  originalIdFromVirtualId,
  splitVirtualProjectId,
} from "./virtual-ids"

const a = "aaaaaaaa-1111-2222-3333-aaaaaaaaaaaa"
const b = "bbbbbbbb-1111-2222-3333-bbbbbbbbbbbb"

const reporter = { log: vi.fn(), warn: vi.fn(), flush: async () => {} }

beforeEach(() => {
  reporter.log.mockClear()
  reporter.warn.mockClear()
  errorReporting.config.reporter = reporter
})

// The short form keeps the last twelve characters, so "None" stays whole. In a virtual id the two
// ids also change places: "virtual_a_b" becomes "v_", then the end of b, then the end of a, then
// the path if there is one.
test.each([
  { id: "None", short: "None" },
  { id: a, short: "aaaaaaaaaaaa" },
  { id: makeVirtualProjectId(a, b), short: "v_bbbbbbbbbbbb_aaaaaaaaaaaa" },
  { id: makeVirtualProjectId(a, b, "bbbbaaaa"), short: "v_bbbbbbbbbbbb_aaaaaaaaaaaa_bbbbaaaa" },
])("$short is the short form of $id", ({ id, short }) => {
  expect(truncateProjectId(id)).toBe(short)
  expect(projectIdMatchesTruncatedProjectId(id, short)).toBe(true)
  // "None" matches its own short form but does not count as a truncated id: it has four
  // characters, not twelve, and no "v_" in front.
  expect(isTruncatedProjectId(short)).toBe(short !== "None")
  expect(isTruncatedVirtualProjectId(short)).toBe(short.startsWith("v_"))
})

test("a virtual id names what is shown, where, and the way there", () => {
  expect(splitVirtualProjectId(makeVirtualProjectId(a, b, "bbbb"))).toEqual([a, b, "bbbb"])
  expect(splitVirtualProjectId(a)).toEqual([])
  expect(originalIdFromVirtualId(a)).toBe(a)
  // This has to stand before the next call, which does log. Asking a plain id for the item it
  // shows is normal and stays silent. Asking it for a mirror root gives "" and a log entry.
  expect(reporter.log).not.toHaveBeenCalled()
  expect(mirrorRootIdFromVirtualId(a)).toBe("")
  expect(reporter.log).toHaveBeenCalledWith(`no mirror root id was found for projectId = ${a}`)
})

test("an item is found by its full id and by its short one", () => {
  const map = new ProjectIdMap<string>()
  // Differs from the first id only in its first eight characters, so both shorten to
  // "aaaaaaaaaaaa".
  const twin = `cccccccc${a.slice(8)}`
  map.set(a, "first")
  map.set(twin, "second")
  // The index of short ids is built from the items in the order they were set, so of two with the
  // same short id the later one is found. A short id is no key of the map itself, hence the false.
  expect([map.get(a), map.getTruncated("aaaaaaaaaaaa"), map.contains("aaaaaaaaaaaa")]).toEqual([
    "first",
    "second",
    false,
  ])
  map.remove(a)
  expect([map.get(a), map.get(twin), map.getTruncated("aaaaaaaaaaaa")]).toEqual([undefined, "second", undefined])
})

/** The changes that a recipe makes, or nothing when it was refused. */
function changes(
  metadata: ItemMetadata,
  recipe: (draft: any) => unknown,
): [MetadataPatch[], MetadataPatch[]] | undefined {
  // Stays undefined unless the callback runs, which is how a refused recipe shows. The callback
  // must run before produceMetaData returns, or the lists would be read too early.
  let lists: [MetadataPatch[], MetadataPatch[]] | undefined
  metadata.produceMetaData(recipe, (patches, inverse) => {
    lists = [patches, inverse]
  })
  return lists
}

test.each([
  {
    name: "an arrow that returns what it assigns",
    from: {},
    // The arrow changes the draft and also returns "board". The returned value must not be
    // mistaken for the new metadata.
    recipe: (m: any): unknown => (m.layoutMode = "board"),
    to: { layoutMode: "board" },
  },
  {
    name: "a removed key",
    from: { layoutMode: "p", fmt: "h1" },
    // With void the arrow returns undefined instead of the true that delete yields.
    recipe: (m: any): unknown => void delete m.fmt,
    to: { layoutMode: "p" },
  },
  {
    name: "a key deep inside",
    from: { color: { tags: { "#a": 1 } } },
    recipe: (m: any): unknown => (m.color.tags["#b"] = 2),
    to: { color: { tags: { "#a": 1, "#b": 2 } } },
  },
])("$name can be applied and taken back", ({ from, recipe, to }) => {
  const metadata = ItemMetadata.from(from)
  const [patches, inverse] = changes(metadata, recipe)!
  // The trip through JSON shows that patches still work after being written out as text and read
  // again.
  const changed = applyPatches(metadata, JSON.parse(JSON.stringify(patches)))
  expect(changed.toJSON()).toEqual(to)
  // Neither producing the patches nor applying them may alter the metadata they started from.
  expect(metadata.toJSON()).toEqual(from)
  expect(applyPatches(changed, inverse).toJSON()).toEqual(from)
})

test("a new key is added, not replaced", () => {
  // The inverse of an added key is a removal without a value. A replace would claim a former value
  // that never existed.
  expect(changes(new ItemMetadata(), m => (m.layoutMode = "board"))).toEqual([
    [{ op: "add", path: ["layoutMode"], value: "board" }],
    [{ op: "remove", path: ["layoutMode"] }],
  ])
})

test("metadata refuse lists as values, but not inside records", () => {
  // A refused recipe yields no patches at all, only the warning. The same list one level deeper,
  // inside a record, is accepted.
  expect(changes(new ItemMetadata(), m => (m.tags = ["a"]))).toBeUndefined()
  expect(reporter.warn).toHaveBeenCalledWith("Cannot save array as metadata value")
  expect(changes(new ItemMetadata(), m => (m.tags = { list: ["a"] }))).toBeDefined()
})

test("mirror fields are read from where older records keep them, and written there too", () => {
  expect(new ItemMetadata({ originalId: "X", isVirtualRoot: true }).mirrorMetadata).toEqual({
    originalId: "X",
    isMirrorRoot: true,
  })
  // Root ids from the newer `mirror` record and from the older flat field are united, so neither
  // place hides the other: A and B both appear.
  const metadataOfBoth = new ItemMetadata({ mirror: { mirrorRootIds: { A: true } }, virtualRootIds: { B: true } })
  expect(metadataOfBoth.mirrorMetadata).toEqual({ mirrorRootIds: { A: true, B: true } })

  const metadata = new ItemMetadata({ isVirtualSubRoot: true, virtualRootIds: { A: true } })
  // Setting replaces the mirror fields as a whole. The former isVirtualSubRoot and virtualRootIds
  // vanish because the new value lacks them, and what remains is written both under `mirror` and
  // in the flat fields.
  metadata.mirrorMetadata = { originalId: "X", isMirrorRoot: true }
  expect(metadata.toJSON()).toEqual({
    mirror: { originalId: "X", isMirrorRoot: true },
    originalId: "X",
    isVirtualRoot: true,
  })
  // An empty value also removes the `mirror` key itself, not just its contents.
  metadata.mirrorMetadata = {}
  expect(metadata.toJSON()).toEqual({})
})

test("an invitation keeps its token and its user, whatever else changes", () => {
  const record: ItemRecord["shared"] = { share_id: "s" }
  const info = new ItemSharedInfo(record)
  expect(info.getEmailInfos()).toEqual([])
  info.shareViaEmail()
  info.addSharedEmail("b@x", 1, "token")
  // Addresses are told apart by case, so this is a second invitation and not a change of the
  // first.
  info.addSharedEmail("B@x", 2, "other")
  info.registerSharedEmailUser("token", 7)
  // The user is found by the token, and the first registration stands: 7 is kept and 8 is ignored.
  info.registerSharedEmailUser("token", 8)
  // Adding a known address again changes only its level, here from 1 to 3. The old token and the
  // registered user stay.
  info.addSharedEmail("b@x", 3, "new token")
  expect(info.getInfoForEmail("b@x")).toEqual({ email: "b@x", access_token: "token", permission_level: 3, user_id: 7 })
  expect(info.getSortedEmailInfos().map(each => each.email)).toEqual(["B@x", "b@x"])
  // The unsorted list keeps the order of first adding, so the repeated "b@x" did not move to the
  // end.
  expect(info.getEmailInfos().map(each => each.email)).toEqual(["b@x", "B@x"])

  // The copy loses its share id, while the record that the info was made from keeps "s".
  expect(info.makeCopyOfRawSharedInfoWithoutShareId().share_id).toBeNull()
  expect(record.share_id).toBe("s")
  info.removeSharedEmail("b@x")
  info.removeSharedEmail("B@x")
  // Sharing by email stays switched on after the last address is gone.
  expect([info.isSharedViaEmail(), info.getEmailInfos()]).toEqual([true, []])
})
