import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PropsWithChildren,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react"
import { ErrorBoundary } from "../../errors/error-boundary"
import { isByKey } from "../../platform/user-acts"
import { view } from "../../ports/view"
import { InsideControl } from "../controls/inside-control"
import { useBackGesture } from "../hooks/use-back-gesture"
import { usePrevious } from "../hooks/use-previous"
import { useEscape } from "../layers/close-button"
import { FlyoutAlign, type FlyoutPlacement } from "../layers/flyout"
import { useFocusLoan } from "../layers/focus-loan"
import { tabStops } from "../layers/tab-stops"
import { useCover } from "../layers/use-dialog-focus"
import { FloatingBox, type Placement } from "../primitives/floating-box"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { cssClass, important } from "../style/css-class"
import { focusRing } from "../style/focus-ring"
import { MenuList } from "./menu-list"

export interface MenuButtonProps
  extends Pick<FlyoutPlacement, "offset" | "minWidth" | "maxWidth" | "maxHeight" | "reverse"> {
  /** What stands on the page and opens the menu. */
  button?: ReactNode
  className?: string
  placement?: Placement
  /** The side of the button at which the menu had better stand where it fits neither above nor below. */
  beside?: "start" | "end"
  /** Opens when the pointer enters, too. */
  actOnHover?: boolean
  onShow?: () => void
  onHide?: () => void
  /** Presses on content that isn't an entry leave the menu open: for questions with buttons of their own. */
  blockCloseOnInternalClick?: boolean
  /** With `setExpanded`: the owner keeps whether it is open. */
  expanded?: boolean
  setExpanded?: (expanded: boolean) => void
  /** What a screen reader says, where the button's content doesn't say it. */
  label?: string
  ref?: Ref<MenuButtonHandle>
}

export interface MenuButtonHandle {
  /** Focuses the button and opens its menu. */
  focus(): void
}

/**
 * A button that opens a menu of its children. It closes when an entry is chosen, when the focus or a press goes
 * elsewhere, on Escape and on a second click. Whoever was writing then goes on where he was.
 */
export function MenuButton(props: PropsWithChildren<MenuButtonProps>) {
  const { button, children, className, placement = "bottom", actOnHover, blockCloseOnInternalClick, label, ref } = props
  const [ownOpen, setOwnOpen] = useState(false)
  const open = props.expanded ?? ownOpen
  const root = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLDivElement>(null)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const wasOpenAtPress = useRef(false)
  /** Something else has taken the focus since the button was pressed, such as a caret that comes back after a zoom. */
  const hasLostFocus = useRef(false)
  // The pointer may rest on the button while the user types elsewhere: the menu has to leave the keys alone.
  const [isByPointer, setIsByPointer] = useState(false)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)

  const isInBox = (target: EventTarget | null) => box.current?.contains(target as Node) ?? false
  const isOwn = (target: EventTarget | null) => (root.current?.contains(target as Node) ?? false) || isInBox(target)

  const loan = useFocusLoan(open && !isByPointer, isOwn)
  const isGivingBack = useRef(false)
  const giveBack = (isForGood = false) => {
    isGivingBack.current = true
    if (isForGood) loan.end()
    else loan.giveBack()
    isGivingBack.current = false
  }

  // The browser would put a button near the window's edge into its middle.
  const focusRoot = () => root.current?.focus({ preventScroll: true })

  const turn = (on: boolean) => {
    clearTimeout(leaving.current)
    if (on === open) return
    if (!on) giveBack(true)
    setOwnOpen(on)
    props.setExpanded?.(on)
  }
  const wasOpen = usePrevious(open)
  useEffect(() => {
    if (wasOpen !== undefined) (open ? props.onShow : props.onHide)?.()
  }, [open])
  useBackGesture(open ? () => turn(false) : undefined)
  useEffect(() => () => clearTimeout(leaving.current), [])
  useCover(open && !isByPointer)
  useEscape(open && isByPointer ? () => turn(false) : undefined)
  useImperativeHandle(ref, () => ({
    focus() {
      loan.take()
      focusRoot()
      turn(true)
    },
  }))

  /** Whoever has walked to the button from his text goes on writing after his choice, too. In a form he goes on there. */
  const endChoice = () => {
    turn(false)
    const button = root.current
    if (button && button === document.activeElement && isByKey() && !button.closest("[role=dialog]")) view.returnCaret()
  }

  const press = (event: MouseEvent) => {
    if (isInBox(event.target)) {
      // A press in the menu must not take the focus from the button, which would close the menu. In Safari even one on a
      // button does: there buttons don't get the focus.
      const isField = (event.target as Element).closest("input, textarea, select, [contenteditable]")
      if (!isField) event.preventDefault()
      return
    }
    // A menu that the pointer has opened on its way to this press counts as closed: the press is to open it.
    wasOpenAtPress.current = open && !isByPointer
    hasLostFocus.current = false
    const active = document.activeElement as HTMLElement
    // Another button needn't get the focus back: the keyboard goes on at this one.
    if (active === document.body || active.isContentEditable || active.matches("input, textarea")) loan.take()
  }

  const click = (event: MouseEvent) => {
    const isPointer = event.detail > 0
    if (isInBox(event.target)) {
      const control = (event.target as Element).closest("a, button, [role=button]")
      if (control && !control.matches(".menuItem") && !blockCloseOnInternalClick) turn(false)
    } else if (isPointer ? wasOpenAtPress.current : open) {
      turn(false)
      if (isPointer) root.current?.blur()
    } else {
      if (isPointer && hasLostFocus.current) {
        loan.take()
        focusRoot()
      }
      turn(true)
    }
    wasOpenAtPress.current = false
  }

  const keyDown = (event: KeyboardEvent) => {
    if (open && event.key === "Escape") {
      // Escape closes the menu only, not a dialog below it.
      event.stopPropagation()
      event.preventDefault()
      focusRoot()
      turn(false)
    } else if (open && event.key === "Tab") walkInside(event)
    else if (event.target !== root.current) return
    else if (event.key === "Enter" || event.key === " ") {
      event.preventDefault()
      event.stopPropagation()
      // A click on the button's face opens the menu, and runs the face's own action if it has one.
      const face = (anchor?.firstElementChild ?? anchor) as HTMLElement | null
      face?.click()
    } else if (event.key === "ArrowDown" && !open) {
      event.preventDefault()
      event.stopPropagation()
      turn(true)
    }
  }

  /** The menu stands at the end of the page: Tab goes through its controls as if they followed the button. */
  const walkInside = (event: KeyboardEvent) => {
    const stops = [root.current, ...(box.current ? tabStops(box.current) : [])]
    const next = stops.indexOf(document.activeElement as HTMLElement) + (event.shiftKey ? -1 : 1)
    event.stopPropagation()
    if (next >= 0 && next < stops.length) event.preventDefault()
    if (next === 0 || next === stops.length) focusRoot()
    else stops[next]?.focus()
  }

  const blur = (event: FocusEvent) => {
    const next = event.relatedTarget as Node | null
    if (isGivingBack.current || isOwn(next)) return
    // The whole window lost the focus; it comes back to the same place.
    if (!next && !document.hasFocus()) return
    hasLostFocus.current = true
    // The user has sent the focus elsewhere, so it isn't given back.
    loan.end(true)
    turn(false)
  }

  const hoverHandlers = {
    onMouseEnter() {
      if (!open) setIsByPointer(!root.current?.contains(document.activeElement))
      turn(true)
    },
    onMouseLeave() {
      clearTimeout(leaving.current)
      leaving.current = setTimeout(() => turn(false), 300)
    },
  }

  return (
    <div
      ref={root}
      role="button"
      tabIndex={0}
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={open}
      className={`menu ${className ? `${className} ` : ""}${cssClass({ position: "relative", borderRadius: 18, outline: "none", ...(button !== undefined && focusRing) })}`}
      onMouseDown={press}
      onClick={click}
      onKeyDown={keyDown}
      onBlur={blur}
      onFocus={() => setIsByPointer(false)}
      {...(actOnHover && hoverHandlers)}
    >
      <div ref={setAnchor}>
        <InsideControl value={true}>{button}</InsideControl>
      </div>
      <ShowHideTransition visible={open}>
        {(shown, isLeaving) => (
          <FloatingBox
            ref={box}
            anchor={anchor}
            placement={placement}
            beside={props.beside ?? "start"}
            style={{ padding: BOX_PADDING, zIndex: 1001 }}
            onClickOutside={event => {
              if (!root.current?.contains(event.target as Node)) turn(false)
            }}
          >
            <InsideControl value={false}>
              <ErrorBoundary>
                <MenuList
                  expanded={shown}
                  isOpening={!isLeaving}
                  align={FlyoutAlign.None}
                  className={cssClass({ position: important("static") })}
                  offset={props.offset}
                  minWidth={props.minWidth}
                  maxWidth={props.maxWidth}
                  maxHeight={heightInside(props)}
                  reverse={props.reverse}
                  // Before the entry acts: a dialog that it opens notes where the focus is, to give it back.
                  onChoice={() => giveBack()}
                  exit={endChoice}
                  disableKeyboard={isByPointer}
                  stopKeydownEventPropagation
                >
                  {children}
                </MenuList>
              </ErrorBoundary>
            </InsideControl>
          </FloatingBox>
        )}
      </ShowHideTransition>
    </div>
  )
}

/** Also keeps the pointer in the menu on its way there. */
const BOX_PADDING = 5

/** A menu with more entries than the window has room for scrolls. */
function heightInside({ maxHeight = "100vh", offset = [0, 0] }: MenuButtonProps): string {
  const wanted = typeof maxHeight === "number" ? `${maxHeight}px` : maxHeight
  // The list stands 4 px off, and its offset, from the box's edge.
  return `min(${wanted}, calc(var(--room, 100vh) - ${2 * BOX_PADDING + 4 + offset[1]}px))`
}
