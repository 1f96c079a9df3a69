import { availableParallelism } from "node:os"
import { playwright } from "@vitest/browser-playwright"
import { defineConfig } from "vitest/config"
import { findChromium } from "./scripts/find-chromium.mjs"

const executablePath = findChromium()
const quiet = ["--disable-quic", "--disable-background-networking", "--disable-component-update", "--disable-sync"]

// A browser with its page, its workers and the test that drives it keeps two cores busy.
const browsers = Math.max(1, Math.floor(availableParallelism() / 2))

// On a machine that is busy with something else a test takes many times as long. Only one that hangs meets these limits.
const patience = {
  setupFiles: "./src/testing/patience.ts",
  expect: { poll: { timeout: 60_000 } },
  testTimeout: 600_000,
  hookTimeout: 600_000,
}

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        test: {
          ...patience,
          name: "unit",
          include: ["src/**/*.test.{ts,tsx}", "scripts/**/*.test.ts"],
          exclude: ["**/*.browser.test.*", "**/*.app.test.*"],
        },
      },
      {
        test: {
          ...patience,
          name: "page",
          setupFiles: [patience.setupFiles, "./src/testing/fresh-browser.ts"],
          include: ["src/**/*.browser.test.{ts,tsx}"],
          maxWorkers: browsers,
          sequence: { groupOrder: 1 },
          browser: {
            connectTimeout: 300_000,
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { ...(executablePath && { executablePath }), args: quiet } }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          ...patience,
          name: "app",
          setupFiles: [patience.setupFiles, "./src/testing/app/after-tests.ts"],
          include: ["test/**/*.test.ts", "src/**/*.app.test.ts"],
          globalSetup: "./src/testing/app/build.ts",
        },
      },
    ],
  },
})
