import { memo, type ReactNode, type RefObject, useEffect, useRef, useState } from "react"
import { appConfig, ioc } from "../../../metal/registries"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon } from "../../../org/kit/icons/icon"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { MenuButton, type MenuButtonHandle } from "../../../org/kit/menus/menu-button"
import { MenuSeparator } from "../../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { BlueDot } from "../../../org/kit/primitives/blue-dot"
import { useTheme } from "../../../org/kit/style/theme-context"
import { listen } from "../../../org/platform/listen"
import { view } from "../../../org/ports/view"
import { useAppState, useAppStateSelector, useNotedState } from "../../../org/state/react-bindings"
import type { MoreMenuEntry } from "../menu-entries"

/** The header's menu of commands for the whole page. */
export const MoreMenu = memo(function More() {
  const [isOpen, setIsOpen] = useState(false)
  // Closed, it follows only its dot. Open, it follows everything that its entries may read.
  const blueDot = useAppStateSelector(() => entryGroups().some(group => group.some(one => one.blueDot && !one.hidden)))
  useAppStateSelector(state => isOpen && state)
  const menu = useRef<MenuButtonHandle>(null)
  useMenuKey(menu)
  return (
    <MenuButton
      ref={menu}
      className="gearMenu"
      label={blueDot ? "More, with news" : "More"}
      button={<MoreMenuButton blueDot={blueDot} />}
      placement="bottom-end"
      minWidth={100}
      maxWidth={300}
      offset={[-8, 0]}
      expanded={isOpen}
      setExpanded={setIsOpen}
    >
      {isOpen && moreMenuItems()}
    </MenuButton>
  )
})

/**
 * Tab indents, so it never leads from the outline to the header. F10 does: from its menu Shift+Tab goes on to the other
 * controls, and F10 from there back to the caret.
 */
function useMenuKey(menu: RefObject<MenuButtonHandle | null>): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { key, altKey, ctrlKey, metaKey, shiftKey } = event
      if (key !== "F10" || altKey || ctrlKey || metaKey || shiftKey) return
      const focused = document.activeElement as HTMLElement
      const isInHeader = focused.closest(".header")
      if (isDialogOpen() && !isInHeader) return
      event.preventDefault()
      if (isInHeader && view.returnCaret()) return
      // There is no caret to return while rows are selected. Without the focus here, the next key acts on them.
      if (isInHeader && focused.ariaExpanded === "true") focused.blur()
      else menu.current?.focus()
    }
    return listen(document, { keydown: press })
  }, [menu])
}

function MoreMenuButton({ blueDot }: { blueDot: boolean }) {
  const theme = useTheme()
  return (
    <IconButton style={{ position: "relative", color: theme.headerButtonColor, cursor: "pointer" }}>
      <Icon icon="ellipsis-v" size="lg" />
      {blueDot && (
        <BlueDot
          style={{ position: "absolute", right: 5, bottom: 5, width: 7, height: 7, color: theme.headerButtonColorOn }}
        />
      )}
    </IconButton>
  )
}

function entryGroups(): MoreMenuEntry[][] {
  const groups = appConfig("layout.mouse.more-menu.groups", [])
  return groups.map(keys => keys.flatMap(key => ioc.maybe(key as `more-menu.${string}`) ?? []))
}

/** Not a component: the arrow keys reach only entries that are the menu's own children. */
function moreMenuItems(): ReactNode {
  const groups = entryGroups()
    .map(group => group.filter(entry => !entry.hidden))
    .filter(group => group.length)
  // An entry keeps its key while others come and go: it may be the selected one.
  return groups.flatMap((group, index) => [
    index > 0 && <MenuSeparator key={index} />,
    ...group.map(entry => (
      <MenuItem
        key={entry.label}
        icon={entry.icon}
        label={entry.label}
        subtext={entry.subtext && <Subtext entry={entry} />}
        shortcut={entry.shortcut}
        disabled={entry.disabled}
        blueDot={entry.blueDot}
        href={entry.href}
        onSelect={entry.onSelect && (() => entry.onSelect?.())}
      />
    )),
  ])
}

/** Changes by itself. As a prop, each "Saving..." would count as a new list and lose the keyboard's place in it. */
function Subtext({ entry }: { entry: MoreMenuEntry }) {
  useAppState()
  useNotedState("syncState")
  return entry.subtext
}
