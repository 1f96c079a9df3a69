/*
 * Tests the order in which `App.start` takes providers through their steps, and how it goes on
 * past those that throw. The providers built here write to `steps` and the app's logger to `log`,
 * so a test compares whole sequences. `App._started` is static: without the reset before each
 * test, every start after the first would be refused.
 */
import { beforeEach, expect, test } from "vitest"
import { App, AppAlreadyStartedError, type Loadable, type Provider } from "./app"

let log: string[]
let steps: string[]

beforeEach(() => {
  log = []
  steps = []
  App._started = false
  App.logger = { log: (...values: unknown[]) => void log.push(values.join(" ")) }
})

const provider = (name: string, ...children: Provider[]): Provider => ({
  name,
  provide: () => children,
  register: () => void steps.push(`register ${name}`),
  boot: () => void steps.push(`boot ${name}`),
})
const start = (...list: Loadable[]) => App.start({ use: () => list })

test("children go before their parent, and all register before any boots", async () => {
  await start(provider("a", provider("a1", provider("a2"))), Promise.resolve({ default: provider("b") }))
  expect(steps).toEqual(
    ["a2", "a1", "a", "b"]
      .flatMap(name => `register ${name}`)
      .concat(["a2", "a1", "a", "b"].map(name => `boot ${name}`)),
  )
})

test("a provider that throws is left out and the others go on", async () => {
  class Broken {
    constructor() {
      throw new Error("construct")
    }
  }
  const fail = () => {
    throw new Error("no")
  }
  await start(
    Broken,
    null as never,
    { ...provider("p", provider("p1")), provide: fail },
    { ...provider("r", provider("r1")), register: fail },
    { ...provider("t"), boot: fail },
    provider("last"),
  )
  // `p` throws when asked for its children, so `p1` never enters the list. `r` throws when the
  // list is already flat, so `r1` stays and boots. `t` has registered before its boot fails.
  expect(steps).toEqual(["register r1", "register t", "register last", "boot r1", "boot last"])
  expect(log.filter(line => line.startsWith("Failed"))).toEqual([
    "Failed to construct provider 'Broken'",
    "Failed to construct provider 'Anonymous'",
    "Failed to construct provider 'p'",
    "Failed to register provider 'r'",
    "Failed to boot provider 't'",
  ])
})

test("a second start is refused, also after a failed first one", async () => {
  await expect(start(Promise.reject(new Error("module")))).rejects.toThrow("module")
  // The flag is set before the modules load, so a rejected module leaves it set.
  await expect(start()).rejects.toThrow(AppAlreadyStartedError)
})
