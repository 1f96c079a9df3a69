/*
 * Times a service started for this benchmark alone: saving one edit, loading the whole outline,
 * and fifty clients pushing at once. The three measurements share one account and run one after
 * another, so they don't disturb each other, but edits of the earlier ones stay in the outline for
 * the later ones. Each returns samples for one table. The first two time a simpler piece of work
 * in every run as their floor, while the last has only its own times and a count of refusals.
 */
import { join } from "node:path"
import Database from "better-sqlite3"
import { startService } from "../src/service"
import { Client, edit } from "./client"
import { fillAccount } from "./fill-account"
import { makeOutline } from "./outline"
import { printTable, type Sample } from "./table"
import { withFolder } from "./with-folder"

const CLIENTS = 50

/** Measures the service over its port, beside the least that the same machine needs for such work. */
export function benchService(size: number, runs: number): Promise<void> {
  return withFolder(async dataFolder => {
    const service = await startService({ port: 0, dataFolder, passwordCost: 4 })
    try {
      const outline = makeOutline(size)
      await fillAccount(service.address, outline)
      // Covers the top items and their direct children, and expects a list of children on each top
      // item.
      const ids = outline.flatMap(item => [item.id, ...item.ch!.map(child => child.id)])
      const samples = [
        await oneEdit(service.address, dataFolder, ids, runs),
        await wholeOutline(service.address, Math.max(3, runs / 6)),
        ...(await manyClients(service.address, ids, Math.max(1, runs / 12))),
      ]
      printTable(`The service with ${size.toLocaleString("en")} items`, samples)
    } finally {
      await service.close()
    }
  })
}

/** An exchange that saves one edit, beside an empty request and a bare synced commit. */
async function oneEdit(address: string, folder: string, ids: string[], runs: number): Promise<Sample> {
  const client = await Client.start(address)
  // Lies in the service's data folder, so that the floor's commits go to the same disk.
  const database = new Database(join(folder, "commits.db"))
  database.pragma("journal_mode = WAL")
  // In WAL mode SQLite syncs the log at each commit only with FULL; with NORMAL the floor would
  // leave out the wait for the disk.
  database.pragma("synchronous = FULL")
  database.exec("CREATE TABLE edits (text TEXT)")
  const commit = database.prepare("INSERT INTO edits VALUES (?)")
  const text = JSON.stringify(edit(ids[0]!, "x".repeat(60)))

  const sample = { name: "an exchange with one edit", runs: [] as number[], floor: [] as number[], most: 2 }
  const warmUp = 10
  for (let run = -warmUp; run < runs; run++) {
    const floor = await timeOf(async () => {
      await client.get("/ping")
      commit.run(text)
    })
    // Warm-up runs are negative, and so would be their remainder: Math.abs turns run -10 into
    // place 10.
    const time = await timeOf(() => client.push([edit(ids[Math.abs(run) % ids.length]!, `Edit ${run}`)]))
    if (run < 0) continue
    sample.floor.push(floor)
    sample.runs.push(time)
  }
  database.close()
  return sample
}

/** The whole outline for a new client, beside reading and writing the same JSON. */
async function wholeOutline(address: string, runs: number): Promise<Sample> {
  const client = await Client.start(address)
  const sample = { name: "the whole outline for a new client", runs: [] as number[], floor: [] as number[], most: 3 }
  for (let run = -1; run < runs; run++) {
    let text = ""
    const time = await timeOf(async () => {
      text = await client.get("/get_initialization_data")
    })
    // Needs the text just fetched, so the floor comes second here.
    const floor = await timeOf(() => JSON.stringify(JSON.parse(text)))
    if (run < 0) continue
    sample.runs.push(time)
    sample.floor.push(floor)
  }
  return sample
}

/** Many pages push at the same moment. */
async function manyClients(address: string, ids: string[], runs: number): Promise<Sample[]> {
  const clients: Client[] = []
  // One after another: of many log-ins to one account at once the service refuses those after the fifth.
  for (let client = 0; client < CLIENTS; client++) clients.push(await Client.start(address))
  const times: number[] = []
  let refused = 0
  for (let run = 0; run < runs; run++) {
    const time = await timeOf(() =>
      Promise.all(
        clients.map((client, place) =>
          client.push([edit(ids[place % ids.length]!, `Edit ${run} of client ${place}`)]).catch(() => {
            // Caught for each push on its own: one refusal would otherwise reject Promise.all and
            // end the benchmark. The count runs over all rounds, and a single refusal already
            // breaks the limit of 0.
            refused += 1
          }),
        ),
      ),
    )
    times.push(time)
  }
  return [
    { name: `${CLIENTS} clients pushing at once`, runs: times },
    { name: "… of them refused", runs: [refused], most: 0, unit: "pushes" },
  ]
}

async function timeOf(action: () => unknown): Promise<number> {
  const start = performance.now()
  await action()
  return performance.now() - start
}
