import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import type { LayoutProps } from "./layout-props"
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
export function combineStyles(...layers: Partial<ItemStyles>[]): ItemStyles {
  const combine =
    (part: keyof ItemStyles): StyleFunction =>
    context =>
      Object.assign({}, ...layers.map(layer => layer[part]?.(context)))
  return {
    children: combine("children"),
    item: combine("item"),
    nameContainer: combine("nameContainer"),
    nameContent: combine("nameContent"),
    noteContainer: combine("noteContainer"),
  }
}

export type LayoutClasses = Record<keyof ItemStyles, string>

const newClasses = () => perLook(() => ({}) as Record<string, LayoutClasses[][]>)
const classesByStyles = new WeakMap<ItemStyles, ReturnType<typeof newClasses>>()

/** The classes that a layout gives the parts of a row, made once for each look and level. */
export function layoutClasses(place: Place, theme: Theme, font: FontMetrics): LayoutClasses {
  const { styles, itemTypeContext } = place
  const { itemType } = itemTypeContext
  let byLook = classesByStyles.get(styles)
  if (!byLook) classesByStyles.set(styles, (byLook = newClasses()))
  const byLevel = (byLook(theme, font)[itemType] ??= [])
  const zoomDepth = place.depth
  const contextDepth = itemTypeContext.depth
  const byContext = (byLevel[zoomDepth] ??= [])
  return (byContext[contextDepth] ??= makeClasses(styles, { theme, font, zoomDepth, contextDepth, itemType }))
}

type Place = Pick<LayoutProps, "styles" | "depth" | "itemTypeContext">

function makeClasses(styles: ItemStyles, context: StyleContext): LayoutClasses {
  const classOf = (style: StyleFunction) => {
    const record = style(context)
    return Object.keys(record).length ? cssClass(record) : ""
  }
  return Object.fromEntries(Object.entries(styles).map(([part, style]) => [part, classOf(style)])) as LayoutClasses
}
