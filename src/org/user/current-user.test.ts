/*
 * Checks what `CurrentUser` answers before and after `recognize`, and how its experiments combine
 * the service's table with hooks. No request is made: the tests hand over the data themselves.
 */
import { autorun } from "mobx"
import { expect, test } from "vitest"
import { appConfig, hooks } from "../../metal/registries"
import { CurrentUser } from "./current-user"

/**
 * No password and no invite link, which is why the first test expects "code" and an empty link.
 */
const user = { id: 5, email: "a@b.cd", firstName: "", lastName: "", hasPassword: false }

test("an unknown visitor, and the same one recognised", () => {
  appConfig.init({})
  const current = new CurrentUser()
  const seen: unknown[] = []
  // `autorun` runs once at once and again after `recognize`, hence exactly two entries in `seen`.
  const stop = autorun(() => seen.push([current.id, current.auth.type, current.invite.link, current.features.dict]))
  current.recognize({ user, settings: { features: { dates: true } } })
  stop()
  expect(seen).toEqual([
    ["Anonymous", "unknown", "unknown", {}],
    [5, "code", "", { dates: true }],
  ])
})

test("experiments follow the service's table, and a hook may answer first", () => {
  const current = new CurrentUser()
  expect([current.experiments.all(), current.experiments.in("x"), current.experiments.dict]).toEqual([[], false, {}])
  const table = { welcome: { group: "control" }, x: { group: "test", code: 12 } }
  current.recognize({ user, globals: [["EXPERIMENTS", table]] })
  const { experiments } = current
  // "toString" is inherited by every plain object, so it shows that only the table's own names
  // count.
  expect(["welcome", "x", "toString"].map(name => [experiments.in(name), experiments.enabled(name)])).toEqual([
    [true, false],
    [true, true],
    [false, false],
  ])
  expect(experiments.dict).toEqual({ exp_welcome: "control", exp_x: "test" })
  // Added after the checks above, since it turns "welcome" on despite its control group. "x" and
  // "y" go on to the table.
  hooks.middleware("experiment:enabled", (value, next) => value.name === "welcome" || next())
  expect(["welcome", "x", "y"].map(name => experiments.inapplicable(name))).toEqual([false, false, true])
})
