/*
 * Tries out claims on names over real sockets: mostly with holder and claimant both in this
 * process, once with a holder in a child process that gets killed. The last test is about
 * end-with-parent.mjs instead, which ends a program when the channel to its parent closes. Tests
 * release what they claim, since a claim otherwise lasts as long as the process.
 */
import { spawn } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, type Stats, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { claim } from "./instance.mjs"

// The real functions stay in place and are only made replaceable, so one test can change a single
// statSync call.
vi.mock("node:fs", { spy: true })

/**
 * Claims hold for the whole machine, so the process id keeps parallel runs apart and the counter
 * the tests within one.
 */
let names = 0
const newName = () => `test ${process.pid} ${names++}`

test("the holder of a name answers those who claim it later", async () => {
  const name = newName()
  const heard: unknown[] = []
  const { release } = await claim(name, "first", message => heard.push(message))
  // The answer is what push returns, the new length, so 1 for the first message. The line break
  // inside the message is escaped by JSON and can't be taken for the message's end.
  expect(await claim(name, { args: ["a\nb"] }, () => "second")).toEqual({ answer: 1 })
  expect(heard).toEqual([{ args: ["a\nb"] }])
  release?.()
})

test("a message that the holder can't read ends neither it nor its claim", async () => {
  const name = newName()
  let asked = 0
  // The first call sees 0 and throws, so the holder drops the connection without a reply. The
  // claimant takes that for no answer, finds the name still in use and asks again; now the count
  // is 1 and it hears "held".
  const { release } = await claim(name, "first", () => (asked++ ? "held" : JSON.parse("{")))
  expect(await claim(name, "second", () => undefined)).toEqual({ answer: "held" })
  release?.()
})

test("who gets no answer waits until the holder lets go", async () => {
  const name = newName()
  const { release } = await claim(name, "first", () => undefined)
  let taken = false
  const next = claim(name, "second", () => undefined).then(claimed => {
    taken = true
    return claimed
  })
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(taken).toBe(false)
  // Letting go also closes the connections of those who wait, which is what makes the second claim
  // try again.
  release?.()
  const claimed = await next
  expect(claimed.release).toBeTypeOf("function")
  claimed.release?.()
})

test("a name whose holder was killed is free", async () => {
  const name = newName()
  // A claim doesn't keep its process running, so the interval has to. "held" is printed only once
  // the name is taken.
  const code = `import { claim } from ${JSON.stringify(new URL("instance.mjs", import.meta.url).href)}
    await claim(${JSON.stringify(name)}, 0, () => 1)
    console.log("held")
    setInterval(() => {}, 1000)`
  const holder = spawn(process.execPath, ["--input-type=module", "--eval", code], {
    stdio: ["ignore", "pipe", "inherit"],
  })
  await new Promise(resolve => holder.stdout.once("data", resolve))
  const ended = new Promise(resolve => holder.once("exit", resolve))
  // No exit handler runs after SIGKILL, so where the name is a file, it stays behind and the next
  // claim must clear it away.
  holder.kill("SIGKILL")
  await ended
  const { release } = await claim(name, "next", () => 1)
  expect(release).toBeTypeOf("function")
  release?.()
})

test("containers that share the machine's network don't take each other's folder for the same one", async () => {
  const name = newName()
  const { release } = await claim(name, "first", () => "held")
  // On Linux the address contains the device and inode of the root folder. The inner statSync runs
  // before the replacement is set, so the changed inode goes to the next claim.
  vi.mocked(statSync).mockReturnValueOnce({ ...statSync("/"), ino: 1 } as Stats)
  const other = await claim(name, "second", () => undefined)
  expect(other.release).toBeTypeOf("function")
  other.release?.()
  release?.()
})

test("on a Mac, which clears its temporary folder and where root may have made ~/.cache, a name stays held", async () => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-mac-"))
  const { platform } = process
  // The platform is looked up at each claim, so this leads to the branch that puts the socket into
  // the home folder, here the one in HOME.
  Object.defineProperty(process, "platform", { value: "darwin" })
  vi.stubEnv("HOME", join(folder, "home"))
  vi.stubEnv("TMPDIR", join(folder, "temporary"))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    Object.defineProperty(process, "platform", { value: platform })
    rmSync(folder, { recursive: true })
  })
  for (const name of ["home", "temporary"]) mkdirSync(join(folder, name))
  writeFileSync(join(folder, "home", ".cache"), "Nothing can be made in here.")
  const name = newName()
  const { release } = await claim(name, "first", () => "held")
  rmSync(join(folder, "temporary"), { recursive: true })
  expect(await claim(name, "second", () => undefined)).toEqual({ answer: "held" })
  release?.()
})

test("a program that ignores signals ends with the command that started it", async () => {
  const endWithParent = new URL("end-with-parent.mjs?SIGKILL", import.meta.url).href
  const code = "process.on('SIGTERM', () => {}); console.log('ready'); setInterval(() => {}, 1000)"
  const program = spawn(process.execPath, ["--import", endWithParent, "--eval", code], {
    stdio: ["ignore", "pipe", "inherit", "ipc"],
  })
  // By now the SIGTERM handler is in place, so the default signal would no longer end the program;
  // the query asks for SIGKILL.
  await new Promise(resolve => program.stdout!.once("data", resolve))
  const ended = new Promise(resolve => program.once("exit", (_code, signal) => resolve(signal)))
  // The program sees the same as when its parent ends: the channel closes.
  program.disconnect()
  expect(await ended).toBe("SIGKILL")
})
