/*
 * Turns scenes into the files that the help shows. The scenes are grouped into films, and two
 * browsers take films from one shared queue, against one service in a temporary folder. Each scene
 * yields frames with durations, which ffmpeg joins into a GIF for that scene and a WebM for the
 * whole film. A failing film doesn't stop the others, but makes the run fail at the end.
 */
import { execFile } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { promisify } from "node:util"
import type { Browser } from "playwright"
import sharp from "sharp"
import { startService } from "../../src/service"
import { built } from "../../src/testing/app/build"
import { type Scene, scenes } from "./scenes"
import { type Frame, launchStudio, Take } from "./take"

const media = join(import.meta.dirname, "../../public/media/help")

/** Records the scenes or videos of these names; without names, all. A scene that fails its check writes nothing. */
export async function recordHelp(names: string[]): Promise<void> {
  const isNamed = (scene: Scene, name: string) => scene.picture === name || scene.video === name
  // Checked before the service and the browsers start, so a misspelt name fails at once.
  const unknown = names.find(name => !scenes.some(scene => isNamed(scene, name)))
  if (unknown) throw new Error(`There is no scene "${unknown}". There are: ${scenes.map(nameOf).join(", ")}`)

  // The scenes of one video are recorded together.
  const waiting = [...new Set(scenes.map(filmOf))]
    .map(film => scenes.filter(scene => filmOf(scene) === film))
    .filter(film => !names.length || film.some(scene => names.some(name => isNamed(scene, name))))

  // Holds both the service's data and the frames that wait for ffmpeg.
  const work = mkdtempSync(join(tmpdir(), "plorin-recording-"))
  const service = await startService({ port: 0, dataFolder: work, pageFolder: built("page"), passwordCost: 4 })
  const browsers = await Promise.all([launchStudio(), launchStudio()])
  const failed: string[] = []
  mkdirSync(media, { recursive: true })

  async function recordWaiting(browser: Browser) {
    // Nothing is awaited between looking at the queue and taking from it, so the two browsers
    // never get the same film.
    for (let film = waiting.shift(); film; film = waiting.shift()) {
      const name = filmOf(film[0]!)
      try {
        console.log(`${name}: ${await recordFilm(film, browser, service.address, work)} s`)
      } catch (error) {
        console.error(`${name} failed: ${(error as Error).message}`)
        failed.push(name)
      }
    }
  }

  try {
    await Promise.all(browsers.map(recordWaiting))
  } finally {
    // The browsers go first, since their pages use the service, and the folder last, since the
    // service's data lies in it.
    await Promise.all(browsers.map(browser => browser.close()))
    await service.close()
    rmSync(work, { recursive: true, force: true, maxRetries: 20 })
  }
  if (failed.length) throw new Error(`Not recorded: ${failed.join(", ")}`)
}

/**
 * For the picture "zooming-in" in the video "zoom" this gives "zooming-in", and `filmOf` gives
 * "zoom". A scene with only one of the names gets that one from both.
 */
const nameOf = ({ picture, video }: Scene) => (picture ?? video)!
const filmOf = ({ picture, video }: Scene) => (video ?? picture)!

/** Gives its length in seconds. */
async function recordFilm(film: Scene[], browser: Browser, address: string, work: string): Promise<number> {
  const takes: Frame[][] = []
  // All scenes are shot before anything is encoded, so one failure leaves every file of this film
  // unwritten.
  for (const scene of film) takes.push(await shoot(scene, browser, address))

  for (const [index, { picture }] of film.entries()) {
    if (picture) await encode(takes[index]!, work, `${picture}.gif`, asPicture)
  }
  // Only the film's first scene is asked whether it has a still.
  const { video, hasStill } = film[0]!
  const frames = takes.flat()
  if (video) await encode(frames, work, `${video}.webm`, asVideo)
  if (hasStill) await sharp(frames[0]!.png).toFile(join(media, `${video}.jpg`))
  return frames.reduce((sum, { duration }) => sum + duration, 0) / 1000
}

async function shoot(scene: Scene, browser: Browser, address: string): Promise<Frame[]> {
  const take = await Take.start(browser, address, scene.outline, scene.width)
  try {
    for (const step of [...scene.steps, scene.check]) await step(take)
    await take.hold(1200)
    return take.frames
  } catch (error) {
    // Outside the work folder, which is removed at the end of the run.
    const path = join(tmpdir(), `plorin-scene-${nameOf(scene)}.png`)
    await take.page.screenshot({ path })
    throw new Error(`${(error as Error).message}\nThe page at that moment: ${path}`)
  } finally {
    await take.page.context().close()
  }
}

/**
 * `encode` splits these options at blanks, so no single option may contain one.
 */
const asVideo = "-vf scale=960:540,format=yuv420p -c:v libvpx-vp9 -crf 30 -b:v 0 -cpu-used 4 -tune-content screen"
const asPicture =
  "-vf scale=504:-2:flags=lanczos,split[a][b];[a]palettegen=max_colors=96[p];[b][p]paletteuse=dither=none"

async function encode(frames: Frame[], work: string, name: string, options: string) {
  const folder = mkdtempSync(join(work, "frames-"))
  // ffmpeg ignores the duration of the last entry.
  const entries = [...frames, frames.at(-1)!].map(({ png, duration }, index) => {
    // A frame of 40 ms gets the entry "duration 0.04".
    writeFileSync(join(folder, `${index}.png`), png)
    return `file ${index}.png\nduration ${duration / 1000}\n`
  })
  const list = join(folder, "frames.txt")
  writeFileSync(list, entries.join(""))
  const input = ["-loglevel", "error", "-y", "-f", "concat", "-i", list]
  // With vfr the frames keep their uneven durations instead of being repeated at a steady rate.
  await promisify(execFile)("ffmpeg", [...input, ...options.split(" "), "-vsync", "vfr", join(media, name)])
  rmSync(folder, { recursive: true })
}
