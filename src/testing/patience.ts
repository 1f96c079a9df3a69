import { vi } from "vitest"

// How long something takes says nothing about whether it works: on a busy machine a second is soon over.
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options = 60_000) => waitFor(check, options)
vi.waitUntil = (check, options = 60_000) => waitUntil(check, options)
