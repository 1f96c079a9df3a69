import {
  cloneElement,
  type MouseEventHandler,
  type PropsWithChildren,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { platformFlags } from "../../platform/flags"
import { isForInputMethod } from "../../platform/input-method"
import { useInfiniteScroll } from "../hooks/use-infinite-scroll"
import { useKeys } from "../hooks/use-keys"
import { Flyout, type FlyoutPlacement } from "../layers/flyout"
import { flatChildren, isMenuEntry, type MenuEntry, showTheSame } from "./menu-entries"
import type { MenuItemProps } from "./menu-item"
import { type MenuSelection, moveSelection, nearsEnd } from "./menu-selection"

export interface MenuListProps extends FlyoutPlacement {
  expanded?: boolean
  disableKeyboard?: boolean
  /** It is about to fade in, and takes the keys already. */
  isOpening?: boolean
  /** The selected index at the start, and once the user has typed and other entries show. */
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

export type MenuKey = "ArrowUp" | "ArrowDown" | "Enter" | "Tab"

export interface MenuListHandle {
  /** Whether the list hears the key. */
  takes(key: MenuKey): boolean
  /** Chooses the selected entry. */
  select(): void
}

/**
 * Entries that the keyboard moves through. The list listens on the window, so the focus may stay in an editor or a
 * search box.
 *
 * Enter takes the highlighted entry. Only keys and movements of the pointer choose another: the list may open, scroll or
 * change under a pointer that rests.
 */
export function MenuList(props: PropsWithChildren<MenuListProps>) {
  const { children, expanded = true, initialSelect = -1, loadMore, onHiddenChange, onChoice, exit } = props
  const { disableKeyboard = false, isOpening = false, stopKeydownEventPropagation = false, className, ref } = props
  const [selection, setSelection] = useState<MenuSelection>(() => ({
    index: initialSelect,
    hidden: false,
    keyboardMode: !platformFlags.mobileLayout,
  }))
  const current = useRef(selection)
  /** Whether the user has moved the selection since the last other key. */
  const hasMoved = useRef(false)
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
    hasMoved.current = true
    change(next)
    if (loadMore && nearsEnd(before, step, entries.length, props) && !entries.at(-1)?.props.bottomSticky) loadMore()
    onHiddenChange?.(next.hidden)
  }

  const takes = (key: string): boolean => {
    // Out of sight, such as when the page has been scrolled.
    if (panel.current?.closest("[inert]")) return false
    // An arrow unfolds the list again.
    return !current.current.hidden || (key !== "Enter" && key !== "Tab")
  }

  /** Whether the key was the list's. */
  const press = (event: KeyboardEvent): boolean => {
    if (!takes(event.key)) return false
    hasMoved.current = false
    if (event.ctrlKey) {
      if (event.key !== "p" && event.key !== "n") return false
      move(event.key === "p" ? -1 : 1)
      return true
    }
    if (isForInputMethod(event)) return false
    switch (event.key) {
      case "ArrowUp":
      case "ArrowDown":
        move(event.key === "ArrowUp" ? -1 : 1)
        return true
      case "Enter":
      case "Tab":
        // Content without entries, such as a question with its own buttons, needs these keys itself.
        if (entries.length === 0) return false
        // At a button, Shift+Tab goes to the control before. In a text it would outdent, so the menu takes it.
        if (event.shiftKey && event.key === "Tab" && (event.target as Element).ariaHasPopup) return false
        if (current.current.index >= 0) chooseSelected()
        return true
      case "Home":
      case "End":
      case "PageUp":
      case "PageDown":
        // In a text they move its caret. Elsewhere they would scroll the page under the menu.
        if (entries.length === 0 || isTextField(event.target as HTMLElement)) return false
        hasMoved.current = true
        change({
          index: event.key === "Home" || event.key === "PageUp" ? 0 : entries.length - 1,
          hidden: false,
          keyboardMode: true,
        })
        return true
      default:
        return false
    }
  }

  useKeys(press, {
    on: !disableKeyboard && (expanded || isOpening),
    takesFirst: stopKeydownEventPropagation && !selection.hidden,
  })
  useImperativeHandle(ref, () => ({ takes, select: chooseSelected }))

  const shown = useRef<{ children: ReactNode; all: ReactNode[]; entries: MenuEntry[]; initialSelect: number }>(
    undefined,
  )
  useLayoutEffect(() => {
    const before = shown.current
    shown.current = { children, all, entries, initialSelect }
    const isRestarted = before?.initialSelect !== initialSelect
    if (!isRestarted && (before.children === children || showTheSame(before.all, all))) return
    const { index, hidden, keyboardMode } = current.current
    if (hasMoved.current && !isRestarted) {
      if (hidden) return
      // Others may have come, gone or been disabled.
      const place = entries.findIndex(({ key }) => key === before.entries[index]?.key)
      if (place >= 0) return place === index ? undefined : change({ ...current.current, index: place })
    }
    const isRead = keyboardMode || !platformFlags.mobileLayout
    if (index !== initialSelect || hidden || keyboardMode !== isRead) {
      change({ index: initialSelect, hidden: false, keyboardMode: isRead })
    }
    onHiddenChange?.(false)
  })

  const indexes = new Map(entries.map((entry, index) => [entry, index]))
  const handlersAt = usePlaceHandlers({
    choose(place) {
      const entry = all[place] as MenuEntry
      onChoice?.()
      entry.props.onSelect?.()
      exit?.()
    },
    point(place) {
      const index = indexes.get(all[place] as MenuEntry)
      // On a touch screen nothing points at an entry before it is chosen.
      if (index === undefined || platformFlags.mobileLayout) return
      hasMoved.current = true
      if (index !== current.current.index) change({ index, hidden: false, keyboardMode: false })
    },
  })
  // On a touch screen a highlighted entry would look like the one that is set, unless a key has led to it.
  const isShown = selection.keyboardMode || !platformFlags.mobileLayout
  const drawn = all.map((child, place) => {
    if (!isMenuEntry(child)) return child
    const isSelected = isShown && indexes.get(child) === selection.index
    return cloneElement(child, {
      isSelected,
      isInKeyboardMode: isSelected && selection.keyboardMode,
      ...handlersAt(place),
    })
  })
  const isSticky = (child: ReactNode) => isMenuEntry(child) && child.props.bottomSticky === true

  return (
    <div>
      <Flyout
        {...props}
        ref={panel}
        role="menu"
        removeFromDom={false}
        expanded={expanded && !selection.hidden}
        className={className ? `menu ${className}` : "menu"}
        onMouseLeave={event => {
          if (disableKeyboard) change({ ...current.current, index: -1 })
          props.onMouseLeave?.(event)
        }}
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

const isTextField = (element: HTMLElement) => element.isContentEditable || element.matches("input, textarea")

interface PlaceActions {
  choose(place: number): void
  point(place: number): void
}

type PlaceHandlers = Required<Pick<MenuItemProps, "onSelect" | "onMouseMove">>

/** The same functions at every drawing, so that an arrow key draws two entries anew and not a long list. */
function usePlaceHandlers(actions: PlaceActions): (place: number) => PlaceHandlers {
  const latest = useRef(actions)
  latest.current = actions
  const handlers = useRef<PlaceHandlers[]>([])
  return place =>
    (handlers.current[place] ??= {
      onSelect: () => latest.current.choose(place),
      // Not as it enters: a resting pointer does so when the list moves or changes under it.
      onMouseMove: () => latest.current.point(place),
    })
}
