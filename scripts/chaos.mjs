// Runs the random test of sync over many seeds: npm run chaos -- --seeds 500 [--first 1] [--steps 60] [--jobs 8] [--notes]
import { fork } from "node:child_process"
import { existsSync } from "node:fs"
import { availableParallelism } from "node:os"
import { fileURLToPath } from "node:url"
import { parseArgs } from "node:util"
import { prepare } from "./setup.mjs"

// Node gives process.send only to a process started with a channel, as fork does. So this one file
// is both the lead and its workers.
if (process.send) await work()
else await lead()

async function lead() {
  const { values } = parseArgs({
    options: {
      seeds: { type: "string", default: "200" },
      first: { type: "string", default: "1" },
      steps: { type: "string", default: "60" },
      jobs: { type: "string", default: String(availableParallelism()) },
      notes: { type: "boolean", default: false },
    },
  })
  await prepare()
  const first = Number(values.first)
  // The end is left out: first 1 with 200 seeds runs 1 to 200.
  const end = first + Number(values.seeds)
  /** @type {number[]} */
  const failed = []
  let next = first
  let done = 0

  // The service syncs its database to the disk after every change: memory makes that quick.
  const env = { ...process.env, ...(existsSync("/dev/shm") && { TMPDIR: "/dev/shm" }) }
  // Never more workers than seeds: eight jobs for three seeds start three.
  const workers = Array.from({ length: Math.min(Number(values.jobs), end - first) }, () => {
    const worker = fork(fileURLToPath(import.meta.url), { env })
    // Hands out one seed at a time, so quick workers take more of them. With none left, closing
    // the channel lets the worker exit.
    const give = () => {
      if (next < end) worker.send({ seed: next++, steps: Number(values.steps) })
      else worker.disconnect()
    }
    worker.on("message", (/** @type {any} */ { seed, error, notes }) => {
      // A worker's first message has no seed: it only asks for work.
      if (seed !== undefined) done += 1
      if (error) {
        failed.push(seed)
        console.log(`\nSeed ${seed}: ${error}${values.notes ? `\n${notes}` : ""}`)
      }
      give()
    })
    // Waits for the exit and not for a message, so a worker that dies can't block the end. Its
    // seed stays uncounted, which the check of done reports.
    return new Promise(resolve => worker.once("exit", resolve))
  })
  await Promise.all(workers)

  if (done < end - first) console.log(`Only ${done} of ${end - first} seeds were run.`)
  console.log(failed.length ? `\nFailed seeds: ${failed.sort((a, b) => a - b).join(" ")}` : `${done} seeds passed.`)
  process.exitCode = failed.length || done < end - first ? 1 : 0
}

async function work() {
  // Installed only now.
  const { runnerImport } = await import("vite")
  const { module } = await runnerImport("./src/testing/chaos.ts")
  process.on("message", async (/** @type {any} */ { seed, steps }) => {
    /** @type {string[]} */
    const notes = []
    let error
    try {
      await module.runChaos(seed, { steps, note: (/** @type {string} */ line) => notes.push(line) })
    } catch (/** @type {any} */ failure) {
      // A message that starts with the error's name is shown alone, any other failure with its
      // stack.
      error = failure.message.startsWith(failure.name) ? failure.message : (failure.stack ?? String(failure))
    }
    process.send?.({ seed, error, notes: error && notes.join("\n") })
  })
  // Reports ready only after the listener is set, so that the first seed isn't missed.
  process.send?.({})
}
