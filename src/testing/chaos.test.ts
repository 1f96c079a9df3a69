import { test } from "vitest"
import { runChaos } from "./chaos"

const seeds = Number(process.env.SEEDS ?? 5)
const first = Number(process.env.FIRST ?? 1)

test.each(Array.from({ length: seeds }, (_, place) => first + place))(
  "seed %i",
  async seed => {
    const notes: string[] = []
    try {
      await runChaos(seed, { note: line => notes.push(line) })
    } catch (error) {
      if (process.env.NOTES) console.log(notes.join("\n"))
      throw error
    }
  },
  30_000,
)
