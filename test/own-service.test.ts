import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { type AddressInfo, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { claimDataFolder, readSettings } from "../scripts/settings.mjs"
import { ownServiceLauncher, type PackagedApp } from "../src/host/own-service-launcher"
import type { Shell } from "../src/host/shell"
import { openDataFolder } from "../src/service/storage/data-folder"
import { built } from "../src/testing/app/build"

let data: string
/**
 * One entry for each launch of the current test. A test may have called the same step itself, so
 * last() has to bear a second call.
 */
let quits: (() => Promise<void>)[]

beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), "plorin-own-service-"))
  quits = []
})
afterEach(async () => {
  // The services have to be gone before the folder is removed, because they keep the database in
  // it open.
  await Promise.all(quits.map(quit => quit()))
  rmSync(data, { recursive: true, force: true, maxRetries: 20 })
})

/** Gives a child of Node the line that a utility process has. */
const parentPort = `data:text/javascript,process.parentPort = {
  postMessage: message => process.send(message),
  on: (event, listener) => process.on(event, listener),
}`

/** Launches the packaged app, with the built service in a real process and a window that only takes notes. */
function launch(env: Record<string, string> = {}, args: string[] = [], patienceMs?: number) {
  const seen = {
    services: [] as ChildProcess[],
    window: undefined as NodeJS.ProcessEnv | undefined,
    launches: [] as string[][],
    told: [] as string[],
    exitCode: undefined as number | undefined,
  }
  // Set by onQuit while the launcher runs. The push to quits below reads it without waiting, so
  // the launcher must register its steps before it first awaits anything.
  let steps!: Parameters<PackagedApp["onQuit"]>[0]
  const app: PackagedApp = {
    pauseMs: 10,
    patienceMs,
    // Later spreads win: what the launcher passes in own overrides the test's env, which overrides
    // the environment of the test run.
    run(own) {
      const child = spawn(process.execPath, ["--import", parentPort, built("node/service.js")], {
        env: { ...process.env, ...env, ...own },
        stdio: ["ignore", "ignore", "ignore", "ipc"],
      })
      seen.services.push(child)
      return {
        report: once(child, "message").then(([report]) => report),
        exitCode: once(child, "exit").then(([code]) => code),
        // With a callback, Node hands a failed send to it. Without one, a child that is already
        // gone would raise an error event, which nobody listens for here.
        askToEnd: () => child.send("end", () => {}),
        kill: () => child.kill("SIGKILL"),
      }
    },
    onQuit: given => (steps = given),
    exit: code => (seen.exitCode = code),
  }
  // The mock's return value keeps the exit codes as they were at the moment of the call. A process
  // that still runs has null there.
  const relaunch = vi.fn(() => seen.services.map(service => service.exitCode))
  const tell = async (sentence: string) => void seen.told.push(sentence)
  let hostShell!: Shell
  // Port 0 lets the system choose a free port, so that tests don't collide. The test's env comes
  // last and can replace both settings.
  const done = ownServiceLauncher(app, readSettings({ PLORIN_DATA: data, PLORIN_PORT: "0", ...env }))(
    { args, ready: async () => {}, tell, relaunch } as Partial<Shell> as Shell,
    async (shell, windowEnv) => {
      hostShell = shell
      seen.window = windowEnv
      return { secondLaunch: args => seen.launches.push(args), stop: async () => {}, logError() {} }
    },
  )
  // Registered before done is awaited, so that a launch that fails or is left half started is
  // ended too.
  quits.push(steps.last)
  return Object.assign(seen, { done, quit: steps, relaunch, askToRelaunch: () => hostShell.relaunch() })
}

async function running(...given: Parameters<typeof launch>) {
  const app = launch(...given)
  await app.done
  expect(app.told).toEqual([])
  return app
}

/**
 * Asks at the address the window was given at its start. A refused connection counts as false, so
 * that it can be polled.
 */
const answers = (app: ReturnType<typeof launch>) =>
  fetch(app.window!.PLORIN_SERVICE!).then(
    answer => answer.ok,
    () => false,
  )

/** Listens as another program would. */
async function occupy(port: number) {
  const server = createServer().listen(port, "localhost")
  onTestFinished(() => void server.close())
  await once(server, "listening")
  return server
}

test("the window opens on a service that answers, which outlasts it and then closes its database", async () => {
  const app = await running({ PLORIN_ADDRESS: "https://notes.example.org/" })
  expect(app.window).toMatchObject({ PLORIN_DATA: data, PLORIN_ADDRESS: "https://notes.example.org" })
  // The address reaches the window through the environment handed to it, and the test's own
  // process stays as it was.
  expect(process.env.PLORIN_SERVICE).toBeUndefined()

  app.quit.begins()
  // begins() alone must leave the service up, since the window may still have something to save.
  // last() is what ends it.
  expect(await answers(app)).toBe(true)
  await app.quit.last()
  expect(app.services.map(service => service.exitCode)).toEqual([0])
  // SQLite removes the -wal file when the last connection closes properly, so its absence shows
  // that the service closed its database before it ended.
  expect(["plorin.db", "plorin.db-wal"].map(name => existsSync(join(data, name)))).toEqual([true, false])
})

test("with a service elsewhere none is started", async () => {
  const app = await running({ PLORIN_SERVICE: "https://notes.example.org" })
  expect(app.services).toEqual([])
  expect(app.window?.PLORIN_SERVICE).toBe("https://notes.example.org")
})

test("later launches hand over their links, also before there is a window", async () => {
  // Not awaited, so that the second launch comes while the first is still starting. Its link has
  // to be kept until there is a window to take it.
  const first = launch()
  const early = await running({}, ["plorin://early"])
  await first.done
  const late = await running({}, ["plorin://late"])
  expect(first.launches).toEqual([["plorin://early"], ["plorin://late"]])
  for (const other of [early, late]) expect(other).toMatchObject({ services: [], window: undefined, exitCode: 0 })
})

test("a new version that starts while the old one quits is not handed over to it", async () => {
  const old = await running()
  old.quit.begins()
  const answer = claimDataFolder(data, ["new"], () => undefined)
  const waited = new Promise(resolve => setTimeout(resolve, 300, "waits"))
  // The claim must still be pending after 300 ms. Had the old app answered it, the race would give
  // that answer and the link "new" would be in old.launches.
  expect(await Promise.race([answer, waited])).toBe("waits")
  expect(old.launches).toEqual([])
})

test("a relaunch waits until the service is gone", async () => {
  const app = await running()
  app.askToRelaunch()
  // One service that ended with 0 gives [0]. A relaunch that came too early would have returned
  // [null].
  await expect.poll(() => app.relaunch).toHaveReturnedWith([0])
})

test("quitting while the service starts opens no window and leaves no service", async () => {
  const app = launch()
  // Polls each millisecond to quit right after the process was spawned, before it has reported
  // that it is ready.
  await vi.waitFor(() => expect(app.services).toHaveLength(1), { interval: 1 })
  await app.quit.last()
  await app.done
  expect(app).toMatchObject({ window: undefined, told: [], services: [{ exitCode: 0 }] })
})

test("a service that hangs is killed", async () => {
  const app = await running({}, [], 50)
  // A stopped process can't read the request to end, so after the patience of 50 ms only SIGKILL
  // is left, which works on stopped processes too.
  app.services[0]!.kill("SIGSTOP")
  await app.quit.last()
  expect(app.services[0]!.signalCode).toBe("SIGKILL")
})

test("a service that dies, or whose database is replaced, starts again at its address", async () => {
  const app = await running()
  app.services[0]!.kill("SIGKILL")
  await once(app.services[0]!, "exit")
  // The window keeps the address from its start, so an answer here means that the new process took
  // the same port again.
  await expect.poll(() => answers(app)).toBe(true)
  // Windows lets nobody replace an open file.
  if (process.platform !== "win32") {
    // Made inside the data folder so that both lie on one file system, as a rename can't cross
    // from one to another.
    const other = mkdtempSync(join(data, "other-"))
    await (await openDataFolder(other)).close()
    renameSync(join(other, "plorin.db"), join(data, "plorin.db"))
    // The test sends this second process no signal: it has to end because the file under it was
    // replaced.
    await once(app.services[1]!, "exit")
    await expect.poll(() => answers(app)).toBe(true)
  }
  expect(app.told).toEqual([])
})

test("while it can't start again, the user is told once and the window stays", async () => {
  const app = await running()
  app.services[0]!.kill("SIGKILL")
  await once(app.services[0]!, "exit")
  // The port becomes free only with the exit awaited above. Holding it makes every new start fail.
  const other = await occupy(Number(new URL(app.window!.PLORIN_SERVICE!).port))
  // Each start of a process has the whole time for itself.
  for (const started of [1, 2, 3]) await expect.poll(() => app.services.length).toBeGreaterThan(started)
  other.close()
  await expect.poll(() => answers(app)).toBe(true)
  // At least four processes were started by now, the first and three more, yet there is one
  // message and the app has not exited.
  expect(app).toMatchObject({ told: [expect.stringMatching(/^Port \d+ is taken/)], exitCode: undefined })
})

// Each cause sets up its obstacle before the launch. It may return variables for the environment,
// or nothing.
test.each<{ name: string; says: RegExp; cause(): Promise<unknown> }>([
  {
    name: "a busy port",
    says: /^Port \d+ is in use by another program/,
    // Takes a free port first and then names that same port in the settings, so that the two
    // surely collide.
    cause: async () => ({ PLORIN_PORT: String(((await occupy(0)).address() as AddressInfo).port) }),
  },
  {
    name: "a Plorin without a window",
    says: /^Plorin already runs, without a window: open http:\/\/a\/ in a browser/,
    cause: async () => onTestFinished((await claimDataFolder(data, [], () => ({ address: "http://a/" }))).release!),
  },
  {
    name: "another service on the folder",
    says: /^Another Plorin service is already using the folder/,
    cause: async () => onTestFinished((await openDataFolder(data)).close),
  },
  {
    name: "a damaged database",
    says: /^The database is damaged/,
    cause: async () => writeFileSync(join(data, "plorin.db"), "no database".repeat(100)),
  },
  {
    name: "a wrong mail server",
    says: /^PLORIN_SMTP must begin with smtp:/,
    cause: async () => ({ PLORIN_SMTP: "mail.example.org" }),
  },
  {
    name: "SQLite that can't be loaded",
    says: /^Plorin's service can't start: [^\n]*$/,
    // The option makes Node refuse native addons, and SQLite's binding is one. The child inherits
    // it through its environment.
    cause: async () => ({ NODE_OPTIONS: "--no-addons" }),
  },
  {
    name: "a service that ends without a word",
    says: /^Plorin's service ended while it started, with the code 3/,
    // The import runs before the service's own code, so the process exits with 3 without having
    // sent a report.
    cause: async () => ({ NODE_OPTIONS: "--import=data:text/javascript,process.exit(3)" }),
  },
])("$name: one message, no window, no service", async ({ says, cause }) => {
  // Spreading the undefined of a cause that returns nothing adds no variables.
  const app = launch({ ...((await cause()) as object) })
  await app.done
  expect(app).toMatchObject({ told: [expect.stringMatching(says)], window: undefined, exitCode: 1 })
  // An exit code of null would mean a process that still runs or that was killed by a signal.
  // Neither may be left.
  expect(app.services.filter(service => service.exitCode === null)).toEqual([])
})
