/*
 * Checks the service container, configuration, hooks, slots and notifications against small
 * in-memory examples. The container and the configuration it reads are made anew before each test,
 * because resolved instances are kept; the other tests build their own registries. Expected texts
 * such as "032<" record the order in which steps ran.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { ConfigStore } from "./config-store"
import { HookRegistry } from "./hook-registry"
import { Reactor } from "./reactor"
import { ServiceContainer } from "./service-container"
import { SlotRegistry } from "./slot-registry"

/**
 * Types only: the merged interfaces let the test keys pass the compiler and add nothing at run
 * time.
 */
declare module "./keys" {
  interface Services {
    "test:a": string
    "test:b": string
    "test:list": string[]
  }
  interface HookValues {
    "test:hook": string
  }
  interface HookAnswers {
    "test:hook": string
  }
  interface SlotProps {
    "test:slot": { text: string }
  }
  interface ReactorEvents {
    "test:subject/verb": { seen: string[] }
  }
}

let config: ConfigStore
let services: ServiceContainer

beforeEach(() => {
  config = new ConfigStore()
  services = new ServiceContainer(config)
})

test("a service is made once, at the first request, and a failed factory is tried again", () => {
  const factory = vi
    .fn(() => "made")
    .mockImplementationOnce(() => {
      throw new Error("not yet")
    })
  services.resolver("test:a", factory)
  expect(factory).not.toHaveBeenCalled()
  expect(() => services.resolve("test:a")).toThrow("not yet")
  // The throw left nothing stored, so the first call here runs the factory again and the second
  // reads the kept instance. That makes two factory runs in total.
  expect([services.resolve("test:a"), services.resolve("test:a")]).toEqual(["made", "made"])
  expect(factory).toHaveBeenCalledTimes(2)
  // The wrapper would give "made!", but it is never run, since the instance was made before it.
  services.override("test:a", previous => `${previous!()}!`)
  expect(services.resolve("test:a")).toBe("made")
  // No factory was registered for this key, so `previous` is undefined and the template turns it
  // into text.
  services.override("test:b", previous => `${previous}`)
  expect(services.resolve("test:b")).toBe("undefined")
})

test("an unknown or empty service fails by its name", () => {
  // An empty string is kept and returned by `maybe`, yet `resolve` refuses any falsy instance with
  // the same message as an unregistered key.
  services.resolver("test:a", () => "")
  expect(services.maybe("test:a")).toBe("")
  for (const key of ["test:a", "test:b"] as const) {
    expect(() => services.resolve(key)).toThrow(
      `Attempted to resolve '${key}', but such service hasn't been registered`,
    )
  }
})

test("configuration names one service or a list of them", () => {
  config.init({ one: "test:a", "many.dotted": ["test:b", "gone", "test:a"] })
  services.resolver("test:a", () => "a")
  services.resolver("test:b", () => "b")
  expect(services.configured("one", undefined)).toBe("a")
  // The result follows the configured order, b before a, and "gone" is dropped because no factory
  // answers to it.
  expect(services.configured("many.dotted", [])).toEqual(["b", "a"])
  expect(services.configured("absent", [])).toEqual([])
  // The fallback decides what is expected: an array asks for a list, anything else for one key. A
  // value of the other shape throws.
  expect(() => services.configured("one", [])).toThrow("is not a list of keys")
  expect(() => services.configured("many.dotted", null)).toThrow("is a list")
  expect(services.resolveAll("^test:")).toEqual([
    ["test:a", "a"],
    ["test:b", "b"],
  ])
})

test("a dotted path is written and read back through its first key", () => {
  config.init({ slash: true })
  config.set("slash.hint", false)
  expect(config.get("slash")).toEqual({ hint: false })
  expect(() => config.set("__proto__.polluted", 1)).toThrow()
})

test("hook steps run by group; without a value the next step gets what entered the group", () => {
  const hooks = new HookRegistry()
  let on = true
  hooks.middleware("test:hook", (value, next) => `${next(`${value}1`)}<`)
  hooks.middleware("test:hook", (_, next) => next())
  hooks.group(
    () => on,
    group => group.middleware("test:hook", (value, next) => next(`${value}2`)),
  )
  hooks.middleware("test:hook", (value, next) => next(`${value}3`))
  // The first step passes "01", but the second calls `next` without a value, so the group starts
  // from "0" again. It adds 2, the last step adds 3, and the first appends "<" on the way back.
  expect(hooks.execute("test:hook", "0", value => value)).toBe("032<")
  on = false
  expect(hooks.execute("test:hook", "0", value => value)).toBe("03<")
  // With no steps, an answer that isn't a function is returned as it is.
  expect(new HookRegistry().execute("test:hook", "0", "answer")).toBe("answer")
})

test("slot decorators extend, replace and keep the current props", () => {
  const slots = new SlotRegistry()
  slots.decorate("test:slot", ({ text }, next) => `(${next({ text: `${text}1` })})`)
  slots.decorate("test:slot", (_, next) => next())
  expect(slots.render("test:slot", ({ text }) => text, { text: "0" })).toBe("(01)")
  // This decorator never calls `next`, so the fallback isn't drawn, while the outermost one still
  // puts its brackets around the result.
  slots.decorate("test:slot", () => "replaced")
  expect(slots.render("test:slot", ({ text }) => text, { text: "0" })).toBe("(replaced)")
})

test("only active plug-ins hear a notification, and they may fill its payload", () => {
  const reactor = new Reactor()
  const plugin = (name: string, active?: () => boolean) =>
    reactor.plug({ ...(active && { active }), reactor: { "test:subject": { verb: ({ seen }) => seen.push(name) } } })
  plugin("a")
  plugin("off", () => false)
  plugin("b")
  expect(reactor.fire("test:subject", "verb", { seen: [] })).toEqual({ seen: ["a", "b"] })
})
