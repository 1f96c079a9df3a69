import {
  cloneElement,
  isValidElement,
  type PropsWithChildren,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { ErrorBoundary } from "../../errors/error-boundary"
import { scrollBehavior } from "../../platform/stillness"
import { shell } from "../../ports/shell"
import { useAppStateSelector } from "../../state/react-bindings"
import { useBackGesture } from "../hooks/use-back-gesture"
import { useKeys } from "../hooks/use-keys"
import { useScrollLock } from "../hooks/use-scroll-lock"
import { useFocusLoan } from "../layers/focus-loan"
import { tabStops } from "../layers/tab-stops"
import { goRoundInside, useCover } from "../layers/use-dialog-focus"
import { flatChildren, isMenuEntry, showTheSame } from "../menus/menu-entries"
import { MenuSectionHeader, MenuSeparator } from "../menus/menu-fillers"
import { BottomFixedContainer } from "../primitives/bottom-fixed-container"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { cssClass } from "../style/css-class"
import { SYSTEM_FONT } from "../style/font-metrics"
import type { Theme } from "../style/theme"
import { useTheme } from "../style/theme-context"
import { safeInsets, units } from "../style/units"
import { useOrientation, useWindowHeight } from "./orientation"
import { Spring } from "./spring"

interface Props {
  /** Called when the sheet has closed. */
  exit?: () => void
  /** The point that must stay visible above the sheet: where the menu would stand on a larger screen. */
  position?: [x: number, y: number] | null
  /** Covers the screen: with a backdrop and a handle, most of the window high. */
  overScreen?: boolean
  /** Whether it holds menu entries rather than a form. */
  isMenu?: boolean
}

/** Room for one row: a small sheet on a screen that is held sideways. */
const ONE_ROW = 44
const ROOM_ABOVE_POINT = 50

/** A menu or picker that comes up from the bottom edge. Its owner mounts it to open it, and removes it after `exit`. */
export function BottomSheet(props: PropsWithChildren<Props>) {
  const { exit, position, overScreen = true, isMenu = true, children } = props
  const theme = useTheme()
  const orientation = useOrientation()
  const windowHeight = useWindowHeight()
  const maxHeight = overScreen ? windowHeight * 0.8 : orientation === "portrait" ? 182 : ONE_ROW
  const sheet = useRef<HTMLDivElement>(null)
  const point = useRef<HTMLDivElement>(null)
  // Turning the phone must not change it: React would write it over the place to which the spring has moved the sheet.
  const [start] = useState(() => -screen.height)
  const spring = useSheetSpring(sheet, start)
  const openSheet = useRef(useAppStateSelector(state => state?.sheet ?? null))
  useScrollLock(overScreen)
  useCover(overScreen)
  const loan = useFocusLoan(overScreen, element => sheet.current?.contains(element) ?? false)

  const all = flatChildren(children)
  const entries = all.filter(isMenuEntry)
  const [selected, setSelected] = useSelectedIndex(all)

  useLayoutEffect(() => {
    spring.setEndValue(0)
    if (!point.current) return
    // Safari's keyboard covers the window without making it smaller.
    const { offsetTop = 0, height = window.innerHeight } = window.visualViewport ?? {}
    const lowest = offsetTop + Math.max(height - maxHeight, ROOM_ABOVE_POINT)
    // Below its last row the page may have no room to scroll into.
    point.current.style.height = `${window.innerHeight - lowest}px`
    const top = point.current.getBoundingClientRect().top - lowest
    if (top > 0) window.scrollBy({ top, behavior: scrollBehavior() })
  }, [maxHeight, spring])

  const isClosing = useRef(false)
  const end = () => {
    isClosing.current = true
    // What was chosen may have opened another sheet meanwhile: that one stays.
    if (overScreen) shell.openSheet(open => (open === openSheet.current ? null : open))
    exit?.()
  }
  const close = () => {
    if (isClosing.current) return
    isClosing.current = true
    spring.setEndValue(-screen.height)
    setTimeout(end, 150)
  }

  useBackGesture(overScreen ? close : undefined)

  const choose = (entry: (typeof entries)[number]) => {
    // The second tap of two quick ones meets a sheet that is still on its way down.
    if (isClosing.current) return
    entry.props.onSelect?.()
    close()
  }

  const press = (event: KeyboardEvent) => {
    if (isClosing.current || event.isComposing) return false
    const isInside = sheet.current!.contains(event.target as Node)
    if (event.key === "Enter" && !isInside) {
      const entry = entries[selected]
      if (entry && !entry.props.disabled) {
        choose(entry)
        loan.end()
      }
      return overScreen || Boolean(entry)
    }
    if (!overScreen) return false
    if (event.key === "Escape") {
      // At once: the next letters are for the text.
      end()
      loan.end()
    } else if (event.key === "Tab" && !isInside) tabStops(sheet.current!)[0]?.focus()
    // A control inside that has the focus takes its keys itself. The page behind gets none.
    else return !isInside
    return true
  }
  useKeys(press, { on: true, takesFirst: true })

  const hasRoom = maxHeight > ONE_ROW
  const drawn = all
    .filter(child => hasRoom || !isFiller(child))
    .map(child => {
      if (!isMenuEntry(child)) return child
      const index = entries.findIndex(entry => entry.props.label === child.props.label)
      return cloneElement(child, { isSelected: index === selected, onSelect: () => choose(child) })
    })

  return (
    <>
      {position && (
        <div
          ref={point}
          style={{ position: "absolute", left: position[0], top: position[1], width: 1, pointerEvents: "none" }}
        />
      )}
      <ShowHideTransition visible={overScreen}>
        {shown => (
          <div
            className={cssClass({ ...backdrop(), opacity: shown ? 1 : 0, pointerEvents: shown ? "auto" : "none" })}
            onClick={close}
          />
        )}
      </ShowHideTransition>
      <BottomFixedContainer styles={{ WebkitOverflowScrolling: "touch" }}>
        <div
          ref={sheet}
          style={{ bottom: start, maxHeight }}
          className={cssClass(sheetLook(theme))}
          onClick={event => event.stopPropagation()}
          onKeyDown={goRoundInside}
          onTouchMove={() => setSelected(-1)}
        >
          {overScreen && <Handle onClick={close} />}
          <div role={isMenu ? "menu" : undefined} style={{ overflowY: "auto" }}>
            <ErrorBoundary>{drawn}</ErrorBoundary>
          </div>
        </div>
      </BottomFixedContainer>
    </>
  )
}

function Handle({ onClick }: { onClick: () => void }) {
  const theme = useTheme()
  return (
    <div
      role="button"
      aria-label="Close"
      onClick={onClick}
      className={cssClass({
        display: "flex",
        flex: "none",
        alignItems: "center",
        justifyContent: "center",
        height: units(3),
      })}
    >
      <div className={cssClass({ width: 32, height: 6, borderRadius: 3, background: theme.menuBorder })} />
    </div>
  )
}

/** Drives the sheet's bottom edge, which starts below the screen. */
function useSheetSpring(sheet: React.RefObject<HTMLDivElement | null>, start: number): Spring {
  const [spring] = useState(() => {
    const move = (bottom: number) => sheet.current?.style.setProperty("bottom", `${bottom}px`)
    return new Spring(start, { tension: 450, friction: 45 }, move)
  })
  useEffect(() => () => spring.stop(), [spring])
  return spring
}

/** The entry that Enter chooses: the first whenever the sheet shows something else, -1 for none. */
function useSelectedIndex(children: ReactNode[]): [number, (index: number) => void] {
  const [selected, setSelected] = useState(0)
  const shown = useRef(children)
  useLayoutEffect(() => {
    if (!showTheSame(shown.current, children)) setSelected(0)
    shown.current = children
  })
  return [selected, setSelected]
}

function isFiller(child: ReactNode): boolean {
  return isValidElement(child) && (child.type === MenuSectionHeader || child.type === MenuSeparator)
}

const backdrop = () => ({
  position: "fixed",
  inset: safeInsets(),
  zIndex: 9999,
  background: "rgba(0, 0, 0, 0.25)",
  transition: "opacity 0.2s",
})

const sheetLook = (theme: Theme) => ({
  position: "relative",
  display: "flex",
  flexDirection: "column",
  boxSizing: "border-box",
  borderTop: `1px solid ${theme.gray6}`,
  borderRadius: "3px 3px 0 0",
  background: theme.menuBackground,
  color: theme.menuTextColor,
  boxShadow: `-3px 0 12px ${theme.gray5}`,
  fontFamily: SYSTEM_FONT.fontFamily,
})
