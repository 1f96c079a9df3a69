import { expect, test } from "vitest"
import { makeStory, playStory } from "../src/testing/app/writer"

/**
 * PLORIN_SEEDS=300 tries that many more, from PLORIN_FIRST_SEED on. A failure tells its story, and PLORIN_STORY="…" plays
 * one again, or any part of it.
 */
const { PLORIN_STORY, PLORIN_SEEDS = 0, PLORIN_FIRST_SEED = 100 } = process.env
const more = Array.from({ length: Number(PLORIN_SEEDS) }, (_, index) => Number(PLORIN_FIRST_SEED) + index)
const stories = [1, 10, 11, 12, ...more].map(seed => ({ name: `seed ${seed}`, story: makeStory(seed, 6) }))

test.concurrent.each(PLORIN_STORY ? [{ name: PLORIN_STORY, story: PLORIN_STORY }] : stories)(
  "every word stays in the item where it was begun: $name",
  async ({ story }) => expect(await playStory(story)).toBeUndefined(),
)
