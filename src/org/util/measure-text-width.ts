import { LruCache } from "./lru-cache"

const widths = new LruCache<number>(512)
let context: CanvasRenderingContext2D | null | undefined

/** The width of a text in a font, in px. 0 where nothing can be drawn. */
export function measureTextWidth(text: string, font: string): number {
  const key = `${font}/${text}`
  const known = widths.get(key)
  if (known !== null) return known
  context ??= globalThis.document?.createElement("canvas").getContext("2d")
  if (!context) return 0
  context.font = font
  const { width } = context.measureText(text)
  widths.set(key, width)
  return width
}
