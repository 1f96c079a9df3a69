import { type FunctionComponent, useEffect } from "react"
import type { Item } from "../../../doc/classes/item"
import { getSelectedItems } from "../../../doc/commands/selection"
import { addGlobalKeyboardShortcut } from "../../../doc/commands/shortcuts"
import { nameContent } from "../../../doc/screen/rows"
import { registerGlobalComponent } from "../../../doc/shell/root/app-root"
import { classMapFor } from "../../../doc/text/kinds/colour-kinds"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { Icon } from "../../../org/kit/icons/icon"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { watchRender } from "../../../org/state/render-watchers"
import { type Caret, Editor } from "../../core"
import { type FormattingControl, FormattingControls } from "../formatting"
import { createTeaser } from "../links/teaser"
import { isColorAttribute, LastColor } from "./apply-colour"
import { addColorOperators } from "./colour-operators"
import { ColorsPopup, ColorsView, installTagLongPress, TagColorsView, TagColorTeaserPopup } from "./colour-popups"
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
    watchRender(putColorRules, (_, theme) => [theme])
    // Watching the record itself also covers undo, other devices and a freshly loaded tree.
    watchRender(TagColors.refreshAll, (_, theme) => [theme, TagColors.stored])
    FormattingControls.register(ColorControl)
    FormattingControls.register(ColorChevronControl)
    addGlobalKeyboardShortcut(pressShortcut, [platformFlags.macOS ? "meta+shift+h" : "ctrl+shift+h"])
    addColorOperators()

    const TagTeaser = createTeaser(TagColorTeaserPopup.instance())
    const popups = (
      <>
        <ColorsView />
        <TagColorsView />
        {!platformFlags.mobileLayout && <TagTeaser />}
      </>
    )
    registerGlobalComponent(() => popups)
    if (!platformFlags.mobileLayout) return
    installTagLongPress()
    app.resolver("mobile-accessory:color", () => ColorAccessory)
  },
}

export default coloursProvider

function pressShortcut(event: KeyboardEvent) {
  event.preventDefault()
  trackAppEvent("Colors: keyboard shortcut used")
  const hasItems = getSelectedItems().length > 0
  const editor = hasItems
    ? nameContent(ioc("item-selection:ui:state").lastSelectedProject)?.editor
    : Editor.focusedInstance
  if (editor && (hasItems || editor.writable)) applyLatestColor(editor.caret)
}

/** Asks for a colour when none was chosen yet. */
function applyLatestColor(caret: Caret) {
  if (!LastColor.applyToCaret(caret)) openColors(caret)
}

const openColors = (caret: Caret) => void ColorsPopup.instance().openForCaret(caret)
const trackMenu = () => trackAppEvent("Colors: Text menu displayed")

/** The button shows the colour that it will apply. */
function latestColorClass(): string | undefined {
  const { attribute, value } = LastColor
  if (attribute === undefined || value === undefined) return undefined
  return cssClass({ padding: 3, borderRadius: 3 }, classMapFor(attribute)[value])
}

class ColorControl implements FormattingControl {
  style = { marginLeft: 8 }
  icon = () => "font"
  tooltip = () => "Color"
  onClick = applyLatestColor
  onMount = trackMenu

  get iconClassName() {
    return latestColorClass()
  }

  activated(_item: Item | undefined, caret: Caret) {
    return caret.spans.all.some(span => isColorAttribute(span.attribute))
  }
}

class ColorChevronControl implements FormattingControl {
  style = { minWidth: 0, fontSize: 10, paddingLeft: 4, paddingRight: 4 }
  icon = () => "chevron-down"
  tooltip = () => "More colors"
  activated = () => false
  onClick = openColors
}

function ColorAccessory() {
  // The caret is asked for at the tap: following it would draw the control, and count it as shown, for every letter.
  useEffect(() => void trackMenu(), [])
  const look = { height: 44, padding: 0, border: "none", background: "none", color: "inherit", fontSize: 18 }
  return (
    // The caret and the soft keyboard stay.
    <span style={{ display: "flex", flexShrink: 0 }} onMouseDown={event => event.preventDefault()}>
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
