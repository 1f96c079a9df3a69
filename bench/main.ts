/*
 * Runs the benches named on the command line, or all of them when none is named. Each gets the
 * number of items and of runs, and is awaited before the next one starts, so that they don't
 * disturb each other's times.
 */
import { parseArgs } from "node:util"
import { benchBoard } from "./board"
import { benchDrag } from "./drag"
import { benchExport } from "./export"
import { benchFiles } from "./files"
import { benchLinks } from "./links"
import { benchModel } from "./model"
import { benchOdd } from "./odd"
import { benchPage } from "./page"
import { benchSearch } from "./search"
import { benchService } from "./service"
import { benchTouch } from "./touch"
import { benchUpdates } from "./updates"

/**
 * The keys are the names to type, and their order here is the order of the runs, whatever the
 * order on the command line.
 */
const benches = {
  page: benchPage,
  board: benchBoard,
  search: benchSearch,
  links: benchLinks,
  export: benchExport,
  updates: benchUpdates,
  drag: benchDrag,
  files: benchFiles,
  touch: benchTouch,
  odd: benchOdd,
  model: benchModel,
  service: benchService,
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { items: { type: "string", default: "100000" }, runs: { type: "string", default: "60" } },
})
/**
 * Checked before anything runs, so a mistyped name fails at once and not after a long bench.
 */
const unknown = positionals.find(name => !Object.hasOwn(benches, name))
if (unknown)
  throw new Error(`There is no bench "${unknown}": name ${Object.keys(benches).join(", ")}, or none for all.`)

for (const [name, bench] of Object.entries(benches)) {
  if (!positionals.length || positionals.includes(name)) await bench(Number(values.items), Number(values.runs))
}
