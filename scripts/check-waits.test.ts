import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join, resolve } from "node:path"
import { expect, onTestFinished, test } from "vitest"

const movers = {
  "doc/commands/items/index.ts": 'export * from "./create-item"',
  "doc/commands/items/create-item.ts": "export function addChild() {}\nexport const getPlace = () => 0",
  "org/ports/view.ts": "export const view = {}",
}

/** What the check says of a feature with this code. */
function check(code: string) {
  const root = mkdtempSync(join(tmpdir(), "plorin-waits-"))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  const imports =
    'import { addChild as add, getPlace } from "../commands/items"\nimport { view } from "../../org/ports/view"'
  for (const [path, text] of Object.entries(movers)) write(`src/${path}`, text)
  write("src/doc/dates/feature.ts", `${imports}\nasync function run() {\n${code}\n}`)
  write("scripts/package.json", '{ "type": "module" }')
  symlinkSync(resolve("node_modules"), join(root, "node_modules"), "junction")
  copyFileSync("scripts/check-waits.mjs", join(root, "scripts/check-waits.mjs"))
  return spawnSync(process.execPath, [join(root, "scripts/check-waits.mjs")], { encoding: "utf8" }).stderr
}

test.each([
  "await fetch('/'); add()",
  "await fetch('/'); element.focus()",
  "await fetch('/'); view.noteNeighbour(item)()",
  "fetch('/').then(add)",
  "setTimeout(() => view.navigate(item))",
])("refused: %s", code => {
  expect(check(code)).toContain("feature.ts:4: ")
})

test("what goes before the wait, moves nothing, or asks whether the user has acted may stay", () => {
  expect(
    check("add(); const unlessActed = view.beforeWait(); await fetch('/'); getPlace(); unlessActed(() => add())"),
  ).toBe("")
})
