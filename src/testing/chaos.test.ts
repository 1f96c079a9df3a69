import { test } from "vitest"
import { runChaos } from "./chaos"

// `npm run chaos` runs as many as one likes, and tells what led to a difference.
test.each([1, 2, 3, 4, 5, 6, 40, 82])(
  "random changes and troubles end in one outline: seed %i",
  seed => runChaos(seed),
  30_000,
)
