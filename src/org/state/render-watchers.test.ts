/*
 * Calls the registered watchers by hand, as a root render would, to check when an action runs, and
 * checks that a render memo starts counting its calls afresh with each new token.
 */
import { expect, test } from "vitest"
import { createRenderMemo } from "../kit/hooks/create-render-memo"
import { renderWatchers, watchRender } from "./render-watchers"

test("a watcher runs on the first render and when a selected value has changed", () => {
  const runs: string[] = []
  let selected: unknown[] = [1, 2]
  watchRender(() => runs.push("once"))
  watchRender(
    () => runs.push(selected.join()),
    () => selected,
  )
  // [1] runs nothing: only the positions of the new list are compared, so [1, 2] stays kept and
  // [1, 3] then differs at its second value.
  const renders = [[1, 2], [1, 2], [1], [1, 3], [1, 3]]
  for (const values of renders) {
    selected = values
    for (const watcher of renderWatchers) watcher({} as any, {} as any, {} as any)
  }
  expect(runs).toEqual(["once", "1,2", "1,3"])
})

test("a render memo keeps one result for each call of a render", () => {
  const memo = createRenderMemo()
  let made = 0
  const render = (token: object, ...values: unknown[]) => values.map(value => memo(token, () => ++made, [value]))
  expect([render({}, "a", "b"), render({}, "a", "c"), render({}, "a", "c")]).toEqual([
    [1, 2],
    [1, 3],
    [1, 3],
  ])
})
