import { execFileSync } from "node:child_process"
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"

const root = join(import.meta.dirname, "../../..")

/** A file or folder of the build that this test run made: "page", "node/service.js". */
export const built = (path: string): string => join(process.env.PLORIN_DIST ?? join(root, "dist"), path)

/** Vitest's global set-up. Whole-app tests get a build of their own: `dist` may be stale, or in use. */
export function setup(): () => void {
  const folder = mkdtempSync(join(tmpdir(), "plorin-build-"))
  const remove = () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  // The Node programs look for their packages beside themselves.
  symlinkSync(join(root, "node_modules"), join(folder, "node_modules"), "junction")
  writeFileSync(join(folder, "package.json"), '{ "type": "module" }')
  process.env.PLORIN_DIST = join(folder, "dist")
  try {
    // Vite refuses two builds of one project at once, lest they share a folder. This one has its own.
    const command = ["node_modules/vite/bin/vite.js", "build", "--app", "--bypass-lock", "--logLevel", "error"]
    execFileSync(process.execPath, command, {
      cwd: root,
      env: { ...process.env, NODE_ENV: "production" },
      stdio: ["ignore", 2, 2],
    })
  } catch (error) {
    remove()
    throw error
  }
  return remove
}
