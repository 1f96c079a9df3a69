// The service alone, with the page for browsers.
process.env.PLORIN_SHELL = "none"
await import("./start.mjs")
