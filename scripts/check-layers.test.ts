/*
 * Runs the layer check as a process of its own on a small tree in a temporary folder and judges it
 * by exit status and error output. Each case lays its files over one tree that passes, so a
 * refusal comes from what the case adds or replaces.
 */
import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, onTestFinished, test } from "vitest"

const sound = {
  "metal/app.ts": "",
  "doc/plugins/pin/index.ts": 'import "./icon"\nimport "../../../metal/app"',
  "doc/plugins/pin/icon.ts": "",
  "doc/plugins/todo/index.ts": 'import type { Icon } from "../pin/icon"',
  "doc/start/provider-list.ts": 'const load = () => import("../plugins/pin")',
}

/** What the check says of a small tree with these files and these further entries in its last line. */
function check(files: Record<string, string>, entries: string[] = []) {
  const root = mkdtempSync(join(tmpdir(), "plorin-layers-"))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  for (const [path, text] of Object.entries({ ...sound, ...files })) write(`src/${path}`, text)
  const layers = [["metal"], ["doc/plugins"], ["doc/start", ...entries]]
  write("scripts/layers.json", JSON.stringify({ layers, apart: {}, doors: [] }))
  const script = join(root, "scripts/check-layers.mjs")
  // The script gets no arguments, so only the place of this copy ties it to the temporary tree.
  copyFileSync(join(import.meta.dirname, "check-layers.mjs"), script)
  const { status, stderr } = spawnSync(process.execPath, [script], { encoding: "utf8" })
  return { status, stderr }
}

test("a sound tree passes", () => {
  expect(check({})).toEqual({ status: 0, stderr: "" })
})

test.each<[string, Record<string, string>, string[]?]>([
  ["imports upwards", { "metal/port.ts": 'import "../doc/start/provider-list"' }],
  ["circle", { "doc/plugins/pin/icon.ts": 'import "./index"' }],
  ["doc/start/late is deeper than two names", {}, ["doc/start/late"]],
  ["src/doc/stray has no line", { "doc/stray/alone.ts": "" }],
  ["only the provider list imports", { "doc/plugins/todo/index.ts": 'import { Icon } from "../pin/icon"' }],
  ["only the provider list imports", { "doc/start/init.ts": 'const load = () => import("../plugins/pin")' }],
])("refused: %s", (why, files, entries) => {
  // The title is also the text to find, so rewording a message of the check means changing its
  // row.
  expect(check(files, entries)).toEqual({ status: 1, stderr: expect.stringContaining(why) })
})
