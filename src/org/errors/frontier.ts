import { errorReporting } from "./report"

/** The warning about a breached invariant. `reported` settles when it has left the page. */
class FrontierReport {
  get reported(): Promise<void> {
    return errorReporting.config.reporter.flush()
  }
}

/** An invariant with a name. A subclass takes what it judges and says whether it is breached. */
export abstract class Frontier {
  abstract breached(): boolean
  abstract details(): string

  /** Reports a breach. If the check itself fails, the invariant counts as kept. */
  static cross<A extends unknown[]>(this: new (...args: A) => Frontier, ...args: A): FrontierReport | undefined {
    try {
      const frontier = new this(...args)
      if (!frontier.breached()) return undefined
      const message = `Frontier ${this.name} has been breached: ${frontier.details()}`
      errorReporting.config.reporter.warn(new Error(message))
      return new FrontierReport()
    } catch {
      return undefined
    }
  }
}
