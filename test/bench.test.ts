/*
 * Runs both benches with the small arguments 300 and 2 while a spy swallows console.log, then
 * searches the joined output for the measured case and for NaN, which a failed calculation would
 * print.
 */
import { expect, test, vi } from "vitest"
import { benchModel } from "../bench/model"
import { benchService } from "../bench/service"

test.each([
  { name: "model", bench: benchModel, measured: "indenting an item with 30 below it" },
  { name: "service", bench: benchService, measured: "50 clients pushing at once" },
])("the bench of the $name runs", async ({ bench, measured }) => {
  const print = vi.spyOn(console, "log").mockImplementation(() => {})
  await bench(300, 2)
  expect(print.mock.calls.join()).toContain(measured)
  expect(print.mock.calls.join()).not.toContain("NaN")
  print.mockRestore()
})
