import type { FunctionComponent, ReactNode, RefObject } from "react"
import type { Item } from "../../classes/item"
import type { ItemContentEditableProps } from "./content/content-editable"

type Piece = () => ReactNode

declare module "../../../metal/keys" {
  interface HookValues {
    "item:mount": Item
    "item:unmount": Item
    "item:render": Item
    "item:classes": { item: Item; classes: string[] }
    /** What a screen reader says of the row that has the caret, besides its text. */
    "item:description": { item: Item; words: string[] }
    /** The component that shows the name. */
    "item:name-component": Item
    "item:is-draggable": Item
  }
  interface HookAnswers {
    "item:classes": string[]
    "item:description": string[]
    "item:name-component": NameComponent
    "item:is-draggable": boolean
  }
  interface SlotProps {
    "item:name:before": { item: Item; pieces: Piece[] }
    "item:prefix": { item: Item }
    "item:placeholder": Item
    "item:name:hoverButtons": { item: Item; buttons: (() => React.ReactElement)[] }
    "item:name:after": { item: Item; pieces: Piece[]; containerRef: RefObject<HTMLDivElement | null> }
    "add-child-button": { item: Item }
    "dashboard-add-top-button": AddCardButtonProps
    "dashboard-add-bottom-button": AddCardButtonProps
  }
  interface ReactorEvents {
    "ItemRender/nameClasses": { item: Item; classes: string[] }
    "ItemRender/self": { item: Item; slots: { after: ReactNode[] } }
  }
  interface Configuration {
    /** Which hover buttons show, in which order. */
    "item:name:hoverButtons": string[]
  }
}

export interface AddCardButtonProps {
  /** Takes an element inside the dashboard's row. Without a position the card goes after the last. */
  onClick(element: Element, position?: number): unknown
}

export type NameComponent = FunctionComponent<ItemContentEditableProps>
