import { Size } from "../../org/util/size"
import { canBeShown, type FileDescription } from "./file-metadata"

/** A file that is ready to be uploaded. Only pictures are read; all others go from the disk to the service. */
export interface ProcessedFile extends FileDescription {
  file: File
}

/** A picture that can't be decoded, or is too large to show, comes out as an ordinary file. */
export async function processFile(file: File): Promise<ProcessedFile> {
  const plain = { file, name: file.name, type: file.type }
  if (!file.type.includes("image/")) return plain
  try {
    const size = await sizeOf(file.slice(0, HEAD)).catch(() => sizeOf(file))
    if (!canBeShown(size)) return plain
    const isGif = file.type === "image/gif" && isAnimatedGif(new Uint8Array(await file.arrayBuffer()))
    return { ...plain, image: { size, isGif } }
  } catch {
    return plain
  }
}

/** In bytes. Mostly a picture's size stands at its start, and a hundred photos read whole would stop the page. */
const HEAD = 2 ** 17

async function sizeOf(picture: Blob): Promise<Size> {
  const address = URL.createObjectURL(picture)
  try {
    return await Size.ofImageAt(address)
  } finally {
    URL.revokeObjectURL(address)
  }
}

const EXTENSION = 0x21
const FRAME = 0x2c

/** Walks the file's blocks until it meets a second frame. */
export function isAnimatedGif(bytes: Uint8Array): boolean {
  if (String.fromCharCode(...bytes.subarray(0, 4)) !== "GIF8") return false
  const colourTableSize = (flags = 0) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0)
  let at = 13 + colourTableSize(bytes[10])
  for (let frames = 0; ; at++) {
    if (bytes[at] === EXTENSION) at += 2
    else if (bytes[at] !== FRAME) return false
    else if (++frames > 1) return true
    else at += 11 + colourTableSize(bytes[at + 9])
    // The data comes in pieces that each begin with their length, up to an empty one.
    while (bytes[at]) at += bytes[at]! + 1
  }
}
