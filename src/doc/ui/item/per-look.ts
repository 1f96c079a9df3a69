import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"

/** Makes something once for each theme and font: rows are drawn too often to make their classes anew. */
export function perLook<Made>(make: (theme: Theme, font: FontMetrics) => Made) {
  const byTheme = new WeakMap<Theme, WeakMap<FontMetrics, { made: Made }>>()
  return (theme: Theme, font: FontMetrics): Made => {
    let byFont = byTheme.get(theme)
    if (!byFont) byTheme.set(theme, (byFont = new WeakMap()))
    let entry = byFont.get(font)
    if (!entry) byFont.set(font, (entry = { made: make(theme, font) }))
    return entry.made
  }
}
