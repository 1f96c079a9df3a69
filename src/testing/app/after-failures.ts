/*
 * Counts each failed test, so that an outline's next `set` reloads its page.
 */
import { afterEach } from "vitest"
import { noteFailure } from "./outline-page"

afterEach(({ task }) => {
  if (task.result?.state === "fail") noteFailure()
})
