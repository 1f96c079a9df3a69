import type { FontMetrics } from "../kit/style/font-metrics"
import type { Theme } from "../kit/style/theme"
import type { AppState } from "./app-state"

type RenderWatcher = (state: AppState, theme: Theme, font: FontMetrics) => void

/** The root view calls each of them on every render. */
export const renderWatchers: RenderWatcher[] = []

/** Runs the action on the first root render, then whenever one of the selected values has changed. */
export function watchRender(
  action: (theme: Theme, font: FontMetrics) => void,
  selector: (...args: Parameters<RenderWatcher>) => unknown[] = () => [true],
): void {
  let kept: unknown[] | undefined
  renderWatchers.push((...args) => {
    const selected = selector(...args)
    if (kept && selected.every((value, index) => Object.is(value, kept![index]))) return
    kept = selected
    action(args[1], args[2])
  })
}
