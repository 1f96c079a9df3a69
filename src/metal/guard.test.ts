/*
 * Tests what becomes of a chain when a step, its default or an event handler throws. `chains` runs
 * the same steps as a hook or as slot decorators, so one test covers both, and a mock bound to
 * `failures` counts the reports.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { failures } from "./guard"
import { HookRegistry } from "./hook-registry"
import { Reactor } from "./reactor"
import { SlotRegistry } from "./slot-registry"

declare module "./keys" {
  interface HookValues {
    "test:guarded": string
  }
  interface HookAnswers {
    "test:guarded": string
  }
  interface SlotProps {
    "test:guarded": string
  }
  interface ReactorEvents {
    "Guarded/drawn": string[]
  }
}

type Step = (value: string, next: (value?: string) => unknown) => string
const report = vi.fn()
const fail = (): never => {
  throw new Error("broken")
}

beforeEach(() => {
  report.mockClear()
  failures.bind({ report })
  vi.spyOn(console, "error").mockImplementation(() => {})
})

const chains = {
  hook(steps: Step[], final: (value: string) => string) {
    const hooks = new HookRegistry()
    // Without this a throwing step would end the whole call; the slots below need no such line.
    hooks.guard("test:guarded")
    for (const step of steps) hooks.middleware("test:guarded", step)
    return () => hooks.execute("test:guarded", "", final)
  },
  slot(steps: Step[], final: (value: string) => string) {
    const slots = new SlotRegistry()
    for (const step of steps) slots.decorate("test:guarded", step)
    return () => slots.render("test:guarded", final, "")
  },
}

test.each(["hook", "slot"] as const)("a %s skips a step that throws, before or after passing on", kind => {
  const final = vi.fn((value: string) => `${value}.`)
  // The failing steps are new functions for each kind: reported ones are remembered across tests,
  // and would not be reported again.
  const run = chains[kind](
    [
      (value, next) => `<${next(`${value}a`)}>`,
      () => fail(),
      (value, next) => `${next(value)}${fail()}`,
      (value, next) => `(${next(`${value}b`)})`,
    ],
    final,
  )
  // The second step gets `a` and throws before passing on, so the third gets `a` too. The fourth
  // answers `(ab.)`, and that answer stands when the third throws afterwards.
  expect([run(), run()]).toEqual(["<(ab.)>", "<(ab.)>"])
  expect([final.mock.calls.length, report.mock.calls.length]).toEqual([2, 2])
})

test.each(["hook", "slot"] as const)("the failure of a %s's own default is passed on, and blames no step", kind => {
  // The hook is guarded and throws all the same: a guard covers steps, not the default they lead
  // to.
  expect(chains[kind]([(_, next) => `${next()}`], fail)).toThrow("broken")
  expect(report).not.toHaveBeenCalled()
})

test("hooks and events pass failures on until they are guarded", () => {
  const hooks = new HookRegistry()
  hooks.middleware("test:guarded", fail)
  expect(() => hooks.execute("test:guarded", "", "")).toThrow("broken")

  const reactor = new Reactor()
  reactor.plug({ reactor: { Guarded: { drawn: fail } } })
  reactor.plug({ reactor: { Guarded: { drawn: list => list.push("b") } } })
  expect(() => reactor.fire("Guarded", "drawn", [])).toThrow("broken")
  reactor.guard("Guarded")
  expect(reactor.fire("Guarded", "drawn", [])).toEqual(["b"])
})
