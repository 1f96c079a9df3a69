import { playwright } from "@vitest/browser-playwright"
import { defineConfig } from "vitest/config"
import { findChromium } from "./scripts/find-chromium.mjs"

const executablePath = findChromium()
const quiet = ["--disable-quic", "--disable-background-networking", "--disable-component-update", "--disable-sync"]

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "unit",
          include: ["src/**/*.test.{ts,tsx}", "scripts/**/*.test.ts"],
          exclude: ["**/*.browser.test.*"],
        },
      },
      {
        test: {
          name: "page",
          include: ["src/**/*.browser.test.{ts,tsx}"],
          browser: {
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
          name: "app",
          include: ["test/**/*.test.ts"],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          fileParallelism: false,
        },
      },
    ],
  },
})
