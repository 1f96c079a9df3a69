/*
 * Times the OPML export inside the real page and holds it against `JSON.stringify` of the same
 * outline's records. The records are fetched from the service once, before the timing starts. The
 * times then come back to Node, where the table is printed.
 */
import { printTable } from "./table"
import { withBrowser } from "./with-browser"

/** Measures the OPML exporter for the whole outline, beside `JSON.stringify` of its records. */
export function benchExport(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context, address }) => {
    const page = await context.newPage()
    await page.goto(address)
    await page.waitForSelector(".page .project.task", { timeout: 120_000 })
    await page.waitForTimeout(3000)

    const times = await page.evaluate(
      async runs => {
        const { PL } = globalThis as any
        const reply = await fetch("/get_initialization_data", { headers: { "X-Requested-With": "XMLHttpRequest" } })
        const records = (await reply.json()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
        const time = (write: () => string) => {
          const start = performance.now()
          // A text that was put together from pieces is only made when it is read.
          write().lastIndexOf("\n")
          return performance.now() - start
        }
        // The two writers take turns within a run, so that both meet the page in a like state.
        // Nothing warms them up: the first export counts among the runs and also gets a row of its
        // own. There are at most 15 runs.
        return Array.from({ length: runs }, () => ({
          floor: time(() => JSON.stringify(records)),
          opml: time(() => PL.exportOPML(PL.rootItem().getChildren())),
        }))
      },
      Math.min(runs, 15),
    )
    await page.close()

    const floor = times.map(run => run.floor)
    printTable(`Export of ${size.toLocaleString("en")} items`, [
      { name: "OPML", runs: times.map(run => run.opml), floor, most: 5 },
      { name: "… the first time", runs: [times[0]!.opml], floor },
    ])
  })
}
