/*
 * Offers three text formats in the slash menu, the type picker, the selection menu, the formatting
 * controls and by key. A table holds what differs between them, and one function registers each
 * entry everywhere, so a further format needs just a row there and its styles. Apart from that, a
 * hook turns an item's type into classes of its row, to which the global styles apply.
 */
import type { Caret } from "../../../editor/core"
import { FormattingControls } from "../../../editor/extras/formatting/formatting-controls"
import type { App, Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { watchRender } from "../../../org/state/render-watchers"
import type { Item } from "../../classes/item"
import { canToggleTypeOfSelection, setTypeAtCaret, toggleTypeForSelection } from "../../commands/items"
import { SHORTCUT_HEADING_1, SHORTCUT_HEADING_2, SHORTCUT_PARAGRAPH } from "../../commands/shortcuts"
import { isFeatureOn } from "../../features/feature"
import { canSetItemType, readItemType } from "../../layouts"
import { PLACED_CONTROLS } from "../../ui/item/row-styles"
import { putTextStyles } from "./styles"

/** Headings and paragraphs. Their look and their keys work always; the menus offer them while the switch is on. */
const paragraphsProvider: Provider = {
  name: "doc/plugins/paragraphs",

  // `formats` is a constant declared further down, so this may run only once the module has been
  // evaluated.
  register(app) {
    for (const format of formats) offer(app, format)
    // With the checkmark feature on, an "h1" item gets "header1", `PLACED_CONTROLS` and
    // "keeps-controls". A "cmnt" item has no entry in the table and gets "keeps-controls" alone.
    // Plain bullets get nothing.
    hooks.before("item:classes", ({ item, classes }) => {
      const type = readItemType(item)
      if (type === "bullets") return
      const format = formats.find(({ mode }) => mode === type)
      if (format) classes.push(format.name, PLACED_CONTROLS)
      const hidesBullet = format || type === "cmnt" || type === "cmnt-c"
      if (hidesBullet && isFeatureOn("keep_checkmarks_for_complex_item")) classes.push("keeps-controls")
    })
    // The array supplies the arguments of `putTextStyles`, so its order has to match the
    // parameters there.
    watchRender(putTextStyles, (_state, theme, font) => [theme, font])
  },
}

export default paragraphsProvider

/** `name` is that of the slash command and of the row's class. */
const formats = [
  {
    mode: "h1",
    name: "header1",
    label: "Heading 1",
    icon: "h1",
    alias: "h1",
    shortcut: SHORTCUT_HEADING_1,
    keyHook: "keyboard-shortcut:switchToH1Mode",
    event: "H1: Created",
  },
  {
    mode: "h2",
    name: "header2",
    label: "Heading 2",
    icon: "h2",
    alias: "h2",
    shortcut: SHORTCUT_HEADING_2,
    keyHook: "keyboard-shortcut:switchToH2Mode",
    event: "H2: Created",
  },
  {
    mode: "p",
    name: "paragraph",
    label: "Paragraph",
    icon: "paragraph",
    alias: "text",
    shortcut: SHORTCUT_PARAGRAPH,
    keyHook: "keyboard-shortcut:switchToParagraphMode",
    event: "Paragraph: Created",
  },
] as const

/**
 * Derived from the table, whose `as const` keeps each mode and hook name a literal type.
 */
type Format = (typeof formats)[number]

const isOn = () => isFeatureOn("paragraphs_and_headers")

function offer(app: App, { mode, name, label, icon, alias, shortcut, keyHook, event }: Format) {
  // Choosing the format an item already has sets its type to null: "h1" on an "h1" item removes
  // the heading, on a "p" item it replaces the paragraph.
  const toggleItem = (item: Item, source: string) => {
    setTypeAtCaret(item, readItemType(item) === mode ? null : mode)
    trackAppEvent(event, { source })
  }
  // Tracks the event only if the command reports that it did something.
  const toggleSelection = () => {
    if (toggleTypeForSelection(mode)) trackAppEvent(event, { source: "Multi Menu or Shortcut" })
  }

  app.resolver(`slash.commands:${name}`, () => ({
    group: "Type",
    label,
    icon,
    aliases: [alias],
    available: isOn,
    execute: ({ items: [item] }) => toggleItem(item, "Slash command"),
  }))
  app.resolver(`item-type-picker:${mode}`, () => ({
    label,
    icon,
    layoutModeKey: mode,
    hidden: () => !isOn(),
    // Only tracks. The picker learns the type to set from `layoutModeKey`.
    onSelect: () => trackAppEvent(event, { source: "Item Type Menu" }),
  }))
  app.resolver(`item-selection-menu:${mode}`, () => ({
    label,
    shortcut,
    hidden: () => !isOn() || !canToggleTypeOfSelection(),
    onSelect: toggleSelection,
  }))
  // Doesn't ask for the switch, unlike the menus, and passes the key on to no further handler.
  // `preventDefault` keeps the browser from acting on the same key.
  hooks.middleware(keyHook, key => {
    key.preventDefault()
    toggleSelection()
  })
  FormattingControls.register(
    class {
      iconClassName = icon
      icon = () => icon
      visible = isOn
      /**
       * Lights up the control whose mode is the item's current type, so a click on a lit one
       * removes the format.
       */
      activated = (item: Item | undefined) => item !== undefined && readItemType(item) === mode
      disabledFor = ({ editor: { item } }: Caret) => !item || !canSetItemType(item)
      /**
       * The no-break spaces keep the gap before the shortcut from collapsing into one space.
       */
      tooltip = () => `${label} ${"\u00a0".repeat(4)} ${shortcut}`

      onClick({ editor, end }: Caret) {
        const { item } = editor
        if (!item) return
        // What is typed next would replace the selected text.
        editor.setCaret(end)
        toggleItem(item, "Context Menu")
      }
    },
  )
}
