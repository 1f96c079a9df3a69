/*
 * Registers everything about colours with the app: style rules, toolbar controls, shortcuts,
 * search operators and popups. Both shortcuts first look for a caret to colour; one then applies
 * the latest colour and falls back to the pickers when there is none, the other opens the pickers
 * for the tag at the caret or for the text. The toolbar buttons and the pair above the soft
 * keyboard end in the same two functions, so a change to either shows in all these places. The
 * latest colour is shared through LastColor.
 */
import { type FunctionComponent, useEffect } from "react"
import type { Item } from "../../../doc/classes/item"
import { getSelectedItems, itemsMeantByKeys } from "../../../doc/commands/selection"
import { addGlobalKeyboardShortcut } from "../../../doc/commands/shortcuts"
import { nameContent, rowToEdit } from "../../../doc/screen/rows"
import { registerGlobalComponent } from "../../../doc/shell/root/app-root"
import { classMapFor, recognisePastedColours } from "../../../doc/text/kinds/colour-kinds"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon } from "../../../org/kit/icons/icon"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { watchRender } from "../../../org/state/render-watchers"
import { type Caret, Editor } from "../../core"
import { type FormattingControl, FormattingControls, tooltipWithLabel } from "../formatting"
import { createTeaser } from "../links/teaser"
import { isColorAttribute, LastColor } from "./apply-colour"
import { addColorOperators } from "./colour-operators"
import {
  ColorsPopup,
  ColorsView,
  installTagLongPress,
  pickerShortcutLabel,
  TagColorsPopup,
  TagColorsView,
  TagColorTeaserPopup,
} from "./colour-popups"
import { putColorRules, TagColors } from "./colour-rules"

export { Color } from "../../../doc/text/kinds/colour-palette"

declare module "../../../metal/keys" {
  interface Services {
    /** The control "color" of the bar above the soft keyboard. */
    "mobile-accessory:color": FunctionComponent
  }
}

/** Colours for text, highlights and tags. */
const coloursProvider: Provider = {
  name: "editor/colors",

  register(app) {
    recognisePastedColours()
    // Written anew when the theme changes, as the shades in the rules come from its palette.
    watchRender(putColorRules, (_, theme) => [theme])
    // Watching the record itself also covers undo, other devices and a freshly loaded tree.
    watchRender(TagColors.refreshAll, (_, theme) => [theme, TagColors.stored])
    FormattingControls.register(ColorControl)
    FormattingControls.register(ColorChevronControl)
    addGlobalKeyboardShortcut(pressShortcut, [platformFlags.macOS ? "meta+shift+h" : "ctrl+shift+h"])
    addGlobalKeyboardShortcut(pressPickerShortcut, [platformFlags.macOS ? "ctrl+meta+h" : "alt+ctrl+h"])
    addColorOperators()

    // Made once, outside of any render: a component type created anew at each render would make
    // React mount it again every time.
    const TagTeaser = createTeaser(TagColorTeaserPopup.instance())
    // One element for good. React can skip it when the root draws again, and the views follow
    // their popups through their own hooks.
    const popups = (
      <>
        <ColorsView />
        <TagColorsView />
        {!platformFlags.mobileLayout && <TagTeaser />}
      </>
    )
    registerGlobalComponent(() => popups)
    // What follows is for the mobile layout alone, where a long press takes the place of the
    // teaser left out above.
    if (!platformFlags.mobileLayout) return
    installTagLongPress()
    app.resolver("mobile-accessory:color", () => ColorAccessory)
  },
}

export default coloursProvider

function pressShortcut(event: KeyboardEvent) {
  // Comes before the search for a caret, so the browser's own action for these keys is held back
  // even when nothing can be coloured.
  event.preventDefault()
  trackAppEvent("Colors: keyboard shortcut used")
  const caret = caretToColor()
  if (caret) applyLatestColor(caret)
}

/** The keyboard's way to both chevrons: the one beside a tag, and the one in the toolbar over selected text. */
function pressPickerShortcut(event: KeyboardEvent) {
  event.preventDefault()
  const caret = caretToColor()
  if (!caret) return
  // Selected items go first: their text is coloured even if the caret stands in a tag. A tag in an
  // editor that isn't writable gives no target, and the text pickers are tried instead.
  const tag = getSelectedItems().length ? undefined : TagColorsPopup.getTargetByTagElement(tagAt(caret))
  if (tag) TagColorsPopup.instance().openForcefully({ for: tag })
  else openColors(caret)
}

/** With selected items it only says where the picker stands. Nothing when no text may be changed. */
function caretToColor(): Caret | undefined {
  const items = itemsMeantByKeys()
  // Without items the focused editor decides, and a read-only or missing one gives nothing. Past
  // this line the list has at least one item, on which `items.at(-1)!` relies.
  if (!items.length) return Editor.focusedInstance?.writable ? Editor.focusedInstance.caret : undefined
  // Gives up only if all items are read-only; a mixed selection goes on.
  if (items.every(item => item.isReadOnly())) return undefined
  const row = ioc("item-selection:ui:state").lastSelectedProject ?? rowToEdit(items.at(-1)!)
  // Undefined as well when the row has no content or no editor at the moment; both shortcuts then
  // do nothing.
  return nameContent(row)?.editor?.caret
}

function tagAt({ editor, start, end }: Caret): Element | null {
  // A selected range means text, even when it lies within a tag.
  if (start !== end) return null
  const tags = [...editor.root.querySelectorAll(".contentTag")]
  // Both edges count. In "#one #two" the second tag spans 5 to 9, so a caret at 5, 7 or 9 finds
  // it. Where two tags touch, the first one wins.
  return tags.find(tag => editor.rangeOf(tag).start <= start && start <= editor.rangeOf(tag).end) ?? null
}

/** Asks for a colour when none was chosen yet. */
function applyLatestColor(caret: Caret) {
  // The falsy result of applyToCaret is what leads to the pickers.
  if (!LastColor.applyToCaret(caret)) openColors(caret)
}

const openColors = (caret: Caret) => void ColorsPopup.instance().openForCaret(caret)
const trackMenu = () => trackAppEvent("Colors: Text menu displayed")

/** The button shows the colour that it will apply. */
function latestColorClass(): string | undefined {
  const { attribute, value } = LastColor
  // Compared with undefined and not tested for truth, because 0 is a valid colour value.
  if (attribute === undefined || value === undefined) return undefined
  return cssClass({ padding: 3, borderRadius: 3 }, classMapFor(attribute)[value])
}

class ColorControl implements FormattingControl {
  style = { marginLeft: 8 }
  icon = () => "font"
  tooltip = () => "Color"
  onClick = applyLatestColor
  onMount = trackMenu

  /**
   * A getter, so that each reading gives the class for the colour that is the latest by then.
   */
  get iconClassName() {
    return latestColorClass()
  }

  activated(_item: Item | undefined, caret: Caret) {
    // One coloured or highlighted span is enough; it needn't cover the whole selection.
    return caret.spans.all.some(span => isColorAttribute(span.attribute))
  }
}

class ColorChevronControl implements FormattingControl {
  style = { minWidth: 0, fontSize: 10, paddingLeft: 4, paddingRight: 4 }
  icon = () => "chevron-down"
  tooltip = () => tooltipWithLabel("More colors", pickerShortcutLabel())
  /**
   * The chevron never looks pressed; the button beside it already shows whether there is a colour.
   */
  activated = () => false
  onClick = openColors
}

function ColorAccessory() {
  // The caret is asked for at the tap: following it would draw the control, and count it as shown, for every letter.
  useEffect(() => void trackMenu(), [])
  // Shared by both buttons, which differ in their smallest width: 40 for the colour and 30 for the
  // chevron.
  const look = { height: 44, padding: 0, border: "none", background: "none", color: "inherit", fontSize: 18 }
  return (
    // The caret and the soft keyboard stay.
    <span style={{ display: "flex", flexShrink: 0 }} onMouseDown={keepFocus}>
      <button
        type="button"
        aria-label="Color"
        className={cssClass({ ...look, minWidth: 40 })}
        onClick={() => Editor.focused(({ caret }) => applyLatestColor(caret))}
      >
        <Icon icon="font" className={latestColorClass()} />
      </button>
      <button
        type="button"
        aria-label="More colors"
        className={cssClass({ ...look, minWidth: 30 }, "colors-chevron-down")}
        onClick={() => Editor.focused(({ caret }) => openColors(caret))}
      >
        <Icon icon="chevron-down" size="xs" />
      </button>
    </span>
  )
}
