import { createRequire } from "node:module"

const listed: string[] = createRequire(import.meta.url)("big-list-of-naughty-strings")

/** Texts that are known to break programs: scripts, injections, control characters, reserved names. */
export const naughtyStrings = [
  ...listed,
  "__proto__",
  "constructor",
  "javascript:alert(1)",
  "a\r\nBcc: eve@example.org",
]
