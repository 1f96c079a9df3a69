import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { type CDPSession, chromium, type Page } from "playwright"
import { findChromium } from "../scripts/find-chromium.mjs"
import { startService } from "../src/service"
import { expansionOf, makeOutline } from "./outline"
import { startFloor } from "./floor"
import { median, printTable, type Sample } from "./table"

declare const floor: {
  start(rows: number): Promise<void>
  edit(id: string): void
  enter(id: string): string
  indent(id: string): void
  collapse(id: string): void
  expand(id: string, rows: number): void
  zoom(id: string, rows: number): void
  append(ids: string[]): void
}

const quiet = ["--disable-quic", "--disable-background-networking", "--disable-component-update", "--disable-sync"]
const password = "correct horse battery"

/** Measures the real page with an outline of any size, beside the floor in the same browser. */
export async function benchPage(size: number, runs: number): Promise<void> {
  const dataFolder = mkdtempSync(join(tmpdir(), "plorin-bench-"))
  const service = await startService({ port: 0, dataFolder, pageFolder: resolve("dist/page"), passwordCost: 4 })
  const browser = await chromium.launch({ executablePath: findChromium()!, args: quiet })
  try {
    const context = await browser.newContext({ viewport: { width: 1100, height: 900 }, reducedMotion: "reduce" })
    const email = "bench@example.org"
    const outline = makeOutline(size)
    await fill(service.address, email, outline)
    await context.request.post(`${service.address}/api/auth`, {
      form: { email, password, code: "" },
      headers: { origin: service.address, "x-requested-with": "XMLHttpRequest" },
    })

    // The first start loads the outline from the service and keeps it; those that are measured read what was kept.
    const first = await context.newPage()
    await first.goto(service.address)
    await first.waitForSelector(".page .children .content", { timeout: 120_000 })
    await first.waitForTimeout(3000)
    await first.close()

    const samples: Sample[] = []
    for (const rows of [100, 1000]) samples.push(...(await measure(context, service.address, rows, runs)))
    printTable(`The page with ${size.toLocaleString("en")} items: main thread time`, samples)
  } finally {
    await browser.close()
    await service.close()
    rmSync(dataFolder, { recursive: true, force: true })
  }
}

export async function fill(address: string, email: string, outline: ReturnType<typeof makeOutline>): Promise<void> {
  let cookie = ""
  const request = async (path: string, form?: Record<string, string>) => {
    const response = await fetch(address + path, {
      method: form ? "POST" : "GET",
      ...(form && { body: new URLSearchParams(form) }),
      headers: { cookie, origin: address, "x-requested-with": "XMLHttpRequest" },
    })
    cookie = response.headers.get("set-cookie")?.split(";")[0] ?? cookie
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`)
    return response
  }
  await request("/api/auth", { email, allowSignup: "true" })
  await request("/api/auth", { email, password, code: "" })
  const client = (await request("/get_initialization_data")).headers.get("plclientid")!
  let base = "None"
  for (let from = 0; from < outline.length; from++) {
    const operations = chunks(outline[from]!, from)
    for (const operation of operations) {
      const reply = await request("/push_and_poll", {
        client_id: client,
        client_version: "21",
        push_poll_id: Math.random().toString(36).slice(2, 10).padEnd(8, "0"),
        push_poll_data: JSON.stringify([
          {
            most_recent_operation_transaction_id: base,
            operations: [{ type: "bulk_create", data: operation, client_timestamp: 60, undo_data: {} }],
            ...(from === 0 && operation === operations[0] && { project_expansions_delta: expansionOf(outline) }),
          },
        ]),
      })
      base = ((await reply.json()) as any).results[0].new_most_recent_operation_transaction_id
    }
  }
}

/** One push for each child of a top-level item, so that no request grows too large. */
function chunks(item: ReturnType<typeof makeOutline>[number], priority: number) {
  const children = item.ch ?? []
  return [
    { parentid: "None", starting_priority: priority + 1, project_trees: JSON.stringify([{ ...item, ch: [] }]) },
    ...children.map((child, index) => ({
      parentid: item.id,
      starting_priority: index,
      project_trees: JSON.stringify([child]),
    })),
  ]
}

type Context = Awaited<ReturnType<Awaited<ReturnType<typeof chromium.launch>>["newContext"]>>

async function measure(context: Context, address: string, rows: number, runs: number): Promise<Sample[]> {
  const real = await open(context, address)
  await real.page.waitForSelector(".page .children .content", { timeout: 120_000 })
  await real.page.waitForTimeout(1500)
  await scrollUntilDrawn(real.page, rows)
  const drawn = await real.page.locator(".page .project").count()
  // A row in the middle of the window, with a sibling above and no children of its own.
  const target = await real.page.evaluate(() => {
    const candidates = [...document.querySelectorAll<HTMLElement>(".page .project.task")].filter(row => {
      const { top } = row.getBoundingClientRect()
      return top > 300 && top < 700 && row.previousElementSibling?.classList.contains("task")
    })
    return candidates[0]!.getAttribute("projectid")!
  })

  await context.route("**/floor", route => route.fulfill({ contentType: "text/html", body: "<!doctype html><body>" }))
  const bare = await open(context, `${address}/floor`)
  await bare.page.evaluate(`(${startFloor})()`)
  await bare.page.evaluate(count => floor.start(count), drawn)
  await bare.page.evaluate(id => document.getElementById(id)!.scrollIntoView({ block: "center" }), target)

  const samples: Sample[] = []
  const add = (name: string, most: number, mine: number[], theirs: number[]) =>
    samples.push({ name: `${name}, ${drawn} rows`, most, runs: mine, floor: theirs })

  await real.page.bringToFront()
  const content = `.project[projectid="${target}"] > .name > .content`
  await real.page.click(content)
  const letter = await real.cost(runs, () => real.page.keyboard.press("a"))
  await real.page.waitForTimeout(800)
  const enter = await real.cost(runs / 4, () => real.page.keyboard.press("Enter"), "Control+z")
  const tab = await real.cost(runs / 4, () => real.page.keyboard.press("Tab"), "Shift+Tab")

  await bare.page.bringToFront()
  await bare.page.evaluate(id => floor.edit(id), target)
  const bareLetter = await bare.cost(runs, () => bare.page.keyboard.press("a"))
  const bareEnter = await bare.cost(runs / 4, () => bare.page.evaluate(id => floor.enter(id), target))
  const bareTab = await bare.cost(runs / 4, async () => {
    const created = await bare.page.evaluate(id => floor.enter(id), target)
    await bare.page.evaluate(id => floor.indent(id), created)
  })
  add("a letter", 1.5, letter, bareLetter)
  add("Enter", 2.5, enter, bareEnter)
  add("Tab", 2.5, tab, bareTab)
  await real.page.close()
  await bare.page.close()
  return samples
}

async function scrollUntilDrawn(page: Page, rows: number) {
  for (let tries = 0; tries < 400; tries++) {
    if ((await page.locator(".page .project").count()) >= rows) return
    await page.evaluate(() => window.scrollBy(0, 600))
    await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
  }
}

async function open(context: Context, address: string) {
  const page = await context.newPage()
  await page.goto(address)
  const cdp = await context.newCDPSession(page)
  await cdp.send("Performance.enable")
  /** Main thread time of an action, the cost of measuring taken off. */
  const cost = async (runs: number, action: () => Promise<unknown>, undo?: string) => {
    const idle: number[] = []
    for (let run = 0; run < 15; run++) idle.push(await busyTime(page, cdp, async () => {}))
    const times: number[] = []
    for (let run = 0; run < runs; run++) {
      times.push(Math.max(0.01, (await busyTime(page, cdp, action)) - median(idle)))
      if (undo) await page.keyboard.press(undo)
      await page.waitForTimeout(undo ? 30 : 5)
    }
    return times
  }
  return { page, cost }
}

async function busyTime(page: Page, cdp: CDPSession, action: () => Promise<unknown>): Promise<number> {
  const read = async () => {
    const { metrics } = await cdp.send("Performance.getMetrics")
    return metrics.find(metric => metric.name === "TaskDuration")!.value * 1000
  }
  const before = await read()
  await action()
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
  return (await read()) - before
}
