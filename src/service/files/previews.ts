import { existsSync } from "node:fs"
import { readdir, readFile, rename, writeFile } from "node:fs/promises"
import type { Metadata } from "sharp"
import { MOST_PIXELS } from "../../org/util/file-limits"
import { Turns } from "../web/turns"
import type { FileStore } from "./file-store"

export const PREVIEW_TYPE = "image/webp"

/** Pages ask for a few sizes of a picture. Whoever asks for more gets them, but can't fill the disk. */
const keptSizes = 12
/** The format's own limit. */
const longestSide = 16_383
/** More than any window shows. Packing takes as long as unpacking, so a small file in a huge box would hold up the others. */
const mostPreviewPixels = 12_000_000
/** In bytes. What takes more is shown as it is: a few kilobytes could otherwise fill the memory. */
const mostMemory = 3 * MOST_PIXELS

/** Smaller, upright copies of uploaded pictures, kept beside them. */
export class Previews {
  #sharp: ReturnType<typeof loadSharp> | undefined
  /**
   * One at a time: each takes all cores, and one of the few threads that also read files and check passwords. First a
   * user's own pictures wait for each other, so a hundred of them keep somebody else waiting for one.
   */
  readonly #turns = new Turns()

  constructor(
    private readonly files: FileStore,
    private readonly log: (message: string) => void,
  ) {}

  /**
   * The picture fitted into the box, for `user`. Nothing when none can be made: the browser may still know the format.
   */
  async get(folder: string, width: number, height: number, user: string): Promise<Buffer | undefined> {
    const path = this.files.pathOf(folder, `${width}x${height}.webp`)
    const make = async () => {
      if (existsSync(path)) return readFile(path)
      const bytes = await this.#make(folder, width, height)
      if (bytes) await this.#keep(folder, path, bytes)
      return bytes
    }
    return existsSync(path) ? readFile(path) : this.#turns.take(user, () => this.#turns.take(everybody, make))
  }

  async #make(folder: string, width: number, height: number) {
    this.#sharp ??= loadSharp(this.log)
    const sharp = await this.#sharp
    if (!sharp) return undefined
    try {
      const picture = sharp(this.files.pathOf(folder), { limitInputPixels: MOST_PIXELS, failOn: "error" })
      const about = await picture.metadata()
      // The preview of an animation would stand still.
      if ((about.pages ?? 1) > 1 || memoryFor(about) > mostMemory) return undefined
      const { width: ownWidth, height: ownHeight } = about.autoOrient
      const scale = Math.min(
        width / ownWidth,
        height / ownHeight,
        longestSide / Math.max(ownWidth, ownHeight),
        Math.sqrt(mostPreviewPixels / (ownWidth * ownHeight)),
      )
      return await picture
        .autoOrient()
        .resize(Math.ceil(scale * ownWidth), Math.ceil(scale * ownHeight), { fit: "inside", withoutEnlargement: true })
        .webp({ quality: 85, smartSubsample: true, effort: 2 })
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

const everybody = "everybody"

const bytesInDepth: Partial<Record<string, number>> = {
  uchar: 1,
  char: 1,
  ushort: 2,
  short: 2,
  uint: 4,
  int: 4,
  float: 4,
}

/** About what it takes to unpack a picture, at most: many formats are read in parts. */
function memoryFor({ width, height, channels, depth, format, isProgressive }: Metadata): number {
  const bytes = width * height * channels * (bytesInDepth[depth] ?? 16)
  if (format === "heif") return 6 * bytes
  return format === "jpeg" && isProgressive ? 2 * bytes : bytes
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
