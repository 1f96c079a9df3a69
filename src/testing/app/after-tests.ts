/*
 * Counts failed tests, and ends the shared browser and service after the last.
 */
import { afterAll, afterEach } from "vitest"
import { closeStage, noteFailure } from "./outline-page"

afterEach(({ task }) => {
  if (task.result?.state === "fail") noteFailure()
})
afterAll(closeStage)
