/*
 * Tests the keeping of files through a running service: asking leave to upload, sending the bytes,
 * naming them on an item, then reading, previewing, counting and deleting them. A fresh service
 * and a user, ann, stand ready for each test, and the helpers share both. An upload takes three
 * steps in order: a presign request yields signed fields and a folder, a multipart post stores the
 * bytes, and an edit of the item's metadata names the folder. Reading takes two: a signed address
 * is asked for as a person, then fetched without a cookie. Tests move the service's clock, restart
 * it with another budget, or look into its folder on disk to see what remains.
 */
import { createHash, randomBytes } from "node:crypto"
import fs, { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs"
import { syncBuiltinESMExports } from "node:module"
import { join, sep } from "node:path"
import Database from "better-sqlite3"
import sharp from "sharp"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { LARGEST_FILE } from "../../org/util/file-limits"
import { LINK_TOKEN_HEADER } from "../../org/util/link-token"
import { id, Person, TestService } from "../../testing/service"

let world: TestService
let ann: Person
const day = 86_400_000

beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  // Items a and b lie inside s, and own lies beside it, so a share of s has to open the first two
  // and leave own closed.
  await ann.plant("s(a b) own")
})
afterEach(() => world.close())

/**
 * Hands the request straight to the service, with no network between. The host merely makes the
 * URL absolute, so callers pass paths, and so are the signed addresses that come back. No cookie
 * is added.
 */
const send = (path: string, init?: RequestInit) => world.service.request(new Request(`http://localhost${path}`, init))
/**
 * Asks for leave to upload into ann's tree, whoever the person is. That lets the role test try
 * other people's rights on her items; a test about somebody's own tree has to build its form
 * itself.
 */
const presign = (person: Person, size: number, type = "", name = "a.bin", headers = {}) => {
  const form = { parent_item: "None", owner_id: `${ann.id}`, file_size: `${size}`, file_type: type, file_name: name }
  return person.post("/files/get-presigned-post-url/", form, headers)
}

/** The upload as it crosses the wire. */
async function wire(fields: Record<string, string>, bytes: Buffer) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  // The file goes last, after the signed fields. Its name has quotes and the look of a form field,
  // which a careless reading of the part's header would trip over.
  form.append("file", new Blob([new Uint8Array(bytes)]), 'name="key".bin')
  // Response encodes the form and sets the content type with the matching boundary, so headers and
  // body have to stay together. Collecting the body into one buffer lets tests cut it, repeat it
  // or send it twice.
  const { headers, body } = new Response(form)
  return { headers, body: Buffer.from(await new Response(body).arrayBuffer()) }
}

/**
 * Streams the body in pieces of chunkSize. With 1 or 7 the multipart boundaries are split over
 * many chunks, so the service can't count on finding one whole. A stream as a body needs duplex
 * "half", which the cast lets past the type.
 */
function post({ headers, body }: { headers: Headers; body: Buffer }, chunkSize = 2 ** 16) {
  const chunks = new ReadableStream({
    start(controller) {
      for (let at = 0; at < body.length; at += chunkSize) controller.enqueue(body.subarray(at, at + chunkSize))
      controller.close()
    },
  })
  return send("/store/upload", { method: "POST", headers, body: chunks, duplex: "half" } as RequestInit)
}

/**
 * Makes ann's item name a folder, by a metadata edit like any other. Nothing here ties the folder
 * to an upload, so tests can also name somebody else's folder, a path outside the store, or
 * undefined to undo the naming.
 */
function name(item: string, objectFolder: string | undefined, more = {}) {
  const value = { isFile: true, objectFolder, ...more }
  return ann.push([["edit", { projectid: id(item), metadataPatches: [{ op: "add", path: ["s3File"], value }] }]])
}

/**
 * Does the three steps of an upload as ann and returns the folder, by which tests later find the
 * bytes on disk. A refused post fails here, before the item is touched.
 */
async function upload(item: string, bytes: Buffer, type = "", fileName?: string, chunkSize?: number): Promise<string> {
  const { fields, object_folder } = await (await presign(ann, bytes.length, type, fileName)).json()
  expect((await post(await wire(fields, bytes), chunkSize)).status).toBe(200)
  await name(item, object_folder)
  return object_folder
}

/**
 * Asks for a signed address, not for the bytes: with a box such as "400x400" for a preview,
 * without one for the original. The tree is ann's whoever asks.
 */
const ask = (person: Person, item: string, box?: string, headers = {}) =>
  person.get(
    `/file-proxy/signed-${box ? "preview" : "original"}/${ann.id}/${id(item)}/${box ? `${box}/` : ""}?attempt=1`,
    headers,
  )
const addressOf = async (item: string, box?: string): Promise<string> => (await (await ask(ann, item, box)).json()).url
const bytesAt = async (address: string) => Buffer.from(await (await send(address)).arrayBuffer())
/**
 * With a folder, the request says which file the caller means to delete; without one it means
 * whatever the item names now.
 */
const deleteFile = (person: Person, item: string, headers = {}, folder?: string) =>
  send(`/files/delete-image/${ann.id}/${id(item)}/${folder ? `?folder=${folder}` : ""}`, {
    method: "DELETE",
    headers: { cookie: person.cookie, "x-requested-with": "XMLHttpRequest", ...headers },
  })
/**
 * Lists folders and the files in them, relative to the store. Only the entry "unfinished" itself
 * is left out: anything inside it still shows, so an empty list also proves that no half upload
 * was left behind.
 */
const stored = () => {
  const root = join(world.folder, "files")
  const paths = existsSync(root) ? (readdirSync(root, { recursive: true }) as string[]) : []
  return paths.filter(path => path !== "unfinished")
}
const hash = (bytes: Buffer) => createHash("sha256").update(bytes).digest("hex")
const picture = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: "red" } })

test.each([
  { size: 0, chunkSize: 1 },
  { size: 300, chunkSize: 1 },
  { size: 300, chunkSize: 7 },
  { size: 3_000_000, chunkSize: 2 ** 16 },
])("$size bytes that arrive $chunkSize at a time come back after a restart", async ({ size, chunkSize }) => {
  const bytes = randomBytes(size)
  await upload("a", bytes, "application/pdf", "Ä & b's.pdf", chunkSize)
  // The bytes, their type and their name all have to come from disk after this, not from the
  // memory of the service that took them.
  await world.restart()
  const address = await addressOf("a")
  expect(hash(await bytesAt(address))).toBe(hash(bytes))
  // The name is percent-encoded as UTF-8: Ä becomes %C3%84, and the apostrophe %27, which
  // encodeURIComponent alone would leave as it is.
  expect(Object.fromEntries((await send(address, { method: "HEAD" })).headers)).toMatchObject({
    "content-type": "application/pdf",
    "content-disposition": "attachment; filename*=UTF-8''%C3%84%20%26%20b%27s.pdf",
  })
})

// biome-ignore format: a table
test.each([
  { role: "the owner",                   level: 1, who: "owner",    reads: 200, uploads: 200, deletes: true },
  { role: "a follower who may view",     level: 1, who: "follower", reads: 200, uploads: 403, deletes: false },
  { role: "a follower who may edit",     level: 2, who: "follower", reads: 200, uploads: 200, deletes: true },
  { role: "a follower who may share",    level: 3, who: "follower", reads: 200, uploads: 200, deletes: true },
  { role: "a follower, link turned off", level: 3, who: "follower", reads: 404, uploads: 403, deletes: false, isOff: true },
  { role: "a user invited to view",      level: 1, who: "invited",  reads: 200, uploads: 403, deletes: false },
  { role: "a user invited to edit",      level: 2, who: "invited",  reads: 200, uploads: 200, deletes: true },
  { role: "a user who was removed",      level: 3, who: "invited",  reads: 404, uploads: 403, deletes: false, isOff: true },
  { role: "another user",                level: 3, who: "user",     reads: 404, uploads: 403, deletes: false },
  { role: "a visitor who may view",      level: 1, who: "visitor",  reads: 200, uploads: 401, deletes: false },
  { role: "a visitor who may edit",      level: 3, who: "visitor",  reads: 200, uploads: 401, deletes: false },
  { role: "a visitor, link turned off",  level: 2, who: "visitor",  reads: 404, uploads: 401, deletes: false, isOff: true },
  { role: "a stranger",                  level: 3, who: "stranger", reads: 404, uploads: 401, deletes: false },
])("what $role may do with files", async ({ level, who, reads, uploads, deletes, isOff }) => {
  const [s, access_token] = [{ projectid: id("s") }, "LinkToken1234567"]
  // Both uploads are ann's, but only a lies in the shared s. Each person below tries both, so a
  // right that reaches too far shows up on own.
  const [shared, hidden] = [await upload("a", randomBytes(9)), await upload("own", randomBytes(9))]
  const [way, whom] = who === "invited" ? ["email", { ...s, shared_email: "bob@example.org" }] : ["url", s]
  await ann.push([["share", s], [`add_shared_${way}`, { ...whom, permission_level: level, access_token }]])
  const joins = who === "follower" || who === "invited"
  const hasAccount = joins || who === "user"
  // Followers, invited people and the plain user get an account. Visitors and strangers have none,
  // which is why their uploads are refused with 401 rather than 403.
  const person = who === "owner" ? ann : hasAccount ? await world.person("bob") : new Person(world, "")
  // Joining has to come before the share is taken back, or the rows with isOff wouldn't test the
  // loss of a right once held.
  if (joins) await person.post("/get-share-id/", { access_token })
  if (isOff) await ann.push([[`remove_shared_${way}`, whom]])
  // A visitor shows the link's token with each request; a stranger sends nothing, though the same
  // link exists.
  const headers = who === "visitor" ? { [LINK_TOKEN_HEADER]: access_token } : {}

  for (const box of [undefined, "400x400"]) {
    expect((await ask(person, "a", box, headers)).status).toBe(reads)
    expect((await ask(person, "own", box, headers)).status).toBe(who === "owner" ? 200 : 404)
  }
  expect((await presign(person, 9, "", "a.bin", headers)).status).toBe(uploads)
  // Deleting comes last, since the reads above need the files. The answers aren't looked at; the
  // disk tells what went. An editor gives [true, false], the owner [true, true].
  for (const item of ["a", "own"]) await deleteFile(person, item, headers)
  expect([shared, hidden].map(folder => !stored().includes(folder))).toEqual([deletes, who === "owner"])
})

test("an address that was altered or has expired gives nothing", async () => {
  const [folder, other] = [await upload("a", randomBytes(9)), await upload("b", randomBytes(9))]
  const address = await addressOf("a", "400x400")
  // Each address differs from the good one in a single way: another folder that does exist,
  // another box, another expiry, or no signature.
  const altered = [
    address.replace(folder, other),
    address.replace("400x400", "800x800"),
    address.replace(/until=\d/, "until=9"),
    address.replace(/signature=.*/, ""),
  ]
  for (const each of altered) expect((await send(each)).status, each).toBe(404)
  // The unaltered address works, so the 404s above come from the alterations and not from the
  // file.
  expect((await send(address)).status).toBe(200)
  // An hour on the service's own clock is enough to end the address.
  world.now += 3_600_000
  expect((await send(address)).status).toBe(404)
})

test("uploads that are too large, cut off, forged, late or repeated leave nothing", async () => {
  expect((await presign(ann, LARGEST_FILE + 1)).status).toBe(413)
  const bytes = randomBytes(200_000)
  const { fields } = await (await presign(ann, bytes.length)).json()
  const whole = await wire(fields, bytes)
  // A second, genuine leave for 1,000,000 bytes. Its policy is put under the first one's signature
  // below, and it is used again at the end as a leave that came too late.
  const { fields: larger } = await (await presign(ann, 1e6)).json()
  // In order: a body cut off midway, a file one byte short, a file twice as long as agreed, a
  // policy its signature doesn't fit, and 200,000 characters of form field ahead of the file.
  const refused = [
    [400, { ...whole, body: whole.body.subarray(0, 100_000) }],
    [400, await wire(fields, bytes.subarray(1))],
    [400, await wire(fields, Buffer.concat([bytes, bytes]))],
    [403, await wire({ ...fields, policy: larger.policy }, bytes)],
    [413, await wire({ padding: "x".repeat(200_000), ...fields }, bytes)],
  ] as const
  for (const [status, request] of refused) expect((await post(request)).status).toBe(status)
  expect(stored()).toEqual([])

  // The same fields still work after five refusals, so a failed try doesn't use up the leave.
  expect((await post(whole)).status).toBe(200)
  // Once used, the leave doesn't let other bytes of the same length replace the first.
  expect((await post(await wire(fields, randomBytes(bytes.length)))).status).toBe(403)
  world.now += 3_600_001
  // The size is just what was agreed, so only the millisecond past the hour can be the reason for
  // the refusal.
  expect((await post(await wire(larger, randomBytes(1e6)))).status).toBe(403)
})

test("a request that a browser repeats succeeds like the first, during it and after it", async () => {
  const bytes = randomBytes(200_000)
  // The budget holds exactly one copy, so the repeats below succeed only if the same file isn't
  // counted twice.
  await world.restart({ fileBudget: bytes.length })
  const { fields } = await (await presign(ann, bytes.length)).json()
  const request = await wire(fields, bytes)
  // Sends the first 100,000 bytes and then stops, with the request still open. The function it
  // returns sends the rest and gives the status, so a test decides in which order requests end.
  const begin = async () => {
    const { readable, writable } = new TransformStream()
    const line = writable.getWriter()
    const init = { method: "POST", headers: request.headers, body: readable, duplex: "half" } as RequestInit
    const answer = send("/store/upload", init)
    await line.write(request.body.subarray(0, 100_000))
    const end = async () => {
      // These aren't awaited, because a write settles only as the other side reads; the answer
      // tells how it went.
      void line.write(request.body.subarray(100_000))
      void line.close()
      return (await answer).status
    }
    return end
  }
  const underWay = () => readdirSync(join(world.folder, "files/unfinished")).length
  const endFirst = await begin()
  // The service works on its own time, so the test waits until the first upload shows on disk
  // before it begins the second.
  await expect.poll(underWay).toBe(1)
  const endSecond = await begin()
  await expect.poll(underWay).toBe(2)
  // More at once would fill the disk for the price of one file.
  expect((await post(request)).status).toBe(429)
  // The one that began later ends first, and the earlier one still succeeds when it finds the file
  // already there.
  expect([await endSecond(), await endFirst()]).toEqual([200, 200])
  expect((await post(request, 777)).status).toBe(200)
  expect(stored().filter(path => path.endsWith("original"))).toHaveLength(1)
  // Same leave and same length but other bytes: what counts as a repeat is decided by the content.
  expect((await post(await wire(fields, randomBytes(bytes.length)))).status).toBe(403)
})

test("a user who begins many uploads at once has to wait, and others don't", async () => {
  const lines: ReadableStreamDefaultController[] = []
  const answers: Promise<Response>[] = []
  const begin = async () => {
    const { headers, body } = await wire((await (await presign(ann, 10)).json()).fields, randomBytes(10))
    const unfinished = new ReadableStream({
      start(line) {
        // Without its last 30 bytes the form has no proper end, so the request stays open until
        // its line is closed.
        line.enqueue(body.subarray(0, -30))
        lines.push(line)
      },
    })
    const init = { method: "POST", headers, body: unfinished, duplex: "half" } as RequestInit
    answers.push(send("/store/upload", init))
  }
  for (let count = 0; count < 16; count++) await begin()
  // Sixteen open uploads are the most ann gets; even asking for leave to do another is then
  // refused. Polling allows for uploads that the service hasn't taken up yet.
  await expect.poll(async () => (await presign(ann, 10)).status).toBe(429)
  const eve = await world.person("eve")
  // Eve asks for her own tree, since presign would name ann as the owner.
  const form = { owner_id: `${eve.id}`, file_size: "10", file_type: "", file_name: "a" }
  expect((await eve.post("/files/get-presigned-post-url/", form)).status).toBe(200)
  // Closing the lines ends the requests, cut off as they are. Once they are answered, ann may
  // begin again.
  for (const line of lines) line.close()
  await Promise.all(answers)
  expect((await presign(ann, 10)).status).toBe(200)
})

test("a full disk isn't said to be the user's lack of room", async () => {
  // About 4 TB in total with some 410 MB free. A single byte is refused all the same, so the
  // service keeps a reserve and doesn't wait for the last block.
  const statfs = vi.spyOn(fs, "statfsSync").mockReturnValue({ blocks: 1e9, bavail: 1e5, bsize: 4096 } as fs.StatsFs)
  // Named imports from node:fs keep the old function until they are synced with the changed
  // module, so this is needed after the mock and again after its removal.
  syncBuiltinESMExports()
  onTestFinished(() => {
    statfs.mockRestore()
    syncBuiltinESMExports()
  })
  const refusal = await presign(ann, 1)
  // Running out of one's own budget gives 413 and "no_room" instead, as a later test shows.
  expect([refusal.status, await refusal.json()]).toEqual([507, { error: "disk_full" }])
})

test("a file that a virus scanner is just reading, which Windows then doesn't move, arrives all the same", async () => {
  const held = Object.assign(new Error("operation not permitted"), { code: "EPERM" })
  // The first two renames fail and the third reaches the real function, so the upload has to
  // survive two failures in a row.
  const rename = vi.spyOn(fs.promises, "rename").mockRejectedValueOnce(held).mockRejectedValueOnce(held)
  syncBuiltinESMExports()
  onTestFinished(() => {
    rename.mockRestore()
    syncBuiltinESMExports()
  })
  const bytes = randomBytes(9)
  await upload("a", bytes)
  expect(await bytesAt(await addressOf("a"))).toEqual(bytes)
})

test("what a killed service left half written goes at the next start", async () => {
  // Puts by hand what an interrupted upload would leave, in the folder where uploads under way are
  // kept.
  mkdirSync(join(world.folder, "files/unfinished/half"), { recursive: true })
  writeFileSync(join(world.folder, "files/unfinished/half/original"), "half")
  await world.restart()
  expect(stored()).toEqual([])
})

test("previews are upright, fitted, never enlarged, and kept", async () => {
  // Orientation 6 means a quarter turn, so the 1200x900 picture is 900x1200 when upright. Fitted
  // into 400x400 it shrinks to a third, 300x400; in 4000x4000 it keeps its size.
  const onItsSide = await picture(1200, 900).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const folder = await upload("a", onItsSide, "image/jpeg")
  const sizeIn = async (box: string) => {
    const { width, height } = await sharp(await bytesAt(await addressOf("a", box))).metadata()
    return `${width}x${height}`
  }
  expect([await sizeIn("400x400"), await sizeIn("4000x4000")]).toEqual(["300x400", "900x1200"])
  expect(stored()).toContain(join(folder, "400x400.webp"))
  // Nineteen more boxes make twenty-one in all, yet twelve previews are kept, so asking for ever
  // new sizes can't fill the disk.
  for (let side = 1; side < 20; side++) await sizeIn(`${side}x400`)
  expect(stored().filter(path => path.endsWith(".webp"))).toHaveLength(12)
  expect((await ask(ann, "a", "0x400")).status).toBe(400)
})

test("what would take too much memory or time is shown as it is, or smaller", async () => {
  // Some 22 million pixels in AVIF: the preview address answers with the original type, so no
  // preview was made. The low effort and quality just keep the encoding quick.
  await upload("a", await picture(4700, 4700).avif({ effort: 0, quality: 1 }).toBuffer(), "image/avif")
  expect((await send(await addressOf("a", "400x400"))).headers.get("content-type")).toBe("image/avif")
  await upload("b", await picture(4000, 4000).png().toBuffer(), "image/png")
  // The PNG has 16 million pixels and the box would allow all of them, but the preview comes out
  // at 3465x3465, about 12 million.
  const { width = 0, height = 0 } = await sharp(await bytesAt(await addressOf("b", "16000x16000"))).metadata()
  expect([width, height]).toEqual([3465, 3465])
})

test("somebody's many pictures keep another user waiting for one", async () => {
  const bob = await world.person("bob")
  await ann.push([
    ["share", { projectid: id("s") }],
    ["add_shared_url", { projectid: id("s"), permission_level: 1, access_token: "LinkToken1234567" }],
  ])
  await bob.post("/get-share-id/", { access_token: "LinkToken1234567" })
  await upload("a", await picture(1200, 900).png().toBuffer(), "image/png")
  const made: string[] = []
  const show = async (person: Person, box: string) => {
    const { url } = await (await ask(person, "a", box)).json()
    return async () => made.push(`${person.email[0]} ${(await send(url)).status}`)
  }
  // The addresses are fetched beforehand, so that the four requests for pictures start together,
  // with ann's the last in line.
  const wishes = [
    await show(bob, "100x100"),
    await show(bob, "200x200"),
    await show(bob, "300x300"),
    await show(ann, "400x400"),
  ]
  await Promise.all(wishes.map(wish => wish()))
  // Ann's picture comes second, after the one of bob's already begun: users take turns, whoever
  // owns the picture. Strict order of arrival would have put her last.
  expect(made).toEqual(["b 200", "a 200", "b 200", "b 200"])
})

test("everybody has a budget of room, which older files fill too", async () => {
  await world.restart({ fileBudget: 1000 })
  await upload("a", randomBytes(600))
  // 600 stored and 401 asked for make 1001, one byte over the budget.
  const refusal = await presign(ann, 401)
  expect([refusal.status, await refusal.json()]).toEqual([413, { error: "no_room" }])
  // Leave is given to both, since each alone fits (600 + 300) and leave reserves nothing. Sent
  // together they would make 1200, so one is refused on arrival; which one is open, hence the
  // sorting.
  const [first, second] = [await (await presign(ann, 300)).json(), await (await presign(ann, 300)).json()]
  const [bytes, bob] = [randomBytes(300), await world.person("bob")]
  const uploads = await Promise.all([first, second].map(async ({ fields }) => post(await wire(fields, bytes))))
  expect(uploads.map(({ status }) => status).sort()).toEqual([200, 413])
  const form = { parent_item: "None", owner_id: `${bob.id}`, file_size: "900", file_type: "", file_name: "" }
  expect((await bob.post("/files/get-presigned-post-url/", form)).status).toBe(200)

  // As after an update from a version that didn't count.
  await world.service.close()
  const db = new Database(join(world.folder, "plorin.db"))
  // With the records gone, ann seems to use nothing, and the first request passes even under a
  // budget of 500. The daily jobs count again, and then one byte is too much.
  db.exec("DELETE FROM uploads")
  db.close()
  await world.restart({ fileBudget: 500 })
  expect((await presign(ann, 1)).status).toBe(200)
  await world.service.runDailyJobs()
  expect((await presign(ann, 1)).status).toBe(413)
  // Being over the budget stops new uploads but takes no old file away.
  expect(await bytesAt(await addressOf("a"))).toHaveLength(600)
  await deleteFile(ann, "a")
  // The whole budget is free again, so the 300 bytes uploaded above, which no item names, weren't
  // counted by the daily jobs.
  expect((await presign(ann, 500)).status).toBe(200)
})

test("without sharp the service starts, and a picture goes out as it is", async () => {
  const bytes = await picture(1200, 900).png().toBuffer()
  await upload("a", bytes, "image/png")
  // Affects only imports that come later, so the restart is what makes the service meet the
  // failure. The picture was made and stored before.
  vi.doMock("sharp", () => {
    throw new Error("No program for this platform")
  })
  onTestFinished(() => vi.doUnmock("sharp"))
  await world.restart()
  expect(await bytesAt(await addressOf("a", "400x400"))).toEqual(bytes)
  expect(world.log.join()).toContain("previews can't be made")
})

test.each([
  { type: "text/html", served: "text/html", disposition: "attachment" },
  { type: "image/svg+xml", served: "image/svg+xml", disposition: "inline" },
  { type: "text/javascript", served: "application/octet-stream", disposition: "attachment" },
  { type: "image/png\r\nx: y", served: "application/octet-stream", disposition: "attachment" },
])("an upload of type $type can't run as a page of ours", async ({ type, served, disposition }) => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900"><script>alert(1)</script></svg>'
  await upload("a", Buffer.from(drawing), type)
  // The wish to show the file inline is added after signing and the address still works. HTML goes
  // out as an attachment regardless, while SVG may be shown, with the sandbox policy keeping its
  // script from running.
  const response = await send(`${await addressOf("a", "400x400")}&inline=1`)
  expect(await response.text()).toBe(drawing)
  expect(Object.fromEntries(response.headers)).toMatchObject({
    "content-type": served,
    "content-disposition": expect.stringMatching(`^${disposition};`),
    "content-security-policy": "default-src 'none'; sandbox",
    "x-content-type-options": "nosniff",
  })
})

test("a folder name in metadata can't lead out of the store", async () => {
  // The folder lies beside "files", just where "../secret" would lead, and the file is really
  // there. So the 404 comes from the name being refused, not from a missing file.
  mkdirSync(join(world.folder, "secret"))
  writeFileSync(join(world.folder, "secret/original"), "")
  await name("a", "../secret")
  expect((await ask(ann, "a")).status).toBe(404)
  await deleteFile(ann, "a")
  expect(existsSync(join(world.folder, "secret/original"))).toBe(true)
})

test("who means to delete a file doesn't delete another one that has taken its place", async () => {
  const [former, current] = [await upload("a", randomBytes(9)), await upload("a", randomBytes(9))]
  // Item a names the second upload by now, so a request that means the first one changes nothing.
  expect(await (await deleteFile(ann, "a", {}, former)).json()).toEqual({ ok: "no" })
  expect(stored()).toContain(current)
  expect(await (await deleteFile(ann, "a", {}, current)).json()).toEqual({ ok: "ok" })
  expect(stored()).not.toContain(current)
})

test("the bytes go with the last item that names them", async () => {
  const folder = await upload("a", randomBytes(9))
  // Now a, b and own name one folder, and the bytes have to outlast the first two to let go.
  for (const copy of ["b", "own"]) await name(copy, folder)
  const purge = (item: string) => ann.post(`/trash/delete_permanently/${id(item)}/`)

  expect(await (await deleteFile(ann, "b")).json()).toEqual({ ok: "ok" })
  await name("b", folder, { isDeleted: true })
  await ann.push([
    ["delete", { projectid: id("s") }],
    ["delete", { projectid: id("own") }],
  ])
  await purge("own")
  // Item a is in the trash with s but not yet purged, and that is enough to keep the bytes.
  expect(stored()).toContain(folder)
  await purge("s")
  expect(stored()).toEqual([])
})

test("the bytes go with their account, but for what others' items show, and others get their room back", async () => {
  await world.restart({ fileBudget: 1000 })
  const bob = await world.person("bob")
  await bob.plant("copy")
  await ann.push([
    ["share", { projectid: id("s") }],
    ["add_shared_url", { projectid: id("s"), permission_level: 2, access_token: "LinkToken1234567" }],
  ])
  await bob.post("/get-share-id/", { access_token: "LinkToken1234567" })

  const bytes = randomBytes(300)
  const shown = await upload("a", bytes)
  await upload("own", randomBytes(9))
  const path = ["s3File", "objectFolder"]
  // Bob's own item names ann's folder without an upload of his, which makes it the one file that
  // has to outlive her account.
  await bob.push([["edit", { projectid: id("copy"), metadataPatches: [{ op: "add", path, value: shown }] }]])
  // Bob uploads into ann's tree, where he may edit, and the 600 bytes count against him: with 500
  // more he would be at 1100 of 1000.
  const { fields, object_folder } = await (await presign(bob, 600)).json()
  await post(await wire(fields, randomBytes(600)))
  await name("b", object_folder)
  const uploadByBob = async () => {
    const form = { parent_item: "None", owner_id: `${bob.id}`, file_size: "500", file_type: "", file_name: "" }
    return (await bob.post("/files/get-presigned-post-url/", form)).status
  }
  expect(await uploadByBob()).toBe(413)

  await ann.post("/api/delete_account")
  // The account goes only when the address from the mail is posted to, so it is looked up among
  // the mails sent.
  await send(/\/accounts\/delete\/\S+/.exec(world.mails().join())![0], { method: "POST" })
  // Paths without a separator are the folders themselves. Ann's own file and bob's upload on her
  // item b are gone.
  expect(stored().filter(path => !path.includes(sep))).toEqual([shown])
  const { url } = await (await bob.get(`/file-proxy/signed-original/${bob.id}/${id("copy")}/?attempt=1`)).json()
  expect(await bytesAt(url)).toEqual(bytes)
  // With the file on b gone, bob's 600 bytes are free again and 500 fit.
  expect(await uploadByBob()).toBe(200)
})

test("a file whose upload was undone goes after five weeks, unless it is named again", async () => {
  const [undone, redone] = [await upload("a", randomBytes(9)), await upload("b", randomBytes(9))]
  // Moves the clock, runs the daily jobs and tells which of the two folders are still there.
  const after = async (days: number) => {
    world.now += days * day
    await world.service.runDailyJobs()
    return [undone, redone].map(folder => stored().includes(folder))
  }
  for (const item of ["a", "b"]) await name(item, undefined)
  // Forty days have passed, yet both stay: the time counts from the jobs that first find a file
  // unnamed, not from its upload.
  expect(await after(40)).toEqual([true, true])
  // The clock runs ahead for a moment.
  expect(await after(400)).toEqual([true, true])
  world.now -= 400 * day
  // The clock is back where it was, so this is 34 days after the first jobs and the day below
  // makes 35. The leap of 400 days neither deleted the files nor changed that count.
  expect(await after(34)).toEqual([true, true])
  await name("b", redone)
  expect(await after(1)).toEqual([false, true])
})

test("hundreds of files go with the items that named them, and one that another item names stays", async () => {
  // Names of 32 hex digits, the form of the number padded with zeros. The folders are written
  // straight to disk, which spares 450 uploads.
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
  // The eighth folder is named twice, by an item under top and by "copy" beside it, so it alone
  // has to survive the purge of top.
  const project_trees = JSON.stringify([{ id: id("top"), nm: "", ch }, item("copy", folders[7]!)])
  await ann.push([["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]])
  await ann.push([["delete", { projectid: id("top") }]])
  expect(await (await ann.post(`/trash/delete_permanently/${id("top")}/`)).json()).toEqual({ succeeded: true })
  // Read as soon as the purge has answered, so the files have to be gone by then, not at some
  // later job.
  expect(readdirSync(root)).toEqual([folders[7]])
  expect(existsSync(join(root, folders[7]!, "original"))).toBe(true)
})
