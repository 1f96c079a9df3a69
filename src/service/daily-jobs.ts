import type { Db } from "./storage/data-folder"

const hour = 3_600_000
const day = 24 * hour

/** After a longer pause the clock may have run ahead for a moment. What was removed by it then would be gone for good. */
const longestPause = 60 * day

/** Gets the time by which it may remove what is old, and a signal that the service ends: a long job stops then. */
type Job = (time: number, ending: AbortSignal) => unknown

/**
 * Work that is done once on every day on which the service runs, or every hour. A job that fails is tried again an hour
 * later. One that has ended the service twice waits for the next day, or it would do so after every start.
 */
export class DailyJobs {
  readonly #jobs = new Map<string, { job: Job; isHourly: boolean }>()
  readonly #timers: NodeJS.Timeout[]
  #running = Promise.resolve()
  readonly #ending = new AbortController()
  readonly #lastDay
  readonly #noteDay
  readonly #forget

  constructor(
    db: Db,
    readonly now: () => number,
    readonly report: (name: string, error: unknown) => void,
  ) {
    this.#lastDay = db.prepare("SELECT day FROM job_runs WHERE name = ?").pluck()
    this.#noteDay = db.prepare("INSERT OR REPLACE INTO job_runs (name, day) VALUES (?, ?)")
    this.#forget = db.prepare("DELETE FROM job_runs WHERE name = ?")
    this.#timers = [setTimeout(() => this.runDue(), 10_000).unref(), setInterval(() => this.runDue(), hour).unref()]
  }

  /** The name is stored with the day of the last run, so that a restart doesn't run the job again. */
  add(name: string, job: Job, isHourly = false): void {
    this.#jobs.set(name, { job, isHourly })
  }

  /** Comes after a run that is on its way: that one may have begun on the day before. */
  runDue(): Promise<void> {
    this.#running = this.#running.then(() => this.#runInTurn())
    return this.#running
  }

  async stop(): Promise<void> {
    this.#ending.abort()
    for (const timer of this.#timers) clearTimeout(timer)
    await this.#running
  }

  async #runInTurn() {
    const { signal } = this.#ending
    const now = this.now()
    const today = new Date(now).toISOString().slice(0, 10)
    for (const [name, { job, isHourly }] of this.#jobs) {
      if (signal.aborted) return
      try {
        const last = this.#lastDay.get(name) as string | undefined
        if (last === today && !isHourly) continue
        const mark = `${name}, not ended`
        const former = this.#lastDay.get(mark)
        if (former === `${today} twice`) continue
        this.#noteDay.run(mark, former === today ? `${today} twice` : today)
        const dayAfter = last ? Date.parse(last) + day : now
        try {
          await job(now - dayAfter > longestPause ? dayAfter : now, signal)
        } finally {
          this.#forget.run(mark)
        }
        this.#noteDay.run(name, today)
      } catch (error) {
        if (!signal.aborted) this.report(name, error)
      }
    }
  }
}
