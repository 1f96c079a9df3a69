import type { FunctionComponent, ReactNode } from "react"
import type { PopupController, PopupTarget, Responder } from "../../editor/signals"
import type { IconName } from "../../org/kit/icons/icon"
import type { Anchor } from "../../org/kit/primitives/floating-box"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"

/** An entry of the header's menu. It is made once and read at every render, so what changes must be a getter. */
export interface MoreMenuEntry {
  readonly icon?: IconName
  readonly label: string
  readonly subtext?: string
  readonly shortcut?: string
  readonly href?: string
  readonly hidden?: boolean
  readonly disabled?: boolean
  /** Marks the entry, and the menu's button with it. */
  readonly blueDot?: boolean
  onSelect?(): void
}

/** An entry of the menu beside a selection of items. */
interface SelectionMenuEntry {
  label: string
  shortcut?: string
  hidden?(): boolean
  onSelect(): void
}

/** A row that a feature adds to the menu of one item. */
export interface ItemMenuElement {
  icon?: IconName
  label: string
  shortcut?: string
  action(): void
}

/** Something about an item that is on or off, offered below the item's types. */
export interface ItemTypeBehavior {
  icon: IconName
  label: string
  on: boolean
  onToggle(): void
}

/** What the link feature hands to the popup's frame. */
export interface LinkEditor {
  popup: PopupController & Responder & { dismiss(): unknown; readonly anchor: Anchor }
  /** Draws the form for the popup's target. */
  form(target: PopupTarget): ReactNode
}

declare module "../../metal/keys" {
  interface Services {
    /** Shown where the configuration "layout.mouse.more-menu.groups" lists the key. */
    [key: `more-menu.${string}`]: MoreMenuEntry
    /** Shown where the configuration "item-selection-menu" lists the key. */
    [key: `item-selection-menu:${string}`]: SelectionMenuEntry

    // What menus open. While nobody registers one, its entries are left out.
    "settings:dialog": (highlight?: string) => void
    "help:dialog": () => void
    "export:dialog": (references: Reference[], ignoreSearch?: boolean) => void
    "share:dialog": { openForItem(item: Item): void }
    "link:editor": LinkEditor
    /** Takes the place of header, menus and popups on touch screens. */
    "mobile:layout": FunctionComponent
  }
  interface SlotProps {
    "item-menu:items": { item: Item; hideItemMenu?: () => void }
    /** Decorators append to `elements` and pass the props on. */
    "item:menu:elements": { item: Item; isReadOnly: boolean; elements: ItemMenuElement[] }
    /** Rows under the title of the share dialog. */
    "sharing:title:after": { item: Item; pieces: (() => ReactNode)[] }
    "app:link-teaser": Record<never, never>
    "app:date-autocomplete": Record<never, never>
    "app:date-popover": { projectId: string | null }
  }
  interface ReactorEvents {
    "ItemPicker/render": { item: Item; picker: { behaviors: ItemTypeBehavior[] } }
  }
}
