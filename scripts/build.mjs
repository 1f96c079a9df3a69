// Leaves nothing to do for the next start, as in an image.
import { exitOnFailure } from "./settings.mjs"
import { prepare } from "./setup.mjs"

exitOnFailure(prepare)
