import { spawn } from "node:child_process"
import { expect, test, vi } from "vitest"
import { startWindow } from "./programs.mjs"

vi.mock("node:child_process", { spy: true })

test("on Windows only Node's console is hidden, never a program's own window", async () => {
  await startWindow([process.execPath, "--eval", ""], {})
  expect(await startWindow(["no-such-electron"], {})).toMatchObject({ shown: false })
  expect(vi.mocked(spawn).mock.calls.map(([, , options]) => options.windowsHide)).toEqual([true, false])
})
