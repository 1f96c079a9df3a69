/*
 * Checks how mirrors come out in the plain text export, on trees built without a page. Each case
 * names the items to export by id and gives the whole text, where a lone item is a title and
 * several are list entries.
 */
import { beforeAll, expect, test } from "vitest"
import { initializeAppState, updateState } from "../../../org/state/store"
import { outline } from "../../../testing/outline"
import { ExportFormat, exporters } from "./exporters"

beforeAll(() => {
  initializeAppState({ settings: {} })
  // Keeps completed items out of the export, which the case with the hidden original relies on.
  updateState({ showCompleted: false })
})

test.each([
  {
    name: "is written with its children where the original isn't, though it was never opened",
    items: "plan(step) hold(mirr>plan)",
    exported: "hold",
    text: "hold\n\n- plan\n  - step\n",
  },
  {
    name: "is only named where its original is written",
    items: "hold(mirr>plan) plan(step)",
    exported: "hold plan",
    text: "- hold\n  - plan\n- plan\n  - step\n",
  },
  {
    name: "stands for an original that is hidden with a completed item",
    items: "home(done(plan(step)) hold(mirr>plan))",
    exported: "home",
    text: "home\n\n- hold\n  - plan\n    - step\n",
  },
  {
    name: "of what holds the exported item shows the rest, and comes to an end",
    items: "home(work(mirr>home) paint)",
    exported: "work",
    text: "work\n\n- home\n  - work\n  - paint\n",
  },
])("a mirror $name", ({ items, exported, text }) => {
  const tree = outline(items)
  // Only one case has an item "done"; in the others the mark lands on a throwaway object.
  Object.assign(tree.getItemById("done") ?? {}, { cp: 1 })
  const references = exported.split(" ").map(id => tree.getItemById(id)!.projectReference)
  expect(exporters[ExportFormat.Text](references)).toBe(text)
})
