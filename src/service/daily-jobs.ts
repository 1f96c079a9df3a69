import type { Db } from "./storage/data-folder"

const hour = 3_600_000

/** Work that is done once on every day on which the service runs. A job that fails is tried again an hour later. */
export class DailyJobs {
  readonly #jobs = new Map<string, () => unknown>()
  readonly #timers: NodeJS.Timeout[]
  #running: Promise<void> | undefined
  #isStopped = false

  constructor(
    readonly db: Db,
    readonly now: () => number,
    readonly report: (name: string, error: unknown) => void,
  ) {
    this.#timers = [setTimeout(() => this.runDue(), 10_000).unref(), setInterval(() => this.runDue(), hour).unref()]
  }

  /** The name is stored with the day of the last run, so that a restart doesn't run the job again. */
  add(name: string, job: () => unknown): void {
    this.#jobs.set(name, job)
  }

  runDue(): Promise<void> {
    this.#running ??= this.#runInTurn().finally(() => {
      this.#running = undefined
    })
    return this.#running
  }

  async stop(): Promise<void> {
    this.#isStopped = true
    for (const timer of this.#timers) clearTimeout(timer)
    await this.#running
  }

  async #runInTurn() {
    const today = new Date(this.now()).toISOString().slice(0, 10)
    for (const [name, job] of this.#jobs) {
      if (this.#isStopped) return
      try {
        if (this.db.prepare("SELECT 1 FROM job_runs WHERE name = ? AND day = ?").get(name, today)) continue
        await job()
        this.db.prepare("INSERT OR REPLACE INTO job_runs (name, day) VALUES (?, ?)").run(name, today)
      } catch (error) {
        this.report(name, error)
      }
    }
  }
}
