/*
 * Answers which experiments a user is in, from the "EXPERIMENTS" entry among the service's
 * globals. Questions about one name pass through hooks, which may answer before the table; the
 * lists and `dict` read the table alone, so they can differ from `enabled`.
 */
import { hooks } from "../../metal/registries"

declare module "../../metal/keys" {
  interface HookValues {
    /** A step may answer before the service's table does. */
    "experiment:enabled": { name: string }
    "experiment:in": { name: string }
  }
  interface HookAnswers {
    "experiment:enabled": boolean
    "experiment:in": boolean
  }
}

export interface ExperimentEntry {
  /** "test" is the treated group. */
  group: string
  code?: number
}

/** The experiments that the service has put the user in. */
export class Experiments {
  private readonly table: Record<string, ExperimentEntry>

  constructor(globals: [name: string, value: any][] = []) {
    // Without globals or without that entry the table is empty, and every lookup falls through to
    // "not in it".
    this.table = globals.find(([name]) => name === "EXPERIMENTS")?.[1] ?? {}
  }

  all(): { name: string; data: ExperimentEntry }[] {
    return Object.entries(this.table).map(([name, data]) => ({ name, data }))
  }

  active(): { name: string; data: ExperimentEntry }[] {
    return this.all().filter(({ data }) => data.group === "test")
  }

  enabled(name: string): boolean {
    // The fallback looks up the name that arrives through the hook chain, not the outer argument.
    return hooks("experiment:enabled", { name }, ({ name }) => this.entry(name)?.group === "test")
  }

  in(name: string): boolean {
    return hooks("experiment:in", { name }, ({ name }) => this.entry(name) !== undefined)
  }

  inapplicable(name: string): boolean {
    // Also true for a name the table lacks, unless a hook enables it.
    return !this.enabled(name)
  }

  get dict(): Record<string, string> {
    return Object.fromEntries(this.all().map(({ name, data }) => [`exp_${name}`, data.group]))
  }

  private entry(name: string): ExperimentEntry | undefined {
    // A plain lookup of "toString" would find the inherited function and make `in` answer true.
    return Object.hasOwn(this.table, name) ? this.table[name] : undefined
  }
}
