// Draws public/media/i/logo.svg as the page's favicon and as the app's icons. Run it after changing the logo.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { chromium } from "playwright"
import { findChromium } from "./find-chromium.mjs"

const folder = join(import.meta.dirname, "..", "public", "media", "i")
const appIcons = join(import.meta.dirname, "..", "icons")
const logo = readFileSync(join(folder, "logo.svg"), "utf8")
const browser = await chromium.launch({ executablePath: findChromium() })

/** @param {number} size @param {number} margin on each side, in hundredths of the size */
async function draw(size, margin = 0) {
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  await page.setContent(`<style>body { margin: ${margin}vw } svg { display: block; width: 100% }</style>${logo}`)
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
    // 256 is written as 0.
    head.writeUInt8(size % 256, at)
    head.writeUInt8(size % 256, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(picture.length, at + 8)
    head.writeUInt32LE(place, at + 12)
    place += picture.length
  })
  return Buffer.concat([head, ...images.map(image => image.picture)])
}

/** macOS's icon file is a block of blocks, one for each picture. Its icons leave a tenth free on each side. */
async function macIconFile() {
  /** @param {string} kind @param {Buffer} content */
  const block = (kind, content) => {
    const head = Buffer.alloc(8, kind)
    head.writeUInt32BE(8 + content.length, 4)
    return Buffer.concat([head, content])
  }
  const sizes = { ic11: 32, ic12: 64, ic07: 128, ic08: 256, ic13: 256, ic09: 512, ic14: 512, ic10: 1024 }
  const blocks = []
  for (const [kind, size] of Object.entries(sizes)) blocks.push(block(kind, (await draw(size, 10)).picture))
  return block("icns", Buffer.concat(blocks))
}

/** @param {number[]} sizes */
const drawAll = sizes => Promise.all(sizes.map(size => draw(size)))

writeFileSync(join(folder, "favicon.ico"), iconFile(await drawAll([16, 32, 48])))
writeFileSync(join(folder, "logo.png"), (await draw(1024)).picture)
mkdirSync(appIcons, { recursive: true })
writeFileSync(join(appIcons, "mac.icns"), await macIconFile())
writeFileSync(join(appIcons, "windows.ico"), iconFile(await drawAll([16, 24, 32, 48, 64, 256])))
writeFileSync(join(appIcons, "linux.png"), (await draw(512)).picture)
await browser.close()
