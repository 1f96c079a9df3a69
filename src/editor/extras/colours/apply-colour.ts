import { getSelectedItems } from "../../../doc/commands/selection"
import { getMainProjectTree } from "../../../doc/lookups/open-trees"
import { AttributeType } from "../../../doc/text/attribute-registry"
import { Color, colorOrder } from "../../../doc/text/kinds/colour-palette"
import { DocumentSettings } from "../../../doc/trees/document-settings"
import { changeOutline } from "../../../doc/undo/change-outline"
import { getFormatFlags, setCaretInContent, setFormatFlags } from "../../caret"
import type { Caret } from "../../core"
import { removeAttributeFromSelectedItems, toggleAttributeOnSelectedItems } from "../formatting"

/** Gives a text colour or a highlight to the selected items, or else to the caret. `Color.default` removes it. */
export function applyColor(caret: Caret, attribute: number, color: Color): void {
  LastColor.change(attribute, color)
  paint(caret, attribute, color)
}

/** The colour chosen last. It belongs to the outline, so every device has it. */
export const LastColor = {
  get attribute(): number | undefined {
    return readLatest()?.attribute
  },

  get value(): Color | undefined {
    return readLatest()?.value
  },

  change(attribute: number, value: Color): void {
    if (value === Color.default || getMainProjectTree().rootProject.childrenAreInReadOnlyTree) return
    if (attribute === LastColor.attribute && value === LastColor.value) return
    changeOutline(() => DocumentSettings.i.write("latestColor", { attribute, value }), { undoStep: "none" })
  },

  /** False when no colour was chosen yet. */
  applyToCaret(caret: Caret): boolean {
    const latest = readLatest()
    if (latest) paint(caret, latest.attribute, latest.value)
    return latest !== undefined
  },
}

export const isColorAttribute = (attribute: unknown) =>
  attribute === AttributeType.ColoredText || attribute === AttributeType.ColoredBackground

export const isColor = (value: unknown): value is Color => colorOrder.includes(value as Color)

function readLatest(): { attribute: number; value: Color } | undefined {
  const latest = DocumentSettings.i.read("latestColor")
  return isColorAttribute(latest?.attribute) && isColor(latest.value) ? latest : undefined
}

function paint({ editor, start, end }: Caret, attribute: number, color: Color) {
  if (getSelectedItems().length) {
    if (color === Color.default) removeAttributeFromSelectedItems(attribute)
    else toggleAttributeOnSelectedItems(attribute, color)
    return
  }
  // Another device may have deleted the item while the colours were open.
  if (!editor.root?.isConnected) return
  setCaretInContent(editor.root, start, end)
  if (color !== Color.default) {
    editor.caret.toggle(attribute, color)
  } else if (start === end) {
    const flags = getFormatFlags()
    for (const held of flags) held.delete(attribute)
    setFormatFlags(flags)
  } else if (editor.writable) {
    changeOutline(() => {
      editor.update(text => {
        text.string.removeAttribute(start, end, attribute)
        return text
      })
      editor.setCaret(end)
    })
  }
  // Selected text would hide its new colour.
  editor.setCaret(editor.caret.end)
}
