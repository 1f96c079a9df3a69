/*
 * Puts a middleware before both experiment questions, so that a matching cookie answers yes and
 * next() is not asked. The cookies are read once, when the provider registers, so one that is set
 * later has no effect until the next start.
 */
import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"

/** A cookie "experiment__<name>" turns that experiment on in this browser, whatever its value. */
const simulatorProvider: Provider = {
  name: "doc/systems/experiments/simulator",

  register() {
    const cookies = new Set(document.cookie.split(";").map(cookie => cookie.split("=")[0]!.trim()))
    const isForced = (name: string) => cookies.has(`experiment__${name}`)
    hooks.middleware("experiment:enabled", ({ name }, next) => isForced(name) || next())
    hooks.middleware("experiment:in", ({ name }, next) => isForced(name) || next())
  },
}

const experimentsProvider: Provider = {
  name: "doc/systems/experiments",
  provide: () => [simulatorProvider],
}

export default experimentsProvider
