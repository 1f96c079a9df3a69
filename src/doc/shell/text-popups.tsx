/*
 * Draws the two popups that belong to text: the toolbar that formats a selection, and the frame
 * around the form that edits a link. A controller holds whether its popup is shown and for which
 * target. The components subscribe to `popup` in the application state to be drawn again, and then
 * ask the controller. The toolbar opens for a selection that can be formatted, and closes when a
 * control has been used or a click or key elsewhere has left no such selection.
 */
import { useEffect, useRef } from "react"
import { Caret } from "../../editor/core"
import { type FormattingControl, FormattingControls } from "../../editor/extras/formatting"
import { Dismissers, PopupController, type Responder, Responders } from "../../editor/signals"
import { ioc } from "../../metal/registries"
import { keepFocus } from "../../org/kit/controls/keep-focus"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { Icon, type IconName } from "../../org/kit/icons/icon"
import { Flyout, FlyoutAlign } from "../../org/kit/layers/flyout"
import { FloatingBox } from "../../org/kit/primitives/floating-box"
import { FocusWithin } from "../../org/kit/primitives/focus-within"
import { HoverTooltip } from "../../org/kit/primitives/hover-tooltip"
import { bareButton } from "../../org/kit/style/bare-button"
import { classNames, cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { ignoreSecondClick } from "../../org/platform/ignore-second-click"
import { listen } from "../../org/platform/listen"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState } from "../../org/state/store"
import type { Item } from "../classes/item"
import type { LinkEditor } from "./menu-entries"

/** The toolbar over selected text. It opens when the mouse has selected text, or moves while text is selected. */
class FormattingPopupController extends PopupController<Caret> implements Responder {
  static override stateKey = "CTX_MENU_POPUP"

  /**
   * A selection that has just ended either gets the toolbar or, if there is nothing in it to
   * format, asks for the old one to close.
   */
  respondToSelectionEnd(): void {
    const caret = formattableSelection()
    if (caret) this.openForcefully({ for: caret })
    else this.requestClose()
  }

  followPointer({ buttons }: MouseEvent): void {
    // Bit 1 of `buttons` is set while the main button is held. The selection is still growing
    // then, so the toolbar waits.
    const caret = buttons & 1 ? undefined : formattableSelection()
    if (!caret) return
    // Opening renders the whole page, which not every move of the mouse may cost.
    const shown = this.opened() && this.target
    // The selection counts as the same if its editor and both its ends are, whichever caret object
    // describes it.
    if (shown && shown.editor === caret.editor && shown.start === caret.start && shown.end === caret.end) return
    this.openGently({ for: caret })
  }
}

/**
 * Gives the caret only if something is selected both for the browser and for the editor, and the
 * text belongs to an item that may be changed. Opening and closing both go by this answer.
 */
function formattableSelection(): Caret | undefined {
  if (window.getSelection()?.isCollapsed) return undefined
  const caret = Caret.current
  return caret?.stretched() && caret.editor?.item && !caret.editor.item.isReadOnly() ? caret : undefined
}

export function FormattingPopup() {
  const popup = FormattingPopupController.instance()
  const state = useAppStateSelector(state => state?.popup)
  Responders.use(popup)

  useEffect(() => listen(document.body, { mousemove: event => popup.followPointer(event) }), [popup])

  // Left open over a text that is gone, it would keep other popups from opening.
  useEffect(() => {
    // Checked after every drawing, since the text can go without any change to the popup itself.
    if (state && popup.opened() && popup.invalid()) popup.shutDown()
  })

  return (
    popup.visible() && <FormattingToolbar popup={popup} item={getAppState().mostRecentlyFocusedItem ?? undefined} />
  )
}

interface ToolbarProps {
  popup: FormattingPopupController
  item: Item | undefined
}

/**
 * Sets the size of a button and also goes into the toolbar's estimated width, so the two can't
 * drift apart.
 */
const BUTTON_SIZE = 28
const ABOVE_TEXT = 55

function FormattingToolbar({ popup, item }: ToolbarProps) {
  const toolbar = useRef<HTMLDivElement>(null)
  const redraw = useRedraw()

  // The text moves sideways when the window is resized or a side bar opens.
  useEffect(() => {
    // A new drawing works out the position again from the popup's target, so it is enough to ask
    // for one.
    const observer = new ResizeObserver(redraw)
    observer.observe(document.body)
    return () => observer.disconnect()
  }, [redraw])

  useEffect(() => {
    const check = ({ target }: Event) => {
      if (toolbar.current?.contains(target as Node)) return
      // The click or key hasn't changed the selection yet.
      setTimeout(() => formattableSelection() || popup.shutDown())
    }
    // The capture phase lets this see clicks and keys even if a handler further down stops them.
    return listen(document, { click: check, keydown: check }, { capture: true })
  }, [popup])

  // Comes after the hooks, which React needs in the same number and order at each drawing.
  if (!popup.visible()) return null
  // A control that has no `visible` is shown.
  const controls = FormattingControls.controls.filter(control => control.visible?.() ?? true)
  const { x, y } = popup.target.center.absolute.shift({ x: 55, y: -ABOVE_TEXT })
  // An estimate, as the toolbar may not be drawn yet. Eight controls give 8 * 28 / 2 + 16 = 128;
  // of the 16, half the gaps and paddings take 7 + 6 = 13. In an unscrolled body 1000 wide, the
  // toolbar's `x` then goes no further than 872.
  const halfWidth = (controls.length * BUTTON_SIZE) / 2 + 16
  return (
    <Flyout
      ref={toolbar}
      dense
      role="toolbar"
      className="ctx-menu"
      onMouseDown={keepFocus}
      position={[Math.min(x, window.scrollX + document.body.clientWidth - halfWidth), y]}
      maxWidth="none"
      style={{ flexDirection: "row", gap: 2, padding: 6, zIndex: 4 }}
    >
      {controls.map((control, index) => (
        <FormattingButton key={index} control={control} popup={popup} item={item} />
      ))}
    </Flyout>
  )
}

function FormattingButton({ control, popup, item }: ToolbarProps & { control: FormattingControl }) {
  const theme = useTheme()
  const { target } = popup
  // A control may leave these questions out, and then counts as neither active nor disabled.
  const isActive = control.activated?.(item, target) ?? false
  const isDisabled = control.disabledFor?.(target) ?? false
  const tooltip = control.tooltip?.(item)
  const icon = control.icon(item) as IconName
  useEffect(() => void control.onMount?.(), [control])

  // Only a button that is neither active nor disabled changes under the mouse, or hovering would
  // hide the background that marks an active one.
  const look = cssClass({
    ...bareButton,
    minWidth: BUTTON_SIZE,
    height: BUTTON_SIZE,
    borderRadius: 4,
    fontSize: 16,
    color: isActive ? theme.menuSelectedTextColor : theme.menuTextColor,
    background: isActive ? theme.menuSelectedBackground : "none",
    opacity: isDisabled ? 0.35 : 1,
    cursor: isDisabled ? "default" : "pointer",
    ...(!isDisabled && !isActive && { "&:hover": { background: theme.menuSeparator } }),
  })
  const apply = () => {
    // `aria-disabled` only tells assistive technology about the state. The button still gets
    // clicks, so they are turned away here.
    if (isDisabled) return
    control.onClick(target)
    popup.shutDown()
    ignoreSecondClick()
  }
  return (
    <HoverTooltip content={tooltip} delay={[500, 0]} placement="top">
      <button
        type="button"
        aria-label={tooltip || icon}
        aria-pressed={isActive}
        aria-disabled={isDisabled || undefined}
        className={classNames({ "ctx-menu-item": true, active: isActive, [look]: true })}
        style={control.style}
        onClick={apply}
      >
        <Icon icon={icon} pack="fas" className={control.iconClassName} />
      </button>
    </HoverTooltip>
  )
}

/** The frame of the form that edits a link. */
export function LinkPopupHost() {
  // Without a registered link editor nothing is drawn. The frame is a component of its own because
  // its hooks may not depend on that condition.
  const editor = ioc.maybe("link:editor")
  return editor && <LinkPopupFrame {...editor} />
}

function LinkPopupFrame({ popup, form }: LinkEditor) {
  // The value isn't used: the subscription is there to draw the frame again when the popup in the
  // state changes.
  useAppStateSelector(state => state?.popup)
  Responders.use(popup)
  Dismissers.use(popup)
  if (!popup.visible()) return null
  // The box does the placing, so the flyout inside gives up its own position and alignment. The
  // popup shuts down when the focus leaves the form.
  return (
    <FloatingBox takesFocus anchor={popup.anchor} placement="bottom-start" offset={[0, 4]} style={{ zIndex: 4 }}>
      <Flyout
        removeFromDom={false}
        align={FlyoutAlign.None}
        maxWidth="none"
        style={{ position: "static", marginTop: 0, padding: 12 }}
      >
        <FocusWithin onFocusEnter={() => popup.lock.arm()} onFocusLeave={() => popup.shutDown()}>
          <div style={{ width: 220 }}>{form(popup.target)}</div>
        </FocusWithin>
      </Flyout>
    </FloatingBox>
  )
}
