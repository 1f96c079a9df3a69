import { join, resolve } from "node:path"
import { type BrowserContext, chromium } from "playwright"
import { findChromium } from "../scripts/find-chromium.mjs"
import type { ItemRecord } from "../src/doc/model/item-record"
import { startService } from "../src/service"
import { account } from "./client"
import { fillAccount } from "./fill-account"
import { makeOutline } from "./outline"
import { withFolder } from "./with-folder"

const quiet = ["--disable-quic", "--disable-background-networking", "--disable-component-update", "--disable-sync"]

export interface BenchBrowser {
  /** Is logged in to the account. */
  context: BrowserContext
  address: string
  outline: ItemRecord[]
}

/** Runs a service with an outline, or one of the given size, and a browser beside it. */
export function withBrowser(
  size: number | ItemRecord[],
  action: (browser: BenchBrowser) => Promise<void>,
): Promise<void> {
  return withFolder(async dataFolder => {
    const pageFolder = resolve(process.env.PLORIN_DIST ?? "dist", "page")
    const service = await startService({ port: 0, dataFolder, pageFolder, passwordCost: 4 })
    // A profile as users have it. A private window loads the page's icon anew at every zoom.
    const context = await chromium.launchPersistentContext(join(dataFolder, "profile"), {
      executablePath: findChromium()!,
      args: quiet,
      viewport: { width: 1100, height: 900 },
      reducedMotion: "reduce",
    })
    try {
      const outline = typeof size === "number" ? makeOutline(size) : size
      await fillAccount(service.address, outline)
      await context.request.post(`${service.address}/api/auth`, {
        form: { ...account, code: "" },
        headers: { origin: service.address, "x-requested-with": "XMLHttpRequest" },
      })
      await action({ context, address: service.address, outline })
    } finally {
      await context.close()
      await service.close()
    }
  })
}
