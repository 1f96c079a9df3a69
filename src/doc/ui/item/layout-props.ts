import type { ReactNode, RefObject } from "react"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import type { UserSettings } from "../../../org/state/app-state"
import type { Item } from "../../classes/item"
import type { ItemStyles } from "./item-styles"

/** The few fields of the application state that rows show. Other changes of the state reach no row. */
export interface RowAppState {
  searchQuery: string
  showCompleted: boolean
  settings: UserSettings
  print: boolean
}

export interface ItemTypeContext {
  itemType: "bullet" | "board"
  depth: number
}

/** A gap in a list: successive rows that aren't rendered, between or before some that are. */
export interface RowGap {
  firstRow: number
  rows: number
  /** In a strip of columns. Elsewhere each row counts as a line high. */
  size?: { width: number; minHeight: number }
}

export type Drawn = (Item | RowGap)[]

/**
 * By `rowKey`: which of an item's visible children are drawn, and how many they are. `checkSum` changes with the rows
 * drawn inside.
 */
export type RenderBudgets = Record<string, { value: number; checkSum: number; drawn?: Drawn }>

/** What layouts and lists hand down. */
export interface LayoutProps {
  item: Item
  /** A changed item has another version, which draws its row again. */
  version: number
  appState: RowAppState
  isRoot?: boolean
  depth: number
  isMainContainer?: boolean
  itemTypeContext: ItemTypeContext
  styles: ItemStyles
  maxToRenderByParent: RenderBudgets
  renderBeforeName?: ReactNode
}

export interface ItemRowProps extends Omit<LayoutProps, "maxToRenderByParent"> {
  containerRef?: RefObject<HTMLDivElement | null>
  /** What the item's children are shown in. `children` follow it. */
  drawList?(theme: Theme, font: FontMetrics): ReactNode
  children?: ReactNode
  renderAfterName?: ReactNode
  typeClassName?: string
  onScroll?(): void
  onContentFocus?(): void
  onContentBlur?(): void
}
