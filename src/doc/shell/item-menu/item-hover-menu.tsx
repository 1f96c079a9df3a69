import { memo, useEffect, useLayoutEffect, useRef, useState } from "react"
import { createPortal, flushSync } from "react-dom"
import { ioc } from "../../../metal/registries"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon } from "../../../org/kit/icons/icon"
import { MenuButton, type MenuButtonHandle } from "../../../org/kit/menus/menu-button"
import { cssClass, cssKeyframes, important } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { listen } from "../../../org/platform/listen"
import { useAppState } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { hasVisibleChildren } from "../../classes/item-visibility"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { getProject, type Row } from "../../screen/rows"
import { drawHoverButtons } from "../../ui/item/hover-buttons"
import { placesControls } from "../../ui/item/row-styles"
import { ItemMenuItems } from "./item-menu-items"

/** The one row that has the controls. */
interface Target {
  row: Row
  name: Element
  isOpen: boolean
}

/**
 * In milliseconds. Many keys move other rows under a pointer that rests. They get the controls only when the rows rest as
 * well: drawing them anew took a tenth of each key.
 */
const SETTLING = 150

/**
 * The three dots that open an item's menu, and the features' buttons beside its name. They exist once, and move into the
 * row under the pointer. Shift+F10 opens the menu of the row with the caret.
 */
export function ItemHoverMenu() {
  const [target, setTarget] = useState<Target>()
  const latest = useRef(target)
  latest.current = target
  const reset = () => setTarget(undefined)
  // One element for all rows: React adds some hundred listeners to each new target of a portal.
  const [menuPlace] = useState(() => document.createElement("div"))

  useEffect(() => {
    let pointer = { x: -1, y: -1 }
    let settling: ReturnType<typeof setTimeout> | undefined
    const note = ({ clientX, clientY }: MouseEvent) => {
      pointer = { x: clientX, y: clientY }
    }
    const follow = (event: MouseEvent) => {
      const isResting = event.clientX === pointer.x && event.clientY === pointer.y
      clearTimeout(settling)
      if (isResting) settling = setTimeout(moveTo, SETTLING, event)
      else moveTo(event)
    }
    const moveTo = ({ target: element, buttons }: MouseEvent) => {
      // With a button down, text is being selected or rows are being dragged.
      if (latest.current?.isOpen || buttons || !(element instanceof Element) || !element.isConnected) return
      const row = getProject(element)
      if (row === (latest.current?.row ?? null) || element.classList.contains("children")) return
      // The popups of the features' buttons stand outside the row, and would go with them.
      if (!row && latest.current?.name.querySelector("[aria-expanded=true]")) return
      // Drawn at once, so that the controls are painted in the same frame as all else that the movement changes.
      flushSync(() => setTarget(targetIn(row, false)))
    }
    const openByKey = (event: KeyboardEvent) => {
      if (event.key !== "F10" || !event.shiftKey) return
      const next = targetIn(getProject(event.target as Element), true)
      if (!next) return
      event.preventDefault()
      preventBrowserMenu()
      setTarget(next)
    }
    const leaveWindow = () => {
      clearTimeout(settling)
      if (!latest.current?.isOpen) reset()
    }
    const stopFollowing = listen(document, { mousemove: note, mouseover: follow, keydown: openByKey })
    const stopLeaving = listen(document.documentElement, { mouseleave: leaveWindow })
    return () => {
      clearTimeout(settling)
      stopFollowing()
      stopLeaving()
    }
  }, [])
  ioc("location:change:before").use(reset)

  const item = target && getProjectReferenceFromDomProject(target.row).getItem()
  const isGone = target !== undefined && (!item || item.isBacklinkRoot)
  useEffect(() => {
    if (isGone) reset()
  }, [isGone])

  if (!item || isGone) return null
  return <RowControls menuPlace={menuPlace} item={item} version={item.version} target={target} setTarget={setTarget} />
}

/** Firefox opens its own menu for the key as well, even if the key's event was prevented. */
function preventBrowserMenu() {
  const pressed = new AbortController()
  const { signal } = pressed
  window.addEventListener("contextmenu", event => event.preventDefault(), { capture: true, signal })
  window.addEventListener("keyup", () => setTimeout(() => pressed.abort()), { capture: true, signal })
}

function targetIn(row: Row | null, isOpen: boolean): Target | undefined {
  const name = row?.querySelector(":scope > .name")
  return row?.hasAttribute("projectid") && name && !row.classList.contains("mainTreeRoot")
    ? { row, name, isOpen }
    : undefined
}

interface Props {
  item: Item
  version: number
  target: Target
  menuPlace: HTMLElement
  setTarget(target: Target | undefined): void
}

const RowControls = memo(function Controls({ item, target, menuPlace, setTarget }: Props) {
  const { row, name, isOpen } = target
  const setOpen = (isOpen: boolean) => setTarget(isOpen ? { ...target, isOpen } : undefined)
  // A change of the state may draw the row anew, as one of the item does.
  useAppState()
  const theme = useTheme()
  const font = useFont()
  const menu = useRef<MenuButtonHandle>(null)
  const hoverButtons = drawHoverButtons(item)
  const close = () => setOpen(false)

  useLayoutEffect(() => {
    name.prepend(menuPlace)
    // No event tells that a row leaves the page by scrolling, but its size changes.
    const observer = new ResizeObserver(() => name.isConnected || close())
    observer.observe(name)
    return () => {
      observer.disconnect()
      menuPlace.remove()
    }
  }, [name, menuPlace])

  // At every render, because the row writes its classes anew when its item changes.
  useLayoutEffect(() => {
    menuPlace.className = placeClass(item, font)
    // Both stand in front: the text's width depends on whether anything follows it.
    const buttons = name.querySelector(":scope > .nameHoverButtons:last-child")
    if (buttons) menuPlace.after(buttons)
    if (!isOpen) return
    row.classList.add("highlighted")
    return () => row.classList.remove("highlighted")
  })

  useEffect(() => {
    if (!isOpen) return
    menu.current?.focus()
    // The row may have been scrolled away from under the caret.
    if (!isInSight(menuPlace)) menuPlace.scrollIntoView({ block: "nearest" })
  }, [isOpen, menuPlace])

  // Unlike the header, the page is light in all but the dark themes.
  const look = {
    background: isOpen ? theme.itemButtonActiveBackground : undefined,
    color: theme.gray3,
    fontSize: 16,
    cursor: "pointer",
    "&:hover": { background: isOpen ? theme.itemButtonActiveBackground : theme.itemButtonHoverBackground },
    "&:active": { background: theme.itemButtonActiveBackground },
  }
  const dots = (
    <IconButton size={24} style={look}>
      <Icon icon="ellipsis-h" />
    </IconButton>
  )
  return (
    <>
      {createPortal(
        <MenuButton
          ref={menu}
          label="Item menu"
          button={dots}
          placement="bottom-start"
          // Not over the item itself.
          beside={placesControls(row.className) ? "end" : "start"}
          offset={[-16, 0]}
          maxWidth={300}
          expanded={isOpen}
          setExpanded={setOpen}
        >
          {isOpen && ItemMenuItems({ item, hideItemMenu: close })}
        </MenuButton>,
        menuPlace,
      )}
      {hoverButtons && createPortal(hoverButtons, name)}
    </>
  )
}, showsTheSame)

function isInSight(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
}

/** Most keys change other rows than the one under the pointer. An open menu may show anything. */
function showsTheSame(old: Props, props: Props): boolean {
  return !props.target.isOpen && old.target === props.target && old.item === props.item && old.version === props.version
}

function placeClass(item: Item, font: FontMetrics): string {
  // Left of the arrow, where there is one, and of the parent's guide line that would cross the dots.
  const distance = !hasVisibleChildren(item) ? 23 : item.visualDepth > 1 ? 55 : 46
  const look = {
    position: "absolute",
    zIndex: 1,
    top: font.descendantPaddingTop + font.defaultLineHeight / 2 - 12,
    left: `calc(var(--name-left-overhang) - ${distance}px)`,
    animation: `${cssKeyframes({ "0%": { opacity: 0 } })} .2s`,
    ".root > .name &": {
      top: Math.trunc(font.selectedNameLineHeight / 2) - 10,
      left: important("65px"),
      right: "auto",
    },
    ".boardColumn > .name &": { right: -28, left: "auto" },
    ".boardColumn .boardCard &": { right: -36, left: "auto" },
    ".highlighted > .name > &": { opacity: important(1) },
    "@media (prefers-reduced-motion: reduce)": { animation: "none" },
    "@media print": { display: "none" },
  } as const
  return cssClass(look, "itemMenu")
}
