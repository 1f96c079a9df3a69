/*
 * Runs a copy of the wait check on a temporary tree with a single source file and reads its error
 * output, which stays empty when the code passes.
 */
import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join, resolve } from "node:path"
import { expect, onTestFinished, test } from "vitest"

/** What the check says of a feature with this code. */
function check(code: string) {
  const root = mkdtempSync(join(tmpdir(), "plorin-waits-"))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  write("src/doc/dates/feature.ts", `async function run() {\n${code}\n}`)
  write("scripts/package.json", '{ "type": "module" }')
  // The copied script imports vite, which Node looks for in node_modules of the folders above it.
  symlinkSync(resolve("node_modules"), join(root, "node_modules"), "junction")
  copyFileSync("scripts/check-waits.mjs", join(root, "scripts/check-waits.mjs"))
  return spawnSync(process.execPath, [join(root, "scripts/check-waits.mjs")], { encoding: "utf8" }).stderr
}

test.each([
  "await fetch('/'); addChild(item)",
  "await fetch('/'); element.focus()",
  "await fetch('/'); view.returnCaret()",
  "fetch('/').then(addChild)",
  "setTimeout(() => view.navigate(item))",
])("refused: %s", code => {
  expect(check(code)).toContain("feature.ts:2: ")
})

test("what goes before the wait, moves nothing, or asks whether the user has acted may stay", () => {
  // The check doesn't look into the arguments of unlessActed, since beforeWait made it. Called
  // directly after the await, addChild would be refused.
  expect(
    check(
      "addChild(); const unlessActed = view.beforeWait(); await fetch('/'); getPlace(); unlessActed(() => addChild())",
    ),
  ).toBe("")
})
