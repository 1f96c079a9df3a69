import { afterAll, afterEach } from "vitest"
import { leaveStage, noteFailure } from "./outline-page"

afterEach(({ task }) => {
  if (task.result?.state === "fail") noteFailure()
})
afterAll(leaveStage)
