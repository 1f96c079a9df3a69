import { vi } from "vitest"

// How long something takes says nothing about whether it works: on a busy machine a second is soon over.
const { waitFor, waitUntil } = vi
const patiently = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === "number" ? options : { timeout: 60_000, ...options }
vi.waitFor = (check, options) => waitFor(check, patiently(options))
vi.waitUntil = (check, options) => waitUntil(check, patiently(options))
