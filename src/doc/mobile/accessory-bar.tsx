/*
 * Draws the toolbar that sits on the soft keyboard and the cells and buttons it is built from.
 * AccessoryBar is a fixed strip at the bottom that scrolls sideways, keeps its scroll position
 * under a name and holds on to the text's focus when it is pressed. Callers fill it with
 * AccessoryCell frames around AccessoryButton controls, and DismissKeyboardCell closes the row by
 * blurring the edited text. While the bar is mounted it also watches touches on the whole body, so
 * that scrolling the page blurs the text too.
 */
import { type CSSProperties, type MouseEvent, type PropsWithChildren, useEffect, useRef } from "react"
import { blurFocusedContentOrInput } from "../../editor/content"
import { PopupController } from "../../editor/signals"
import { keepFocus } from "../../org/kit/controls/keep-focus"
import { useKeptScrollLeft } from "../../org/kit/hooks/use-kept-scroll-left"
import { Icon, type IconName, type IconPack } from "../../org/kit/icons/icon"
import { BottomFixedContainer } from "../../org/kit/primitives/bottom-fixed-container"
import { bareButton } from "../../org/kit/style/bare-button"
import { cssClass } from "../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../org/kit/style/font-metrics"
import { useTheme } from "../../org/kit/style/theme-context"
import { listen } from "../../org/platform/listen"
import { isFeatureOn } from "../features/feature"
import { noteAccessoryBarShown } from "./soft-keyboard"

/**
 * The row is a border box, so its top border of 1px comes out of the 46 and leaves 45 for cells
 * that are 44 high.
 */
const ACCESSORY_BAR_HEIGHT = 46

/** The strip that rests on the soft keyboard. `label` names what it offers, in a line of its own. */
export function AccessoryBar({ label, children }: PropsWithChildren<{ label?: string }>) {
  const theme = useTheme()
  const row = useRef<HTMLDivElement>(null)
  const keepScroll = useKeptScrollLeft(row, "mobileControls")
  useEffect(noteAccessoryBarShown, [])
  // The function is passed as the effect itself, so what it returns becomes the cleanup, and the
  // touch listeners go when the bar is unmounted.
  useEffect(hideKeyboardOnScroll, [])
  const rowClass = cssClass({
    display: "flex",
    alignItems: "center",
    justifyContent: "space-between",
    boxSizing: "border-box",
    height: ACCESSORY_BAR_HEIGHT,
    borderTop: `1px solid ${theme.lineColor}`,
    overflow: "auto hidden",
    overscrollBehavior: "contain",
    scrollbarWidth: "none",
    "> .dateAutocomplete, > p": { fontSize: 13 },
  })
  const labelClass = cssClass({
    background: theme.gray6,
    fontSize: 11,
    fontWeight: "bold",
    lineHeight: "18px",
    textAlign: "center",
    textTransform: "uppercase",
  })
  const look = { background: theme.background, color: theme.gray3, fontFamily: SYSTEM_FONT.fontFamily, fontSize: 16 }
  return (
    <BottomFixedContainer styles={{ ...look, zIndex: 1001 }}>
      <div
        ref={row}
        role="toolbar"
        className={`mobileControls ${rowClass}`}
        onMouseDown={keepFocus}
        onScroll={keepScroll}
      >
        {children}
      </div>
      {label && (
        <div className={labelClass} onMouseDown={keepFocus}>
          {label}
        </div>
      )}
    </BottomFixedContainer>
  )
}

/** The frame of one control. It takes no room while its control shows nothing. */
export function AccessoryCell({ style, children }: PropsWithChildren<{ style?: CSSProperties }>) {
  const theme = useTheme()
  // The `:empty` rule works only while a control that has nothing to show renders null or false. A
  // wrapper element around it would bring the empty cell back with its 40px and its border.
  const look = cssClass({
    display: "flex",
    flex: "1 0 auto",
    alignItems: "center",
    justifyContent: "center",
    minWidth: 40,
    height: 44,
    borderRight: theme.headerBorder,
    "&:empty": { display: "none" },
    "&:active:not(:has(:disabled))": { boxShadow: `inset 0 0 0 2px ${theme.background}`, background: theme.gray6 },
  })
  return (
    <div className={look} style={style}>
      {children}
    </div>
  )
}

interface ButtonProps {
  label: string
  icon?: IconName
  pack?: IconPack
  disabled?: boolean
  onClick(event: MouseEvent): void
}

const buttonClass = cssClass({
  ...bareButton,
  flex: 1,
  flexDirection: "column",
  height: 44,
  // A tap on a disabled button would reach no handler, and take the focus from the text.
  "&:disabled": { opacity: 0.2, pointerEvents: "none" },
})

/**
 * `label`, `icon` and `pack` are held back for the drawing. The rest, `disabled` and `onClick`
 * among them, goes to the button as it is.
 */
export function AccessoryButton({ label, icon, pack, children, ...props }: PropsWithChildren<ButtonProps>) {
  return (
    <button type="button" aria-label={label} className={buttonClass} {...props}>
      {icon && <Icon icon={icon} pack={pack} size="lg" fixedWidth />}
      {children}
    </button>
  )
}

/** Stays at the right edge while the other controls scroll beneath it. */
export function DismissKeyboardCell() {
  const { background, headerBorder } = useTheme()
  return (
    <AccessoryCell
      style={{ position: "sticky", right: 0, marginLeft: -1, background, border: "none", borderLeft: headerBorder }}
    >
      <AccessoryButton label="Hide the keyboard" icon="keyboard" onClick={blurFocusedContentOrInput}>
        <Icon icon="chevron-down" size="xs" style={{ marginTop: -3 }} />
      </AccessoryButton>
    </AccessoryCell>
  )
}

/** Hides the keyboard when the user scrolls the page by finger, to read it. Answers what ends that. */
function hideKeyboardOnScroll(): () => void {
  // Undefined until a touch starts under these listeners, so a finger that was already down when
  // the bar appeared can't hide the keyboard.
  let touchedAt: number | undefined
  const hide = () => {
    // Only a change of the page's own vertical position counts. A touch that starts at 300 does
    // nothing while scrollY is still 300, as when the bar is swiped sideways, but blurs the text
    // once scrollY is 340, unless a popup is open or the feature keeps the keyboard.
    if (touchedAt === undefined || touchedAt === window.scrollY) return
    if (PopupController.closed() && !isFeatureOn("keep_keyboard_on_scroll")) blurFocusedContentOrInput()
  }
  const touchstart = () => (touchedAt = window.scrollY)
  // Passive, because neither handler cancels the touch, and the browser then needn't wait for them
  // before it scrolls.
  return listen(document.body, { touchstart, touchmove: hide }, { passive: true })
}
