import type { CSSProperties } from "react"
import type { Item } from "../../../doc/classes/item"
import { joinShortcutKeys, KEY_PRIMARY_MODIFIER } from "../../../doc/commands/shortcuts"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { Caret } from "../../core"

/** A button of the toolbar over selected text. */
export interface FormattingControl {
  icon(item?: Item): string
  activated(item: Item | undefined, caret: Caret): boolean
  tooltip(item?: Item): string
  onClick(caret: Caret): void
  visible?(): boolean
  disabledFor?(caret: Caret): boolean
  onMount?(): void
  style?: CSSProperties
  iconClassName?: string
}

const controls: FormattingControl[] = []

/** The toolbar's buttons in their order. Features add theirs. */
export const FormattingControls = {
  controls,
  register(Control: new () => FormattingControl): void {
    controls.push(new Control())
  },
}

/** A button's tooltip: what it does and, set off, its keys. */
export const tooltipWithLabel = (name: string, keys: string) => `${name} ${"\u00a0".repeat(4)} ${keys}`

export const tooltipWithKeys = (name: string, key: string) =>
  tooltipWithLabel(name, joinShortcutKeys([KEY_PRIMARY_MODIFIER, key]))

/** Puts a plain format on the selected text, or takes it away. */
export function formatControl(name: "Bold" | "Underline" | "Italic"): new () => FormattingControl {
  const attribute = AttributeType[name]!
  return class {
    icon = () => name.toLowerCase()
    tooltip = () => tooltipWithKeys(name, name[0]!)
    onClick = (caret: Caret) => caret.toggle(attribute)

    activated(_item: Item | undefined, caret: Caret) {
      return caret.spans.firstOf(attribute) !== undefined
    }
  }
}
