import { existsSync } from "node:fs"
import { readdir, readFile, rename, writeFile } from "node:fs/promises"
import { MOST_PIXELS } from "../../org/util/file-limits"
import type { FileStore } from "./file-store"

export const PREVIEW_TYPE = "image/webp"

/** Pages ask for a few sizes of a picture. Whoever asks for more gets them, but can't fill the disk. */
const keptSizes = 12
/** The format's own limit. */
const longestSide = 16_383

/** Smaller, upright copies of uploaded pictures, kept beside them. */
export class Previews {
  #sharp: ReturnType<typeof loadSharp> | undefined
  /** One at a time: each takes all cores, and one of the few threads that also read files and check passwords. */
  #queue: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly files: FileStore,
    private readonly log: (message: string) => void,
  ) {}

  /** The picture fitted into the box. Nothing when none can be made: the browser may still know the format. */
  async get(folder: string, width: number, height: number): Promise<Buffer | undefined> {
    const path = this.files.pathOf(folder, `${width}x${height}.webp`)
    if (existsSync(path)) return readFile(path)
    const made = this.#queue.then(async () => {
      if (existsSync(path)) return readFile(path)
      const bytes = await this.#make(folder, width, height)
      if (bytes) await this.#keep(folder, path, bytes)
      return bytes
    })
    this.#queue = made.catch(() => {})
    return made
  }

  async #make(folder: string, width: number, height: number) {
    this.#sharp ??= loadSharp(this.log)
    const sharp = await this.#sharp
    if (!sharp) return undefined
    try {
      const picture = sharp(this.files.pathOf(folder), { limitInputPixels: MOST_PIXELS, failOn: "error" })
      const { pages = 1 } = await picture.metadata()
      // An animation would stand still.
      if (pages > 1) return undefined
      return await picture
        .autoOrient()
        .resize(Math.min(width, longestSide), Math.min(height, longestSide), {
          fit: "inside",
          withoutEnlargement: true,
        })
        .webp({ quality: 85, smartSubsample: true })
        .timeout({ seconds: 30 })
        .toBuffer()
    } catch {
      return undefined
    }
  }

  async #keep(folder: string, path: string, bytes: Buffer) {
    try {
      const kept = await readdir(this.files.pathOf(folder, ""))
      if (kept.filter(name => name.endsWith(".webp")).length >= keptSizes) return
      await this.files.writing(async place => {
        await writeFile(place, bytes, { flush: true })
        await rename(place, path)
      })
    } catch {
      // The disk is full, or the file was deleted meanwhile. The preview can be made again.
    }
  }
}

/** At the first picture, not at the start: its program may be missing for this machine, and outlines don't need it. */
async function loadSharp(log: (message: string) => void) {
  try {
    const { default: sharp } = await import("sharp")
    // Its cache keeps files open, and Windows can't delete those.
    sharp.cache(false)
    // Drawings need no preview, and a hostile one can keep the renderer busy for ever.
    sharp.block({ operation: ["VipsForeignLoadSvg"] })
    return sharp
  } catch (error) {
    log(`Pictures are shown in full size, since previews can't be made: ${(error as Error).message.split("\n")[0]}`)
    return undefined
  }
}
