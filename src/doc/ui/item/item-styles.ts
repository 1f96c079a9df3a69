import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { perLook } from "./per-look"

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

const none = () => ({})
const noStyles: ItemStyles = { children: none, item: none, nameContainer: none, nameContent: none, noteContainer: none }

export const withDefaultStyles = (styles: Partial<ItemStyles>): ItemStyles => ({ ...noStyles, ...styles })

/** Several layers as one. Later ones win, key by key. */
export function combineStyles(...layers: (Partial<ItemStyles> | undefined)[]): ItemStyles {
  const combine =
    (part: keyof ItemStyles): StyleFunction =>
    context =>
      Object.assign({}, ...layers.map(layer => layer?.[part]?.(context)))
  return {
    children: combine("children"),
    item: combine("item"),
    nameContainer: combine("nameContainer"),
    nameContent: combine("nameContent"),
    noteContainer: combine("noteContainer"),
  }
}

// Layers tell the first two levels apart, so deeper rows share their classes.
const DEEPEST = 3
const newClasses = () => perLook(() => new Map<string, string>())
const classesByStyles = new WeakMap<ItemStyles, ReturnType<typeof newClasses>>()

/** The class of one part of a row, made once for each look and level. */
export function styleClass(styles: ItemStyles, part: keyof ItemStyles, context: StyleContext): string {
  let byLook = classesByStyles.get(styles)
  if (!byLook) classesByStyles.set(styles, (byLook = newClasses()))
  const classes = byLook(context.theme, context.font)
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
