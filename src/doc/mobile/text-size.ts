import { useFont } from "../../org/kit/style/font-context"
import type { FontMetrics } from "../../org/kit/style/font-metrics"
import { useAppStateSelector } from "../../org/state/react-bindings"

export const TEXT_SIZES = { least: 12, usual: 19, most: 28 }

/** The size of names in px, as the user set it on this device. */
export function useTextSize(): number {
  const size = useAppStateSelector(state => state?.settings.font_size) || TEXT_SIZES.usual
  return Math.min(Math.max(size, TEXT_SIZES.least), TEXT_SIZES.most)
}

/** Rows keep their classes by the record, so each is made only once. */
const sized = new WeakMap<FontMetrics, FontMetrics[]>()

/** The user's font in the user's text size. Rows take all their measures from it. */
export function useRowFont(): FontMetrics {
  const font = useFont()
  const size = useTextSize()
  const bySize = sized.get(font) ?? []
  sized.set(font, bySize)
  const line = Math.round((22 * size) / 17)
  const title = Math.max(font.selectedNameFontSize, size + 4)
  bySize[size] ??= {
    ...font,
    defaultFontSize: `${size}px`,
    defaultLineHeight: line,
    minHeight: line,
    descendantPaddingTop: 4,
    descendantNoteFontSize: `${Math.max(11, Math.round(0.78 * size))}px`,
    selectedNameFontSize: title,
    selectedNameLineHeight: Math.round(1.25 * title),
  }
  return bySize[size]
}
