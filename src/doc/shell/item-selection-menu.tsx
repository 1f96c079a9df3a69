import { observer } from "mobx-react-lite"
import { useEffect, useLayoutEffect, useState } from "react"
import { appConfig, ioc } from "../../metal/registries"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { useWindowResize } from "../../org/kit/hooks/use-window-resize"
import { FlyoutDirection } from "../../org/kit/layers/flyout"
import { announce } from "../../org/kit/menus/announce"
import { Menu } from "../../org/kit/menus/menu"
import { MenuSeparator } from "../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../org/kit/menus/menu-item"
import { cssClass } from "../../org/kit/style/css-class"
import { useFont } from "../../org/kit/style/font-context"
import { useTheme } from "../../org/kit/style/theme-context"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { itemSelection } from "../commands/selection"
import type { Row } from "../screen/rows"
import { placesControls } from "../ui/item/row-styles"

const MAX_WIDTH = 260
const MAX_HEIGHT = 250
const OFFSET: [number, number] = [-30, -10]

/** The menu beside a selection of items. It takes no keys: they go on changing the selection. */
export const ItemSelectionMenu = observer(function SelectionMenu() {
  const theme = useTheme()
  const font = useFont()
  const { lastSelectedProject: row, isReadOnly, itemCount } = ioc("item-selection:ui:state")
  const [left, top, direction] = usePlaceBeside(row)
  // The focus has left the text, so nothing else tells a screen reader what the arrows do. One leaf has no menu.
  const selected = itemSelection.selectedItems
  const last = selected.at(-1)?.item
  useEffect(() => {
    if (last) announce(`${last.nameInPlainText.trim()}, ${countOf(selected.length)} selected`)
  }, [last, selected.length])
  const keys = row ? appConfig("item-selection-menu", []) : []
  const entries = keys
    .flatMap(key => ioc.maybe(key as `item-selection-menu:${string}`) ?? [])
    .filter(entry => !entry.hidden?.())

  return (
    <Menu
      className="selection-menu"
      expanded={row !== null}
      position={[left, top]}
      direction={direction}
      offset={OFFSET}
      minWidth={144}
      maxWidth={MAX_WIDTH}
      disableKeyboard
    >
      {entries.map(entry => (
        <MenuItem key={entry.label} label={entry.label} shortcut={entry.shortcut} onSelect={() => entry.onSelect()} />
      ))}
      {!isReadOnly && entries.length > 0 && <MenuSeparator />}
      <div className={cssClass({ textAlign: "center", fontSize: font.helpTextFontSize, color: theme.gray3 })}>
        {countOf(itemCount)}
      </div>
    </Menu>
  )
})

const countOf = (items: number) => `${items} ${items === 1 ? "item" : "items"}`

/**
 * The row's top right corner on the page, or its lower one where the menu would leave the window. The menu is centred
 * there, and must leave a card's bullet free to be dragged.
 */
function usePlaceBeside(row: Row | null): [left: number, top: number, direction: FlyoutDirection] {
  const [left, setLeft] = useState(0)
  const [top, setTop] = useState(0)
  const [direction, setDirection] = useState<FlyoutDirection>(FlyoutDirection.Down)
  // Selected rows are moved and indented without the selection changing.
  useAppStateSelector(state => row && `${state?.currentItem?.version} ${state?.leftBarMode}`)
  useWindowResize(useRedraw())
  useLayoutEffect(() => {
    if (!row?.isConnected) return
    const box = row.getBoundingClientRect()
    const isCard = placesControls(row.className)
    const wanted = box.right + (isCard ? MAX_WIDTH / 2 - OFFSET[0] : 0)
    const rightmost = document.body.clientWidth - MAX_WIDTH / 2 - OFFSET[0] - 8
    const avoidsCard = isCard && wanted > rightmost
    const gap = avoidsCard ? -2 * OFFSET[1] : 0
    const below = avoidsCard ? box.bottom + gap : box.top
    const above = (avoidsCard ? box.top : box.bottom) - gap
    const opensUp = below + MAX_HEIGHT > window.innerHeight && above > MAX_HEIGHT
    setDirection(opensUp ? FlyoutDirection.Up : FlyoutDirection.Down)
    setLeft(Math.min(wanted, rightmost) + window.scrollX)
    setTop((opensUp ? above : below) + window.scrollY)
  })
  return [left, top, direction]
}
