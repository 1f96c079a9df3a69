import { definePort } from "./port"

/** Where the registries tell of a feature's step, decorator or handler that threw and was skipped. */
export const failures = definePort("failures", { report(_error: unknown): void {} })

const reported = new WeakSet<object>()

/** Once for each function: one that fails for an item fails again whenever that item is drawn. */
export function reportFailure(culprit: object, place: string, error: unknown): void {
  if (reported.has(culprit)) return
  reported.add(culprit)
  console.error(`A feature failed in '${place}' and was skipped`, error)
  failures.report(error)
}

/** How far a chain has come. A failure of its own default is no feature's, and stays loud. */
export const Progress = { Open: 0, InDefault: 1, Answered: 2 } as const
export type Progress = (typeof Progress)[keyof typeof Progress]
