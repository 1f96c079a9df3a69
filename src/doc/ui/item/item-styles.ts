import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"

export interface StyleContext {
  theme: Theme
  font: FontMetrics
  /** Below the page's root, which is at 0. */
  zoomDepth: number
  /** Inside the layout family: a board begins at 0 again. */
  contextDepth: number
  itemType: string
}

type StyleFunction = (context: StyleContext) => StyleRecord

/** What a layout adds to the look of its rows and of everything below them. */
export interface ItemStyles {
  children: StyleFunction
  item: StyleFunction
  nameContainer: StyleFunction
  nameContent: StyleFunction
  noteContainer: StyleFunction
}

export type ItemStylePart = keyof ItemStyles

const parts: ItemStylePart[] = ["children", "item", "nameContainer", "nameContent", "noteContainer"]
const none = () => ({})

export function withDefaultStyles(styles: Partial<ItemStyles>): ItemStyles {
  return Object.fromEntries(parts.map(part => [part, styles[part] ?? none])) as unknown as ItemStyles
}

/** Several layers as one. Later ones win, key by key. */
export function combineStyles(...layers: (Partial<ItemStyles> | undefined)[]): ItemStyles {
  return Object.fromEntries(
    parts.map(part => [
      part,
      (context: StyleContext) => Object.assign({}, ...layers.map(layer => layer?.[part]?.(context))),
    ]),
  ) as unknown as ItemStyles
}

// Layers tell the first two levels apart, so deeper rows share their classes.
const DEEPEST = 3
const cache = new WeakMap<ItemStyles, WeakMap<Theme, WeakMap<FontMetrics, Map<string, string>>>>()

/** The class of one part of a row, made once for each look and level. */
export function styleClass(styles: ItemStyles, part: ItemStylePart, context: StyleContext): string {
  const byTheme = getOrMake(cache, styles, () => new WeakMap<Theme, WeakMap<FontMetrics, Map<string, string>>>())
  const byFont = getOrMake(byTheme, context.theme, () => new WeakMap<FontMetrics, Map<string, string>>())
  const classes = getOrMake(byFont, context.font, () => new Map<string, string>())
  const zoomDepth = Math.min(context.zoomDepth, DEEPEST)
  const contextDepth = Math.min(context.contextDepth, DEEPEST)
  const key = `${part}/${zoomDepth}/${contextDepth}/${context.itemType}`
  let name = classes.get(key)
  if (name === undefined) {
    name = cssClass(styles[part]({ ...context, zoomDepth, contextDepth }))
    classes.set(key, name)
  }
  return name
}

function getOrMake<K extends object, V>(map: WeakMap<K, V>, key: K, make: () => V): V {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = make()))
  return value
}
