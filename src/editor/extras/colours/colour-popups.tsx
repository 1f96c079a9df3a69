/*
 * Opens the colour pickers and puts them on the screen. The popup classes hold what is to be
 * coloured, a caret or a tag; the two views read that target, draw nothing while there is none,
 * and wrap their swatches in a shared frame. The frame is a bottom sheet in the mobile layout, and
 * elsewhere a flyout that handles focus, arrow keys and presses outside itself. A tag's popup is
 * reached through the teaser shown at hover or through a long press, and both build their target
 * from the tag's element.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from "react"
import {
  joinShortcutKeys,
  KEY_ALT,
  KEY_COMMAND,
  KEY_CTRL,
  KEY_PRIMARY_MODIFIER,
  KEY_SHIFT,
} from "../../../doc/commands/shortcuts"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { useEscape } from "../../../org/kit/layers/close-button"
import { Flyout, FlyoutAlign } from "../../../org/kit/layers/flyout"
import { useCover } from "../../../org/kit/layers/use-dialog-focus"
import { FloatingBox } from "../../../org/kit/primitives/floating-box"
import { BottomSheet } from "../../../org/kit/sheets/bottom-sheet"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import { Box, type Caret, Editor, type Point } from "../../core"
import type { PopupTarget } from "../../signals"
import { FormPopup, TeaserPopup, useVisiblePopup } from "../links/teaser"
import { HighlightColorPicker, SWATCHES_IN_ROW, TagColorPicker, TextColorPicker } from "./colour-pickers"

/**
 * A function, so that the label is put together when a view draws it and not while the module
 * loads.
 */
const colorShortcutLabel = () => joinShortcutKeys([KEY_PRIMARY_MODIFIER, KEY_SHIFT, "H"])
export const pickerShortcutLabel = () => joinShortcutKeys([KEY_CTRL, platformFlags.macOS ? KEY_COMMAND : KEY_ALT, "H"])

/** Text colours and highlights for a caret, or for the selected items. */
export class ColorsPopup extends FormPopup<Caret> {
  static override stateKey = "COLORS_POPUP"

  openForCaret(caret: Caret): boolean {
    return this.openForcefully({ for: caret })
  }
}

/** One occurrence of a tag. Its element may be drawn anew, so it keeps where that stood on the page. */
class TagTarget implements PopupTarget {
  readonly tag: string
  private readonly onPage: Box

  /**
   * Reads everything it needs from the element at once and keeps no reference to it.
   */
  constructor(
    readonly editor: Editor,
    element: Element,
  ) {
    this.tag = element.textContent
    const { x, y, height, width } = element.getBoundingClientRect()
    // The rectangle is relative to the window, so the scroll offset is added: a tag 120 pixels
    // below the window's top on a page scrolled by 300 is kept at 420.
    this.onPage = new Box(x, y + window.scrollY, height, width)
  }

  get box(): Box {
    return this.onPage.absolute
  }

  get position(): Point {
    return this.box.bottom.left
  }

  /**
   * Asks for the editor's root and not for the tag's element, which may be replaced while the
   * popup is open. A missing root counts as invalid.
   */
  valid(): boolean {
    return this.editor.root?.isConnected === true
  }
}

export class TagColorsPopup extends FormPopup<TagTarget> {
  static override stateKey = "TAG_COLORS_POPUP"

  /** The tag around a node, in text that the user may edit. */
  static getTargetByTagElement(node: EventTarget | null): TagTarget | undefined {
    // An event target can also be a text node or the document; those are no Elements and give no
    // tag.
    const tag = node instanceof Element ? node.closest(".contentTag") : null
    const editor = tag && Editor.fromNode(tag)
    return tag && editor?.writable ? new TagTarget(editor, tag) : undefined
  }
}

export class TagColorTeaserPopup extends TeaserPopup<TagTarget> {
  static override stateKey = "TAG_COLOR_TEASER_POPUP"
  readonly label = "Tag color"
  readonly shortcut = pickerShortcutLabel()

  protected openFor(target: TagTarget): void {
    trackAppEvent("Colors: tag drop down menu clicked")
    TagColorsPopup.instance().openForcefully({ for: target })
  }

  /**
   * Called with whatever is under the pointer. Anything that isn't an editable tag is handled like
   * the pointer leaving.
   */
  respondToHover({ target }: { target: Node }): void {
    const tag = TagColorsPopup.getTargetByTagElement(target)
    if (tag) this.openGently({ for: tag })
    else this.respondToMouseLeave()
  }

  respondToCaretMove(): void {
    this.respondToBlur()
  }

  respondToClick(): void {
    this.respondToBlur()
  }

  /**
   * Starts a pixel left of the tag's right edge. The vertical shift grows by half of the tag's
   * extra height: 0 for a box 21 high, 3 for one 27 high.
   */
  override get position(): [x: number, y: number] {
    const { box } = this.target
    return box.top.right.shift({ x: -1, y: (box.height - 15) / 2 - 3 }).absolute.tuple
  }
}

export function ColorsView() {
  const popup = ColorsPopup.instance()
  const theme = useTheme()
  // The hooks stand before the early return, because React needs the same hooks in the same order
  // at every render, with or without a target.
  const caret = useVisiblePopup(popup)
  if (!caret) return null
  const close = () => popup.shutDown()
  const footerLook = {
    display: "flex",
    justifyContent: "space-between",
    padding: `${units(1)}px ${units(2)}px`,
    background: theme.gray7,
    color: theme.gray2,
  }
  return (
    <PickerFrame popup={popup} label="Color">
      <div className={cssClass({ display: "grid", gridTemplateColumns: "100%", gap: units(2), padding: units(2) })}>
        <TextColorPicker caret={caret} onSelect={close} />
        <HighlightColorPicker caret={caret} onSelect={close} />
      </div>
      {!platformFlags.mobileLayout && (
        <div className={cssClass(footerLook)}>
          <span>Style text/apply style</span>
          <span>{colorShortcutLabel()}</span>
        </div>
      )}
    </PickerFrame>
  )
}

export function TagColorsView() {
  const popup = TagColorsPopup.instance()
  const target = useVisiblePopup(popup)
  if (!target) return null
  // In the flyout the row goes without a visible header, and its group falls back to the label
  // "Tag color".
  const header = platformFlags.mobileLayout ? "Tag" : undefined
  return (
    <PickerFrame popup={popup} label="Tag color">
      <div style={{ padding: units(2), paddingBottom: platformFlags.nativeIOS ? units(5.25) : units(2) }}>
        <TagColorPicker tag={target.tag} header={header} onSelect={() => popup.shutDown()} />
      </div>
    </PickerFrame>
  )
}

interface FrameProps {
  popup: FormPopup<PopupTarget & { readonly box: Box }>
  label: string
  children: ReactNode
}

function PickerFrame(props: FrameProps) {
  const { popup, children } = props
  // Stands before the choice between sheet and flyout, so that both close when the location is
  // about to change.
  ioc("location:change:before").use(() => popup.shutDown())
  // Without a dependency list this runs after every render, and whatever arm() returns serves
  // React as the cleanup.
  useEffect(() => popup.lock.arm())
  if (platformFlags.mobileLayout) {
    return (
      <BottomSheet isMenu={false} exit={() => popup.shutDown()}>
        <div role="dialog" aria-label={props.label}>
          {children}
        </div>
      </BottomSheet>
    )
  }
  return <PickerFlyout {...props} />
}

/**
 * A swatch is 3 units wide and its gap 1, which makes 4 for each; the additional 4 hold the views'
 * padding of 2 units on either side. With ten colours there would be 11 swatches and 48 units, of
 * which swatches, gaps and padding take 33 + 10 + 4 = 47.
 */
const WIDTH = units(4) * (SWATCHES_IN_ROW + 1)

function PickerFlyout({ popup, label, children }: FrameProps) {
  const theme = useTheme()
  const panel = useRef<HTMLDivElement>(null)
  // The items that are selected behind it take the colour, and no keys.
  useCover(true)
  useEscape(() => popup.dismiss())
  // A layout effect moves the focus before the browser paints. As it depends on the popup alone, a
  // later render of the same popup doesn't pull the focus back from the swatch the user has walked
  // to.
  useLayoutEffect(() => {
    const swatches = swatchesIn(panel.current!)
    // The first pressed swatch in document order wins, so a text colour comes before a highlight.
    // With none pressed it is index 1, the first colour, because index 0 is "remove color" and
    // Enter would then remove instead of colour.
    const first = swatches.find(swatch => swatch.ariaPressed === "true") ?? swatches[1]
    first?.focus({ preventScroll: true })
    // Not at the click: the one that opened the popup is still on its way.
    const closeAtPress = ({ target }: Event) => panel.current?.contains(target as Node) || popup.shutDown()
    // Capturing at the document sees the press even when a handler further down stops it. The
    // return value of listen is the effect's cleanup.
    return listen(document, { mousedown: closeAtPress }, { capture: true })
  }, [popup])

  return (
    <FloatingBox takesFocus anchor={popup.anchor} placement="bottom-start" offset={[0, 4]} style={{ zIndex: 4 }}>
      <Flyout
        dense
        removeFromDom={false}
        align={FlyoutAlign.None}
        maxWidth={WIDTH}
        style={{ position: "static", marginTop: 0, color: theme.menuTextColor }}
      >
        <div
          ref={panel}
          role="dialog"
          aria-label={label}
          onKeyDown={walkSwatches}
          // The page would end the selection of text or items at a press that isn't on them.
          onMouseDown={event => {
            // Keeps the press from moving the focus; the click on the swatch still follows.
            event.preventDefault()
            event.stopPropagation()
          }}
          onClick={event => event.stopPropagation()}
        >
          {children}
        </div>
      </Flyout>
    </FloatingBox>
  )
}

/**
 * In document order and across all rows of the panel, which is what the index arithmetic of
 * walkSwatches relies on.
 */
const swatchesIn = (panel: HTMLElement) => [...panel.querySelectorAll("button")]

function walkSwatches(event: KeyboardEvent<HTMLElement>) {
  // Tab is among the steps so that the focus circles within the panel instead of leaving it.
  const steps: Record<string, number> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -SWATCHES_IN_ROW,
    ArrowDown: SWATCHES_IN_ROW,
    Tab: event.shiftKey ? -1 : 1,
  }
  const step = steps[event.key]
  // Other keys pass through, so Enter and Space still press the focused button.
  if (!step) return
  event.preventDefault()
  const swatches = swatchesIn(event.currentTarget)
  // The remainder keeps its sign and at() counts negative numbers from the end, so both directions
  // wrap. With two rows of 11, ArrowUp at index 3 gives (3 - 11) % 22 = -8, which is index 14: the
  // same column in the other row. ArrowDown from there gives 25 % 22 = 3. With a single row, up
  // and down come back to the same swatch.
  swatches.at((swatches.indexOf(event.target as HTMLButtonElement) + step) % swatches.length)?.focus()
}

/**
 * In milliseconds, as setTimeout takes it.
 */
const LONG_PRESS = 500

/** Fingers don't hover: a long press on a tag opens its colours. */
export function installTagLongPress(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  // Stays true from the opening until the next touchstart, which is how `stop` tells the end of a
  // long press from that of an ordinary tap.
  let hasOpened = false
  document.addEventListener("touchstart", event => {
    // A further finger starts the wait afresh, so at most one timer is pending.
    clearTimeout(timer)
    hasOpened = false
    const tag = TagColorsPopup.getTargetByTagElement(event.target)
    if (!tag) return
    timer = setTimeout(() => {
      hasOpened = true
      trackAppEvent("Colors: tag long-pressed")
      TagColorsPopup.instance().openForcefully({ for: tag })
    }, LONG_PRESS)
  })
  const stop = (event: TouchEvent) => {
    clearTimeout(timer)
    // A movement ends the wait, as it may be a scroll, but is itself left alone. Touches that
    // opened nothing also go on to the page untouched.
    if (!hasOpened || event.type === "touchmove") return
    // Lifting the finger would count as a tap on the tag, or on the sheet's backdrop.
    event.stopPropagation()
    // Prevents the mouse events and the click that browsers derive from a touch. Events that can't
    // be cancelled, such as touchcancel, are left out.
    if (event.cancelable) event.preventDefault()
  }
  // Captured, so that `stop` comes before the handlers on the elements below.
  for (const type of ["touchmove", "touchend", "touchcancel"] as const) document.addEventListener(type, stop, true)
}
