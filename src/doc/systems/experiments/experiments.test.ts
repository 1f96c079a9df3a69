/*
 * Starts an app with only the experiments provider and a stubbed cookie string, then puts five
 * names to both questions of Experiments, `enabled` and `in`.
 */
import { expect, test, vi } from "vitest"
import { App } from "../../../metal/app"
import { Experiments } from "../../../org/user/experiments"
import experimentsProvider from "."

test("a cookie forces its experiment whatever it holds; the others stay as the service says", async () => {
  // The first cookie is named "a", so the experiment in its value is not forced: "off" stays in
  // its control group, which counts as in but not as enabled.
  vi.stubGlobal("document", { cookie: "a=experiment__off; experiment__empty=; experiment__unknown=false" })
  await App.start({ use: () => [experimentsProvider] })
  const table = { empty: { group: "control" }, off: { group: "control" }, on: { group: "test" } }
  const experiments = new Experiments([["EXPERIMENTS", table]])
  const names = ["empty", "unknown", "off", "on", "none"]
  expect(names.filter(name => experiments.enabled(name))).toEqual(["empty", "unknown", "on"])
  expect(names.filter(name => experiments.in(name))).toEqual(["empty", "unknown", "off", "on"])
})
