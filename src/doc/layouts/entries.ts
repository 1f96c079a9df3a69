import { ioc } from "../../metal/registries"
import type { IconName } from "../../org/kit/icons/icon"
import type { Item } from "../classes/item"
import type { LayoutMode } from "./item-type"

declare module "../../metal/keys" {
  interface Services {
    [key: `item-type-picker:${string}`]: ItemTypeEntry
    [key: `slash.commands:${string}`]: SlashCommand
    slash: SlashMenu
  }
}

/** A choice of the type picker, which lists the keys of the configuration "item-type-picker". */
export interface ItemTypeEntry {
  label: string
  icon: IconName
  layoutModeKey: LayoutMode
  hidden?(item: Item): boolean
  /** Runs after the picker has set the type. */
  onSelect?(item: Item): void
}

/** A command of the menu that "/" opens, which lists the keys of the configuration "slash". */
export interface SlashCommand {
  group: "Type" | "Actions"
  /** Read each time the menu is built, so a getter may depend on the item. */
  readonly label: string
  icon: IconName
  /** Found by the filter, but never shown. */
  aliases?: string[]
  clarifyingText?: string
  available?(item: Item | undefined): boolean
  /** Runs when the typed "/" and filter have left the text, before the next key. */
  execute(context: SlashContext): void
}

export interface SlashMenu {
  /** The user has opened the menu before, on whatever device. True until the stored flag is read. */
  readonly discovered: boolean
}

export interface SlashContext {
  /** The item with the caret. */
  items: [Item]
}

/** A new board or dashboard shows what its columns or cards hold, wherever it is mirrored. */
export function expandChildrenEverywhere(item: Item): void {
  const original = item.toDestination()
  for (const place of [item, original, ...ioc("mirrors-of")(original)]) {
    for (const child of place.initChildrenIfNeeded()) child.isExpanded = true
  }
}
