/*
 * Formats selected items without an editor: selectedTexts parses their names and notes and pairs
 * each with a save that hands the changed markup back to the item. Both exported functions edit
 * those texts and save them within a single changeOutline call.
 */
import { getSelectedProjectsAndNavigableDescendants } from "../../../doc/commands/selection"
import type { AttributeValue } from "../../../doc/text/attribute-registry"
import { parseContentText } from "../../../doc/text/content-text"
import { changeOutline } from "../../../doc/undo/change-outline"

/** Formats the whole names and notes of the selected items. When all have the format, all lose it. */
export function toggleAttributeOnSelectedItems(attribute: number, value?: AttributeValue): void {
  const texts = selectedTexts()
  if (!texts.length) return
  // With three texts of which one lacks the format, only that one is toggled. Toggling all three
  // would take it from the other two. Once none is lacking, all are toggled and lose it.
  const lacking = texts.filter(({ text }) => !text.hasAttribute(attribute, value))
  changeOutline(() => {
    for (const { text, save } of lacking.length ? lacking : texts) {
      text.toggleAttribute(0, text.getPlainText().length, attribute, value)
      save(text.getText())
    }
  })
}

export function removeAttributeFromSelectedItems(attribute: number): void {
  const texts = selectedTexts().filter(({ text }) => text.spans.firstOf(attribute))
  changeOutline(() => {
    for (const { text, save } of texts) {
      text.string.removeAttribute(0, text.getPlainText().length, attribute)
      save(text.getText())
    }
  })
}

function selectedTexts() {
  return getSelectedProjectsAndNavigableDescendants()
    .filter(item => !item.isReadOnly())
    .flatMap(item => [
      { text: parseContentText(item.name), save: (markup: string) => item.applyLocalEdit(markup, null) },
      { text: parseContentText(item.note), save: (markup: string) => item.applyLocalEdit(null, markup) },
    ])
    .filter(({ text }) => !text.isEmpty())
}
