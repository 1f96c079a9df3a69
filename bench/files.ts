/*
 * Gathers two kinds of samples: how many pictures a page with 1000 of them requests, and how far
 * the service's memory rises while a file of the largest size is uploaded. The uploads run in
 * turn, each with a new service process and a new data folder, once straight to the service and
 * once through the page server. The table holds counts and megabytes, not times.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { randomBytes } from "node:crypto"
import { once } from "node:events"
import { resolve } from "node:path"
import sharp from "sharp"
import { createPageServer, runOnFirstAvailablePort } from "../src/host/page-server"
import { LARGEST_FILE } from "../src/org/util/file-limits"
import { generateGuid } from "../src/org/util/guid"
import { Client } from "./client"
import { fillAccount } from "./fill-account"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"
import { withFolder } from "./with-folder"

const PICTURES = 1000
const MB = 2 ** 20

/** Counts the pictures that a long page fetches, and measures the service's memory while the largest file passes. */
export async function benchFiles(): Promise<void> {
  printTable("Files", [
    ...(await longPage()),
    await largeUpload("to the service"),
    await largeUpload("through the host"),
  ])
}

async function longPage(): Promise<Sample[]> {
  const samples: Sample[] = []
  await withBrowser([], async ({ context, address }) => {
    const client = await Client.start(address)
    const photo = await sharp({ create: { width: 1200, height: 900, channels: 3, background: "teal" } })
      .jpeg()
      .toBuffer()
    // One upload is enough: all the records below point to this folder.
    const objectFolder = await client.upload(address, new Blob([new Uint8Array(photo)], { type: "image/jpeg" }))
    const s3File = {
      isFile: true,
      fileType: "image/jpeg",
      imageOriginalWidth: 1200,
      imageOriginalHeight: 900,
      objectFolder,
    }
    // Each record needs its own id, though they share one picture.
    const records = Array.from({ length: PICTURES }, () => ({ id: generateGuid(), nm: "", metadata: { s3File } }))
    const data = { parentid: "None", starting_priority: 0, project_trees: JSON.stringify(records) }
    await client.push([{ type: "bulk_create", data, client_timestamp: 60, undo_data: {} }])

    const page = await context.newPage()
    let fetched = 0
    page.on("request", request => request.url().includes("/file-proxy/") && fetched++)
    const count = async (name: string, action: () => Promise<unknown>) => {
      // The listener above adds to the same counter, so it goes back to zero before the action and
      // not after it, when requests may already have been made.
      fetched = 0
      await action()
      await page.waitForSelector(".page img")
      await page.waitForTimeout(3000)
      samples.push({ name: `of ${PICTURES} pictures, fetched ${name}`, runs: [fetched], most: 10, unit: "pictures" })
    }
    await count("at the start", () => page.goto(address))
    await count("after a jump", () => page.evaluate(() => scrollTo(0, document.documentElement.scrollHeight / 2)))
  })
  return samples
}

/** In a process of its own, so that nothing else counts. */
function largeUpload(way: "to the service" | "through the host"): Promise<Sample> {
  return withFolder(async PLORIN_DATA => {
    // A module that `--import` loads ahead of the service. It sends the resident memory in bytes
    // over the `ipc` channel every 5 milliseconds.
    const reporter = `data:text/javascript,setInterval(() => process.send(process.memoryUsage.rss()), 5)`
    const program = resolve(process.env.PLORIN_DIST ?? "dist", "node/service.js")
    // `env` replaces the whole environment, so the service sees these two variables and none of
    // the parent's.
    const service = spawn(process.execPath, ["--import", reporter, program], {
      env: { PLORIN_PORT: "0", PLORIN_DATA },
      stdio: ["ignore", "pipe", "inherit", "ipc"],
    })
    // The service's first output ends with its address, so the last word is taken. Waiting for it
    // also makes sure that nothing is sent too early.
    const address = String(await once(service.stdout!, "data"))
      .trim()
      .split(" ")
      .at(-1)!
    const host = createPageServer({ folder: "", service: address, publicAddress: address })
    try {
      const target = way === "to the service" ? address : `http://localhost:${await runOnFirstAvailablePort(host, [0])}`
      // An empty outline pushes nothing: this only makes the account.
      await fillAccount(address, [])
      const client = await Client.start(address)
      const file = new Blob([new Uint8Array(randomBytes(LARGEST_FILE))])
      const rise = await memoryRise(service, () => client.upload(target, file))
      return { name: `the service's memory, ${LARGEST_FILE / MB} MB sent ${way}`, runs: [rise], most: 50, unit: "MB" }
    } finally {
      // The exit is awaited so that the folder is still there for as long as the process runs.
      host.close()
      service.kill()
      await once(service, "exit")
    }
  })
}

async function memoryRise(service: ChildProcess, action: () => Promise<unknown>): Promise<number> {
  // Reports from the log-in may still be on their way, and a password's hash takes much memory.
  await new Promise(resolve => setTimeout(resolve, 500))
  const [before] = (await once(service, "message")) as [number]
  let most = before
  // Starts from `before`, so the rise can't be negative. With 100 MB before and a peak of 130 MB,
  // the answer is 30.
  service.on("message", (size: number) => (most = Math.max(most, size)))
  await action()
  // One more report after the upload. The listener above was added first, so it has counted this
  // one by the time the wait ends.
  await once(service, "message")
  return (most - before) / MB
}
