import {
  cloneElement,
  type MouseEvent,
  type MouseEventHandler,
  type PropsWithChildren,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { useInfiniteScroll } from "../hooks/use-infinite-scroll"
import { Flyout, type FlyoutPlacement } from "../layers/flyout"
import { inputMethodTakesKeys } from "./composing"
import { flatChildren, isMenuEntry, type MenuEntry, showTheSame } from "./menu-entries"
import type { MenuItemProps } from "./menu-item"
import { type MenuSelection, moveSelection, nearsEnd } from "./menu-selection"

export interface MenuListProps extends FlyoutPlacement {
  expanded?: boolean
  /** Starts with the selected entry highlighted. */
  keyboardMode?: boolean
  disableKeyboard?: boolean
  /** The selected index at the start and whenever the entries change. */
  initialSelect?: number
  /** Moving past either end goes on at the other. */
  cyclicNavigation?: boolean
  /** Moving up from the first entry stays there. Otherwise the selection leaves the list, which folds. */
  alwaysVisible?: boolean
  loadMore?: () => void
  onHiddenChange?: (hidden: boolean) => void
  /** Called before the chosen entry acts. */
  onChoice?: () => void
  /** Called after any entry was chosen. */
  exit?: () => void
  /** The list takes its keys before anybody else sees them. */
  stopKeydownEventPropagation?: boolean
  onMouseEnter?: MouseEventHandler<HTMLDivElement>
  onMouseLeave?: MouseEventHandler<HTMLDivElement>
  className?: string
  ref?: Ref<MenuListHandle>
}

export interface MenuListHandle {
  /** Chooses the selected entry. */
  select(): void
}

/**
 * Entries that the keyboard moves through. The list listens on the window, so the focus may stay in an editor or a
 * search box.
 */
export function MenuList(props: PropsWithChildren<MenuListProps>) {
  const {
    children,
    expanded = true,
    initialSelect = -1,
    loadMore,
    onHiddenChange,
    onChoice,
    exit,
    className,
    ref,
  } = props
  const { disableKeyboard = false, stopKeydownEventPropagation = false } = props
  const [selection, setSelection] = useState<MenuSelection>(() => ({
    index: initialSelect,
    hidden: false,
    keyboardMode: props.keyboardMode ?? false,
  }))
  const current = useRef(selection)
  const arrowPressed = useRef(false)
  const panel = useRef<HTMLDivElement>(null)

  const all = flatChildren(children)
  const entries = all.filter(isMenuEntry).filter(entry => entry.props.disabled !== true)

  const change = (next: MenuSelection) => {
    current.current = next
    setSelection(next)
  }

  const chooseSelected = () => {
    const entry = entries[current.current.index]
    // A link has to be followed as if it had been clicked.
    const link = entry?.props.href && panel.current?.parentElement?.querySelector<HTMLElement>("a.menuItem.active")
    if (link) return link.click()
    onChoice?.()
    entry?.props.onSelect?.()
    exit?.()
  }

  const move = (step: -1 | 1) => {
    const before = current.current
    const next = moveSelection(before, step, entries.length, props)
    change(next)
    if (loadMore && nearsEnd(before, step, entries.length, props) && !entries.at(-1)?.props.bottomSticky) loadMore()
    onHiddenChange?.(next.hidden)
  }

  /** Whether the key was the list's. */
  const press = (event: KeyboardEvent): boolean => {
    arrowPressed.current = false
    if (event.ctrlKey) {
      if (event.key !== "p" && event.key !== "n") return false
      move(event.key === "p" ? -1 : 1)
      return true
    }
    if (inputMethodTakesKeys() || event.isComposing) return false
    switch (event.key) {
      case "ArrowUp":
      case "ArrowDown":
        arrowPressed.current = true
        move(event.key === "ArrowUp" ? -1 : 1)
        return true
      case "Enter":
      case "Tab":
        // Content without entries, such as a question with its own buttons, needs these keys itself.
        if (entries.length === 0) return false
        // At a button it leads to the control before. In a text it would act on that.
        if (event.shiftKey && event.key === "Tab" && (event.target as Element).ariaHasPopup) return false
        if (current.current.index >= 0) chooseSelected()
        return true
      default:
        return false
    }
  }

  useKeys(press, !disableKeyboard && expanded, stopKeydownEventPropagation && !selection.hidden)
  useImperativeHandle(ref, () => ({ select: chooseSelected }))

  const shown = useRef<{ children: ReactNode; all: ReactNode[]; initialSelect: number }>(undefined)
  useLayoutEffect(() => {
    const before = shown.current
    shown.current = { children, all, initialSelect }
    const isSame =
      before?.initialSelect === initialSelect && (before.children === children || showTheSame(before.all, all))
    // Entries that an arrow key asked for join the list: the selection goes on from where it is.
    if (isSame || arrowPressed.current) return
    const { index, hidden } = current.current
    if (index !== initialSelect || hidden) change({ ...current.current, index: initialSelect, hidden: false })
    onHiddenChange?.(false)
  })

  const pointer = useRef("")
  const indexes = new Map(entries.map((entry, index) => [entry, index]))
  const handlersAt = usePlaceHandlers({
    choose(place) {
      const entry = all[place] as MenuEntry
      onChoice?.()
      entry.props.onSelect?.()
      exit?.()
    },
    enter(place, { screenX, screenY }) {
      const last = pointer.current
      pointer.current = `${screenX},${screenY}`
      const index = indexes.get(all[place] as MenuEntry)
      // An arrow key may scroll the list under a resting pointer, which has chosen nothing by that.
      if (index !== undefined && last !== pointer.current) change({ index, hidden: false, keyboardMode: false })
    },
  })
  const drawn = all.map((child, place) => {
    if (!isMenuEntry(child)) return child
    const isSelected = selection.keyboardMode && indexes.get(child) === selection.index
    return cloneElement(child, { isSelected, isInKeyboardMode: selection.keyboardMode, ...handlersAt(place) })
  })
  const isSticky = (child: ReactNode) => isMenuEntry(child) && child.props.bottomSticky === true

  return (
    <div>
      <Flyout
        ref={panel}
        role="menu"
        removeFromDom={false}
        expanded={expanded && !selection.hidden}
        className={className ? `menu ${className}` : "menu"}
        position={props.position}
        offset={props.offset}
        minWidth={props.minWidth}
        maxWidth={props.maxWidth}
        maxHeight={props.maxHeight}
        align={props.align}
        direction={props.direction}
        reverse={props.reverse}
        rounded={props.rounded}
        onMouseEnter={props.onMouseEnter}
        onMouseLeave={props.onMouseLeave}
        onScroll={useInfiniteScroll(loadMore)}
      >
        {drawn.filter(child => !isSticky(child))}
      </Flyout>
      {drawn.some(isSticky) && (
        <div role="menu" style={{ display: "contents" }}>
          {drawn.filter(isSticky)}
        </div>
      )}
    </div>
  )
}

interface PlaceActions {
  choose(place: number): void
  enter(place: number, event: MouseEvent): void
}

type PlaceHandlers = Required<Pick<MenuItemProps, "onSelect" | "onMouseEnter">>

/** The same functions at every drawing, so that an arrow key draws two entries anew and not a long list. */
function usePlaceHandlers(actions: PlaceActions): (place: number) => PlaceHandlers {
  const latest = useRef(actions)
  latest.current = actions
  const handlers = useRef<PlaceHandlers[]>([])
  return place =>
    (handlers.current[place] ??= {
      onSelect: () => latest.current.choose(place),
      onMouseEnter: event => latest.current.enter(place, event),
    })
}

function useKeys(press: (event: KeyboardEvent) => boolean, on: boolean, takesFirst: boolean): void {
  const latest = useRef(press)
  latest.current = press
  // From the moment that the menu shows: an Enter pressed right then must not reach the text behind it.
  useLayoutEffect(() => {
    if (!on) return
    const listener = (event: KeyboardEvent) => {
      if (!latest.current(event)) return
      event.preventDefault()
      if (takesFirst) event.stopImmediatePropagation()
    }
    window.addEventListener("keydown", listener, takesFirst)
    return () => window.removeEventListener("keydown", listener, takesFirst)
  }, [on, takesFirst])
}
