import { beforeAll, expect, test } from "vitest"
import { initializeAppState } from "../../../org/state/store"
import { outline } from "../../../testing/outline"
import { ExportFormat, exporters } from "./exporters"

beforeAll(() => initializeAppState({ settings: {} }))

test.each([
  {
    name: "that was never opened is written with its children",
    items: "plan(step) hold(mirr>plan)",
    text: "- plan\n  - step\n- hold\n  - plan\n    - step\n",
  },
  {
    name: "inside its own original comes to an end",
    items: "plan(step mirr>plan)",
    text: "plan\n\n- step\n- plan\n  - step\n  - plan\n",
  },
])("a mirror $name", ({ items, text }) => {
  const references = outline(items).rootProject.children.map(item => item.projectReference)
  expect(exporters[ExportFormat.Text](references)).toBe(text)
})
