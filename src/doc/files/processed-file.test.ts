import { randomBytes } from "node:crypto"
import sharp from "sharp"
import { expect, test } from "vitest"
import { isAnimatedGif } from "./processed-file"

/** Noise, so that the data holds every byte that could be taken for the start of a frame. */
const gif = (frames: number) =>
  sharp(randomBytes(40 * 40 * 3 * frames), { raw: { width: 40, height: 40 * frames, channels: 3, pageHeight: 40 } })
    .gif()
    .toBuffer()

test("a GIF is animated when it has a second frame", async () => {
  const [still, moving] = [await gif(1), await gif(2)]
  const files = [moving, still, moving.subarray(0, 900), new Uint8Array()]
  expect(files.map(isAnimatedGif)).toEqual([true, false, false, false])
})
