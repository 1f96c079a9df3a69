// Draws public/media/i/logo.svg as the page's favicon and as the app's icon. Run it after changing the logo.
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { chromium } from "playwright"
import { findChromium } from "./find-chromium.mjs"

const folder = join(import.meta.dirname, "..", "public", "media", "i")
const logo = readFileSync(join(folder, "logo.svg"), "utf8")
const browser = await chromium.launch({ executablePath: findChromium() })

/** @param {number} size */
async function draw(size) {
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  await page.setContent(`<style>body { margin: 0 } svg { display: block; width: 100vw }</style>${logo}`)
  const picture = await page.screenshot({ omitBackground: true })
  await page.close()
  return { size, picture }
}

/** An icon file is a list of sizes and places, followed by the pictures. @param {Awaited<ReturnType<typeof draw>>[]} images */
function iconFile(images) {
  const head = Buffer.alloc(6 + 16 * images.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(images.length, 4)
  let place = head.length
  images.forEach(({ size, picture }, index) => {
    const at = 6 + 16 * index
    head.writeUInt8(size, at)
    head.writeUInt8(size, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(picture.length, at + 8)
    head.writeUInt32LE(place, at + 12)
    place += picture.length
  })
  return Buffer.concat([head, ...images.map(image => image.picture)])
}

writeFileSync(join(folder, "favicon.ico"), iconFile([await draw(16), await draw(32), await draw(48)]))
writeFileSync(join(folder, "logo.png"), (await draw(1024)).picture)
await browser.close()
