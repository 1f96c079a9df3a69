/*
 * Runs the whole service against real folders, databases and ports, and checks what must survive
 * crashes, restarts, full disks, damaged files and clocks that run wrong. Tests that need only the
 * service create it in a folder of their own; the others start a world with its own clock, log and
 * mails, in which persons push changes as pages do. Many tests go behind the service's back: they
 * close it or open a second connection, alter files or rows, then start it again on the same
 * folder. What counts is then read from answers, from the folder's listing or from raw bytes on
 * disk.
 */
import { once } from "node:events"
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { connect } from "node:net"
import { tmpdir } from "node:os"
import { join, sep } from "node:path"
import { setTimeout } from "node:timers/promises"
import Database from "better-sqlite3"
import { afterEach, expect, test, vi } from "vitest"
import WebSocket from "ws"
import { id, Person, password, TestService } from "../testing/service"
import { hashOf } from "./account/sessions"
import { createService, FolderInUseError, startService } from "./index"
import { copyDatabase } from "./storage/database-copies"
import { schemaSteps } from "./storage/schema"

const folders: string[] = []
/**
 * The new length that push returns, less one, is the index of the folder just added, so one
 * expression both remembers the path and gives it back.
 */
const newFolder = () => folders[folders.push(mkdtempSync(join(tmpdir(), "plorin-service-"))) - 1]!
afterEach(() => {
  // Taking the paths out of the list while removing them matters: rmSync throws for a folder that
  // is gone, so a path left over would fail the next test.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true })
})

test("only one service at a time works on a folder, and the next one waits while it ends", async () => {
  const dataFolder = newFolder()
  const service = await createService({ dataFolder })
  await expect(createService({ dataFolder })).rejects.toThrow(FolderInUseError)
  // This call has to begin before the service closes. Begun afterwards, it would find the folder
  // free and show nothing about waiting.
  const next = createService({ dataFolder })
  await service.close()
  await (await next).close()
})

test("refuses a damaged database and one from a newer version, and copies whole ones", async () => {
  const dataFolder = newFolder()
  await (await createService({ dataFolder })).close()
  const db = new Database(join(dataFolder, "plorin.db"))
  // Sixteen days give sixteen copies, of which fourteen stay: those of January 1 and 2 are gone,
  // so the first name left holds 2025-01-03.
  for (let day = 1; day <= 16; day++) await copyDatabase(db, dataFolder, Date.UTC(2025, 0, day))
  const copies = readdirSync(join(dataFolder, "copies")).sort()
  expect(copies).toHaveLength(14)
  expect(copies[0]).toContain("2025-01-03")
  // Opening the oldest copy and asking it for its users shows that it is a working database with
  // its tables, not just a file with the right name.
  expect(new Database(join(dataFolder, "copies", copies[0]!)).prepare("SELECT count(*) FROM users").pluck().get()).toBe(
    0,
  )
  db.pragma("user_version = 999")
  db.close()
  await expect(createService({ dataFolder })).rejects.toThrow("newer version")

  const file = join(dataFolder, "plorin.db")
  // Overwrites bytes 12,288 to 49,151 and leaves the start of the file as it was, so it still
  // opens as a database and the damage shows only when its content is checked. The file has to be
  // at least 49,152 bytes long, as fill throws for an end beyond the buffer.
  writeFileSync(file, readFileSync(file).fill(7, 3 * 4096, 12 * 4096))
  const damaged = new Database(file)
  await expect(copyDatabase(damaged, dataFolder, Date.UTC(2026, 0))).rejects.toThrow("damaged")
  damaged.close()
  // A copy that fails must neither leave a file of its own nor push out an older one: the list is
  // the same as before.
  expect(readdirSync(join(dataFolder, "copies")).sort()).toEqual(copies)
  await expect(createService({ dataFolder })).rejects.toThrow("damaged")
  // SQLite takes an empty file for a new, empty database. Without a check of its own the service
  // would start with no accounts instead of refusing.
  writeFileSync(file, "")
  await expect(createService({ dataFolder })).rejects.toThrow("is gone")
  writeFileSync(file, "garbage".repeat(1000))
  await expect(createService({ dataFolder })).rejects.toThrow("not a database")
})

test("a service that ends doesn't finish the copy that it is making", async () => {
  const dataFolder = newFolder()
  const log: string[] = []
  const service = await createService({ dataFolder, log: message => log.push(message) })
  const db = new Database(join(dataFolder, "plorin.db"))
  // Fifty megabytes make the copy last long enough to be caught halfway.
  db.exec("CREATE TABLE large (data BLOB); INSERT INTO large VALUES (zeroblob(50e6))")
  db.close()
  // Not awaited, since the service has to be closed while this still runs.
  void service.runDailyJobs()
  const copies = () => readdirSync(join(dataFolder, "copies"))
  // Asks every millisecond, because the unfinished copy may be there only briefly. Until the
  // folder exists the listing throws, which waitFor takes as a reason to try again.
  await vi.waitFor(() => expect(copies()).toContain("unfinished"), { interval: 1 })
  await service.close()
  // Neither a whole nor a partial copy remains, and being interrupted by the end of the service
  // isn't logged as a failure.
  expect([copies(), log]).toEqual([[], []])
})

test("new copies stay after a clock that ran ahead, and the newest has the last name", async () => {
  const dataFolder = newFolder()
  await (await createService({ dataFolder })).close()
  const folder = join(dataFolder, "copies")
  mkdirSync(folder)
  writeFileSync(join(folder, "plorin-2035-01-01T00-00-00.db"), "of an older version")
  const db = new Database(join(dataFolder, "plorin.db"))
  // With the file already there, fourteen copies from 2035 and two from 2025 are more than the
  // fourteen that stay. Left are January 3 to 14 of 2035, which are twelve, and both of 2025.
  // These sort last although their dates are earlier, so the order of names has to follow the
  // order of making.
  for (let day = 1; day <= 14; day++) await copyDatabase(db, dataFolder, Date.UTC(2035, 0, day))
  for (let day = 1; day <= 2; day++) await copyDatabase(db, dataFolder, Date.UTC(2025, 0, day))
  db.close()
  const copies = readdirSync(folder).sort()
  expect([copies.length, copies[0], ...copies.slice(-2)]).toEqual(
    [14, "2035-01-03", "2025-01-01", "2025-01-02"].map(part =>
      typeof part === "string" ? expect.stringContaining(part) : part,
    ),
  )
})

test("a deleted account leaves no text behind, also when the service is killed meanwhile", async () => {
  const world = await TestService.start()
  const eve = await world.person("eve")
  const secret = "Xylophone"
  const projectid = id("a")
  await eve.plant("a")
  // The long name, 9,000 letters, is replaced by a short one in the next push. Text that was
  // overwritten can linger in a database file where no query finds it.
  await eve.push([["edit", { projectid, name: secret.repeat(1000) }]])
  await eve.push([
    ["edit", { projectid, name: secret }],
    ["share", { projectid }],
    [
      "add_shared_email",
      { projectid, shared_email: "bob@example.org", permission_level: 1, access_token: "InviteToken1" },
    ],
  ])
  const operation = { type: "edit", data: { projectid, name: secret }, client_timestamp: 60 }
  await eve.exchange([{ most_recent_operation_transaction_id: "None", operations: Array(20_001).fill(operation) }])
  await eve.post("/change_settings", { backup_to_dropbox: "yes" })
  // Searches the bytes of each file, so it also finds text that SQL no longer returns. The listing
  // has folders in it too, and reading one as a file would throw.
  const holding = () =>
    (readdirSync(world.folder, { recursive: true }) as string[]).filter(path => {
      const file = join(world.folder, path)
      return statSync(file).isFile() && readFileSync(file).includes(secret)
    })
  // The backup is written some time after the setting was answered, so the test waits for it.
  // Paths are relative to the world's folder, which makes their first part the name of a folder
  // such as backups.
  await vi.waitFor(() => expect(holding().map(path => path.split(sep)[0])).toContain("backups"))
  // Makes sure that the text really lay in several files. Otherwise the empty list after the
  // deletion would prove little.
  expect(holding().length).toBeGreaterThan(3)

  await eve.post("/api/delete_account")
  const link = /\/accounts\/delete\/\S+/.exec(world.mails().join())![0]
  expect((await eve.post(link)).status).toBe(200)
  expect(holding()).toEqual([])
  expect(world.mails()).toEqual([])

  await world.service.close()
  const db = new Database(join(world.folder, "plorin.db"))
  // Imitates a service killed after it noted what to remove and before it did so: the row is
  // there, and so is the folder. The next start has to finish the work.
  db.exec("INSERT INTO doomed_files VALUES ('backups/account-9')")
  db.close()
  mkdirSync(join(world.folder, "backups/account-9"), { recursive: true })
  writeFileSync(join(world.folder, "backups/account-9/plorin.json"), secret)
  await world.restart()
  await vi.waitFor(() => expect(holding()).toEqual([]))
  await world.close()
})

test("everything answered is there after a crash", async () => {
  const world = await TestService.start()
  const ann = await world.person("ann")
  await ann.plant("a")
  await ann.push([["edit", { projectid: id("a"), name: "kept" }]])
  // What a killed process leaves: the files as they are now, without any end.
  const copy = newFolder()
  // The write-ahead log goes along because changes already committed may stand only there. The
  // world is still open, as closing it would move them into the main file and hide what a crash
  // leaves.
  for (const name of ["plorin.db", "plorin.db-wal"]) {
    copyFileSync(join(world.folder, name), join(copy, name))
  }
  const again = new TestService()
  again.now = world.now
  await again.restart({ dataFolder: copy })
  const same = new Person(again, ann.email)
  // Uses the earlier cookie without logging in again, so the session must have survived the crash
  // as well.
  same.cookie = ann.cookie
  expect((await same.load()).main.rootProjectChildren).toMatchObject([{ nm: "kept" }])
  await again.close()
  await world.close()
})

test("a push that finds the disk full is kept by its page, and runs once there is room", async () => {
  const pragma = vi.spyOn(Database.prototype, "pragma")
  const world = await TestService.start()
  const db = pragma.mock.contexts.at(-1) as Database.Database
  pragma.mockRestore()
  const ann = await world.person("ann")
  await ann.plant("a")
  const tree = ann.tree([["edit", { projectid: id("a"), name: "x".repeat(100_000) }]])
  const fields = { push_poll_id: "same", is_redo: "true" }
  // SQLite doesn't go below the present size, so the limit of one page means that the file can't
  // grow. What is stored can still be read, but a name of 100,000 letters finds no room.
  db.pragma("max_page_count = 1")
  // Each try has the same poll id, as when a page repeats a push that got no answer. The failure
  // has to be a 500, not a result with an error in it.
  for (let time = 0; time < 6; time++) await expect(ann.exchange([tree], fields)).rejects.toThrow("500")
  expect(world.log.at(-1)).toContain("The disk is full.")
  world.now += 2 * 86_400_000
  expect(await ann.outline()).toBe("a")

  db.pragma("max_page_count = 1000000")
  // The same push under the same id now runs, so the six failures weren't remembered as its
  // answer.
  expect((await ann.exchange([tree], fields)).results[0]).not.toHaveProperty("error")
  expect((await ann.load()).main.rootProjectChildren[0]!.nm).toHaveLength(100_000)
  await world.close()
})

test.each([
  { name: "", clock: 0 },
  { name: ", also when the clock is set back", clock: -86_400_000 },
])("after a copy was put in the database's place, pages that saw more take a fresh outline$name", async ({ clock }) => {
  const world = await TestService.start()
  const ann = await world.person("ann")
  await ann.plant("a b")
  const other = await ann.secondPage()
  const rename = (name: string, to: string): [string, object] => ["edit", { projectid: id(name), name: to }]
  const file = join(world.folder, "plorin.db")
  const db = new Database(file)
  await copyDatabase(db, world.folder, world.now)
  db.close()
  // Comes after the copy was made, so the other page has seen a transaction that the copy lacks.
  // Once the copy is in place, the item is named a again, not lost.
  await other.push([rename("a", "lost")])
  const copies = join(world.folder, "copies")
  const copy = join(copies, readdirSync(copies)[0]!)
  // The second time, the other page stands at a transaction that followed the first one.
  for (const name of ["b", "c"]) {
    // The file may be replaced only while no service has it open. The clock moves in each round,
    // so the second case ends two days back.
    await world.service.close()
    copyFileSync(copy, file)
    world.now += clock
    await world.restart()

    // The log grows past the place where the other page stands.
    await ann.load()
    // The last of the three renames decides what the other page loads: b in the first round and c
    // in the second. This page has just loaded, so it isn't told to refresh.
    for (const to of ["1", "2", name])
      expect((await ann.push([rename("b", to)])).result).not.toHaveProperty("need_refreshed_project_tree")
    expect((await other.push([])).result.need_refreshed_project_tree).toBe(true)
    expect((await other.load()).main.rootProjectChildren).toMatchObject([{ nm: "a" }, { nm: name }])
    expect((await other.push([])).result).not.toHaveProperty("need_refreshed_project_tree")
  }
  await world.close()
})

test("serves requests and signals at a port, and the page to browsers", async () => {
  const pageFolder = newFolder()
  writeFileSync(join(pageFolder, "index.html"), "<title>Plorin</title>")
  // With port 0 the system picks a free port, so the address is known only from the started
  // service.
  const service = await startService({ port: 0, dataFolder: newFolder(), pageFolder, passwordCost: 4 })
  const { address } = service
  const post = (path: string, form: Record<string, string>, headers = {}) =>
    fetch(address + path, { method: "POST", body: new URLSearchParams(form), headers })

  expect(await (await fetch(address)).text()).toContain("Plorin")
  expect(await (await fetch(`${address}/global-settings.js`)).text()).toContain(`"PUBLIC_URL": "${address}"`)
  expect((await fetch(`${address}/login/?next=x`, { redirect: "manual" })).headers.get("location")).toBe("/?next=x")
  // The slashes are encoded because fetch would otherwise resolve the dots itself and ask for a
  // harmless path.
  expect((await fetch(`${address}/..%2f..%2fetc/passwd`)).status).toBe(404)

  await post("/api/auth", { email: "ann@example.org", allowSignup: "true" })
  const response = await post("/api/auth", { email: "ann@example.org", password })
  const cookie = response.headers.get("set-cookie")!.split(";")[0]!
  expect(response.headers.get("set-cookie")).toContain("HttpOnly; SameSite=Lax")
  const socket = new WebSocket(`${address.replace("http", "ws")}/ws/signal/unknown/`, { headers: { cookie } })
  // Listens before the subscription is sent, so that no signal can arrive unheard.
  const heard = new Promise(resolve => socket.on("message", data => resolve(JSON.parse(String(data)))))
  await new Promise(resolve => socket.on("open", resolve))
  socket.send(JSON.stringify({ type: "do.subscribe", channels: [{ type: "ACCOUNT_UPDATE" }] }))
  const headers = { cookie, "x-requested-with": "XMLHttpRequest" }
  const outline = await fetch(`${address}/get_initialization_data`, { headers })
  expect([outline.status, outline.headers.get("cache-control")]).toEqual([200, "no-store"])
  // Signals have no reply: asking until one comes tells that the subscription has arrived.
  const asking = setInterval(() => post("/change_name", { name: "Ann" }, headers).catch(() => undefined), 20)
  expect(await heard).toMatchObject({ channel: { type: "ACCOUNT_UPDATE" } })
  clearInterval(asking)

  // Any page on this machine can ask for these. None may end the process.
  const upgrade = (path: string) =>
    `GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`
  // A socket that emits an error without a listener throws, which would end the test run instead
  // of the connection.
  const line = () => connect(service.port, "localhost").on("error", () => undefined)
  const refused = line()
  // Two slashes alone can't be resolved to a URL: the parser throws. The service has to answer
  // with 404 all the same.
  refused.write(upgrade("//"))
  expect(String((await once(refused, "data"))[0])).toContain("404")
  // A reset can arrive at different moments of the upgrade, so it is tried fifty times.
  for (let time = 0; time < 50; time++) {
    const broken = line()
    await once(broken, "connect")
    broken.write(upgrade("/ws/signal/a/"))
    broken.resetAndDestroy()
  }
  expect((await fetch(`${address}/ping`)).status).toBe(200)
  await service.close()
})

test.each(["127.0.0.1", "::1"])("a service that ends still answers what has begun to come by %s", async host => {
  const service = await startService({ port: 0, dataFolder: newFolder(), passwordCost: 4 })
  const body = "email=ann@example.org&allowSignup=true"
  const line = connect(service.port, host)
  line.write(`POST /api/auth HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\nExpect: 100-continue\r\n`)
  line.write(`Content-Type: application/x-www-form-urlencoded\r\nContent-Length: ${body.length}\r\n\r\n`)
  // The service answers the Expect header with an interim reply before the body is sent. Waiting
  // for it makes sure that the request has begun when the service is told to close.
  await once(line, "data")
  const closed = service.close()
  // Gives the closing service a tenth of a second to cut the line, if it would. Waiting for the
  // end alone could hang, since the body is sent only afterwards.
  await Promise.race([closed, setTimeout(100)])
  line.write(body)
  expect((await line.toArray()).join("")).toContain(`{"authType":"password"}`)
  await closed
})

test("a daily job runs once a day, also across a restart, and again after it failed", async () => {
  const world = await TestService.start()
  const folder = join(world.folder, "copies")
  // A file where the folder should be makes the copy fail.
  writeFileSync(folder, "in the way")
  await world.service.runDailyJobs()
  expect(world.log.join()).toContain("The daily copy failed")
  rmSync(folder)
  // An hour after the failure the job runs and makes the first copy, another hour later it doesn't
  // run, and a day after that it makes the second. The restart in each round means that the last
  // run can't be remembered in memory alone.
  for (const [hours, copies] of [
    [1, 1],
    [1, 1],
    [24, 2],
  ] as const) {
    world.now += hours * 3_600_000
    await world.restart()
    await world.service.runDailyJobs()
    expect(readdirSync(folder)).toHaveLength(copies)
  }
  await world.close()
})

test("a database of the first version keeps its followers, its log and the links that it has mailed", async () => {
  const world = new TestService()
  const db = new Database(join(world.folder, "plorin.db"))
  // Only the first schema step is run and the version is set to 1, so the start below has to take
  // the remaining steps with these rows in place.
  db.exec(`${schemaSteps[0]}
    PRAGMA user_version = 1;
    INSERT INTO users (id, email, joined) VALUES (1, 'ann@example.org', 0), (2, 'bob@example.org', 0);
    INSERT INTO documents (owner) VALUES (1), (2);
    INSERT INTO items (document, id, parent, place, record, lm) VALUES (1, '${id("a")}', 'None', 0, '{"id":"${id("a")}"}', 0);
    INSERT INTO shares (id, document, item, is_open, link_on, link_level, link_token) VALUES ('S', 1, '${id("a")}', 1, 1, 1, 'T');
    INSERT INTO link_followers VALUES ('S', 2);
    INSERT INTO invitations (share, email, token, level, number) VALUES ('S', 'work@example.org', 'Mailed', 1, 0);
    INSERT INTO transactions VALUES (2, 7, '{"id":7}', 0, 0, 2, 'page', 'push/', 0), (2, 9, '{"id":9}', 0, 0, 2, 'page', NULL, 0);
    INSERT INTO sessions (token_hash, user, used, pending) VALUES ('${hashOf("bob")}', 2, ${world.now}, 0)`)
  db.close()
  await world.restart()
  const bob = new Person(world, "bob@example.org")
  // The database holds only the hash of this token, which is why the row above was filled by
  // hashOf with the same word.
  bob.cookie = "plorin_session=bob"
  expect((await bob.push([])).transactions).toEqual([{ id: 7 }, { id: 9 }])
  expect((await bob.post("/get-auxiliary-tree-info/", { share_id: "S" })).status).toBe(200)
  expect(await (await bob.post("/get-share-id/", { access_token: "Mailed" })).json()).toEqual({ share_id: "S" })
  await world.close()
})
