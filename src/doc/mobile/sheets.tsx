/*
 * Opens, closes and draws the bottom sheets of the touch layout. One field of the app state,
 * `sheet`, names the open one; `openSheet` and `closeSheet` write it and `OpenSheet` reads it to
 * choose what to draw. Kinds that `OpenSheet` does not draw give null there, and a component such
 * as the one for `SheetKind.More` watches the field itself. The link sheet stands apart, as its
 * popup decides whether it is visible.
 */
import type { FunctionComponent } from "react"
import { DateHelperPopover } from "../../editor/extras/dates"
import { Responders } from "../../editor/signals"
import { ioc } from "../../metal/registries"
import { BottomSheet } from "../../org/kit/sheets/bottom-sheet"
import { cssClass } from "../../org/kit/style/css-class"
import { fontSizes } from "../../org/kit/style/font-sizes"
import { useTheme } from "../../org/kit/style/theme-context"
import type { Sheet } from "../../org/ports/shell"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import { shortened } from "../../org/text/shortened"
import type { Item } from "../classes/item"
import { shownName } from "../classes/shown-text"
import { changeSettings } from "../settings/change-settings"
import { ItemMenuItems } from "../shell/item-menu/item-menu-items"
import type { LinkEditor } from "../shell/menu-entries"
import { TEXT_SIZES, useTextSize } from "./text-size"

export const SheetKind = {
  FontSize: "FontSize",
  More: "More",
  DateHelper: "DateHelper",
  ItemMenu: "ItemMenu",
  ItemTypePicker: "ItemTypePicker",
} as const
/**
 * The union of the strings above under the same name, so a new entry there widens the type by
 * itself.
 */
export type SheetKind = (typeof SheetKind)[keyof typeof SheetKind]

/**
 * Opens a sheet, or closes the open one with null, once the current event is handled: a close in the same event would
 * undo it. A function gets the open sheet and takes effect at once.
 */
export function openSheet(sheet: Sheet | ((open: Sheet) => Sheet)): void {
  // The comparison happens when `show` runs, which for a plain value is after the timeout, so it
  // sees the state of that moment. `closeSheet` builds on it: if it is called for More while
  // FontSize is open, its function answers FontSize and nothing is updated.
  const show = (next: Sheet) => next !== getAppState().sheet && updateState({ sheet: next })
  if (typeof sheet === "function") show((sheet as (open: Sheet) => Sheet)(getAppState().sheet))
  else setTimeout(show, 0, sheet)
}

/** A sheet reports its end after it has slid away. One that was opened meanwhile stays. */
export const closeSheet = (kind: SheetKind) => openSheet(open => (open === kind ? null : open))

/**
 * The order of registering is the order of drawing. Pushing to this array redraws nothing, so a
 * component that comes late waits for the layout's next drawing.
 */
export const mobileComponents: FunctionComponent[] = []

/** Adds a component that the touch layout draws after all its own. */
export function registerMobileComponent(component: FunctionComponent): void {
  mobileComponents.push(component)
}

/** The layout's own sheets, of which the state names one at most. */
export function OpenSheet() {
  const sheet = useAppStateSelector(state => state?.sheet)
  const menuItem = useAppStateSelector(state => state?.mobileItemMenuItem)
  const dateItemId = useAppStateSelector(state => state?.dateHelperPopover?.projectId ?? null)
  if (sheet === SheetKind.FontSize) return <TextSizeSheet />
  // The item menu needs its item as well. If the state names the sheet but holds no item, the next
  // line answers null.
  if (sheet === SheetKind.ItemMenu && menuItem) return <ItemMenuSheet item={menuItem} />
  if (sheet !== SheetKind.DateHelper) return null
  return <DateHelperPopover projectId={dateItemId} close={() => closeSheet(SheetKind.DateHelper)} />
}

function TextSizeSheet() {
  const theme = useTheme()
  const size = useTextSize()
  const line = `1px solid ${theme.menuSeparator}`
  const row = cssClass({
    display: "flex",
    maxWidth: 500,
    margin: "0 auto 24px",
    borderBlock: line,
    "> button": { all: "unset", flex: 1, height: 44, textAlign: "center" },
    "> button + button": { borderLeft: line },
    "> button:active, > button:focus-visible": { background: theme.menuSeparator },
    "> button:disabled": { opacity: 0.3 },
  })
  // Each tap stores the current size plus or minus one, and the sheet stays open for more. A
  // button is disabled at its own end of the range, so neither can take the size past
  // `TEXT_SIZES`.
  const step = (by: number, label: string, fontSize: number, limit: boolean) => (
    <button
      type="button"
      aria-label={label}
      style={{ fontSize }}
      disabled={limit}
      onClick={() => changeSettings({ font_size: size + by })}
    >
      Aa
    </button>
  )
  return (
    <BottomSheet isMenu={false} exit={() => closeSheet(SheetKind.FontSize)}>
      <div className={cssClass({ margin: "0 0 16px", fontSize: 26, textAlign: "center" })}>Text size</div>
      <div className={row}>
        {step(-1, "Smaller text", 14, size <= TEXT_SIZES.least)}
        {step(1, "Larger text", 24, size >= TEXT_SIZES.most)}
      </div>
    </BottomSheet>
  )
}

const titleClass = cssClass({
  padding: "0 16px 12px",
  fontSize: fontSizes.xl,
  fontWeight: "bold",
  overflowWrap: "anywhere",
})

function ItemMenuSheet({ item }: { item: Item }) {
  const title = shortened(shownName(item), 55)
  const exit = () => {
    closeSheet(SheetKind.ItemMenu)
    // The item is cleared only if it is still the one of this sheet. If the menu has been asked
    // for another item meanwhile, that one must not be lost.
    if (getAppState().mobileItemMenuItem === item) updateState({ mobileItemMenuItem: null })
  }
  // The wrapper's `onClick` gets clicks that bubble up from the entries, so an entry's own handler
  // runs first and the sheet closes after it. The entries need not know that they are in a sheet.
  return (
    <BottomSheet exit={exit}>
      {title && <div className={titleClass}>{title}</div>}
      <div onClick={exit}>{ItemMenuItems({ item })}</div>
    </BottomSheet>
  )
}

export function LinkSheet() {
  // The lookup is kept apart from the form because the editor may be missing, and the hook in
  // `LinkFormSheet` must not be called conditionally.
  const editor = ioc.maybe("link:editor")
  return editor && <LinkFormSheet {...editor} />
}

function LinkFormSheet({ popup, form }: LinkEditor) {
  // The result is dropped on purpose: the subscription redraws the sheet when the state's popup
  // changes, and `popup.visible()` is then asked again.
  useAppStateSelector(state => state?.popup)
  Responders.use(popup)
  if (!popup.visible()) return null
  return (
    <BottomSheet isMenu={false} exit={() => popup.dismiss()}>
      <div style={{ padding: 24 }}>{form(popup.target)}</div>
    </BottomSheet>
  )
}
