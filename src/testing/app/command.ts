import { type ChildProcess, spawn, spawnSync } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { chromium, type Page } from "playwright"
import { expect, vi } from "vitest"

export const root = join(import.meta.dirname, "../../..")
export const READY_LINE = /^Plorin is running at (http:\/\/localhost:\d+)\/\n$/

export interface Start {
  child: ChildProcess
  out: string
  errors: string
  code: Promise<number | null>
}

/** A data folder, and the commands that were started on it. */
export class Installation {
  readonly data = mkdtempSync(join(tmpdir(), "plorin-command-"))
  private readonly running: Start[] = []

  /** Runs a command that starts Plorin, on a free port and with a window that needs no screen. */
  start(program: string, args: string[], env: Record<string, string> = {}): Start {
    const child = spawn(program, args, {
      cwd: root,
      env: {
        ...process.env,
        // The command notes what it has built, so it must not build into the tests' own folder.
        PLORIN_DIST: undefined,
        PLORIN_DATA: this.data,
        PLORIN_PORT: "0",
        PLORIN_SHELL: "chromium",
        PLORIN_CHROMIUM_FLAGS: "--headless=new --remote-debugging-port=0",
        ...env,
      },
    })
    const started: Start = { child, out: "", errors: "", code: new Promise(resolve => child.once("exit", resolve)) }
    child.stdout.on("data", part => {
      started.out += part
    })
    child.stderr.on("data", part => {
      started.errors += part
    })
    this.running.push(started)
    return started
  }

  /** The page of the window that is open on this folder. */
  async window(): Promise<Page> {
    const [port] = readFileSync(join(this.data, "window", "profile", "DevToolsActivePort"), "utf8").split("\n")
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = browser.contexts()[0]?.pages()[0]
    if (!page) throw new Error("There is no window")
    await page.waitForFunction(() => "apphooks" in globalThis)
    return page
  }

  async remove(): Promise<void> {
    for (const { child } of this.running) if (child.exitCode === null && !child.signalCode) interrupt(child)
    await Promise.all(this.running.map(({ code }) => code))
    rmSync(this.data, { recursive: true, force: true, maxRetries: 20 })
  }
}

/** npm runs the command in a shell, which passes no signal on. */
function interrupt(child: ChildProcess) {
  const childOf = (pid?: number) => Number.parseInt(spawnSync("pgrep", ["-P", `${pid}`]).stdout.toString(), 10)
  const shell = child.spawnfile === "npm" && childOf(child.pid)
  const isShell = shell && spawnSync("ps", ["-o", "comm=", "-p", `${shell}`]).stdout.includes("sh")
  const command = isShell && childOf(shell)
  if (command) process.kill(command, "SIGINT")
  else child.kill("SIGINT")
}

/** Waits for the ready line, which may follow a build, and gives the service's address. */
export async function addressOf(started: Start): Promise<string> {
  await vi.waitUntil(() => started.out.includes("\n") || started.child.exitCode !== null, { timeout: 180_000 })
  expect(started.out, started.errors).toMatch(READY_LINE)
  return READY_LINE.exec(started.out)![1]!
}

/** From the log-in screen into the new account's outline. */
export async function signUpByForm(page: Page, email: string): Promise<void> {
  await page.click("text=Sign up")
  await page.fill("input[name=email]", email)
  await page.keyboard.press("Enter")
  await page.fill("input[name=password]", "correct horse")
  await page.keyboard.press("Enter")
  await page.waitForFunction(() => document.activeElement?.matches(".page .content"))
}
