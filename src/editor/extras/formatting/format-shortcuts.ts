/*
 * Gives bold, underline and italic a toolbar button and a global key each; the array's order is
 * the order in which the buttons are registered. A key press goes to the text it was typed in, or
 * else to the selected items.
 */
import { keysMeanSelection } from "../../../doc/commands/selection"
import { addGlobalKeyboardShortcut } from "../../../doc/commands/shortcuts"
import type { ContentElement } from "../../../doc/screen/rows"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { Provider } from "../../../metal/app"
import { platformFlags } from "../../../org/platform/flags"
import { toggleContentAttribute } from "../../content"
import { FormattingControls, formatControl } from "./formatting-controls"
import { toggleAttributeOnSelectedItems } from "./toggle-on-items"

/** Bold, italic and underline by their usual keys, and as buttons of the toolbar over selected text. */
const formatShortcutsProvider: Provider = {
  name: "editor/formatting/format-shortcuts",

  register() {
    const modifier = platformFlags.macOS ? "meta" : "ctrl"
    for (const name of ["Bold", "Underline", "Italic"] as const) {
      FormattingControls.register(formatControl(name))
      const toggle = (event: KeyboardEvent) => {
        // Comes before the target is examined, so the browser's own action for the key is held
        // back even where toggleFormat then changes nothing.
        event.preventDefault()
        toggleFormat(event.target, AttributeType[name])
      }
      addGlobalKeyboardShortcut(toggle, [`${modifier}+${name.charAt(0).toLowerCase()}`])
    }
  },
}

export default formatShortcutsProvider

function toggleFormat(target: EventTarget | null, attribute: number): void {
  // A caret in a name or note wins over selected items. The event may start at an element inside
  // the text, hence closest.
  const content = target instanceof Element ? target.closest<ContentElement>(".project .content") : null
  if (content) toggleContentAttribute(content, attribute)
  else if (keysMeanSelection()) toggleAttributeOnSelectedItems(attribute)
}
