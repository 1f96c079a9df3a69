/*
 * Plays several starts of the service by building a new DailyJobs over one shared in-memory
 * database, so that the rows one start leaves in job_runs decide what the next one runs.
 */
import { setImmediate as letOthersRun } from "node:timers/promises"
import Database from "better-sqlite3"
import { expect, test } from "vitest"
import { DailyJobs } from "./daily-jobs"

test("a job that has ended the service twice waits for the next day, and those behind it run", async () => {
  const db = new Database(":memory:")
  db.exec("CREATE TABLE job_runs (name TEXT PRIMARY KEY, day TEXT NOT NULL)")
  let now = Date.UTC(2025, 0, 6, 9)
  const runsAfterStart = async () => {
    const runs: string[] = []
    const jobs = new DailyJobs(
      db,
      () => now,
      () => {},
    )
    // For this one, the service is gone before the job is done.
    jobs.add("deadly", () => new Promise(() => runs.push("deadly")))
    jobs.add("other", () => runs.push("other"))
    // Not awaited, since this promise never settles while "deadly" hangs; the turn of the event
    // loop below is enough for the jobs to begin.
    void jobs.runDue()
    await letOthersRun()
    return runs
  }
  const starts = async () => [await runsAfterStart(), await runsAfterStart(), await runsAfterStart()]
  expect(await starts()).toEqual([["deadly"], ["deadly"], ["other"]])
  // The mark left behind reads "2025-01-06 twice", which doesn't match the new day, so "deadly"
  // gets two tries again.
  now += 86_400_000
  expect(await starts()).toEqual([["deadly"], ["deadly"], ["other"]])
})
