/*
 * Draws the choice of layouts for an item, as entries that a menu can take in or as a popup of its
 * own. The entries come from configured keys, looked up in the registry and filtered for the item.
 * The popup lives by `itemTypePicker` in the application state: a request there carries the item
 * and a position, and each way of closing here ends in setting it to null.
 */
import { type ReactNode, useEffect, useRef } from "react"
import { appConfig, ioc, reactor } from "../../metal/registries"
import type { IconName } from "../../org/kit/icons/icon"
import { MenuButton, type MenuButtonHandle } from "../../org/kit/menus/menu-button"
import { MenuSectionHeader } from "../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../org/kit/menus/menu-item"
import { ToggleSwitch } from "../../org/kit/primitives/toggle-switch"
import { BottomSheet } from "../../org/kit/sheets/bottom-sheet"
import { platformFlags } from "../../org/platform/flags"
import { shell } from "../../org/ports/shell"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { updateState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { isFeatureOn } from "../features/feature"
import { canSetItemType, type ItemTypeEntry, readItemType, setItemType } from "../layouts"
import type { ItemTypeBehavior } from "./menu-entries"

/**
 * An embedded item or a shared root is refused even where its type could be set.
 */
export function mayChangeLayout(item: Item): boolean {
  return canSetItemType(item) && !item.isEmbedded() && !item.isSharedRoot
}

/** What the controls that open the picker show. Headings and paragraphs lay their children out as bullets. */
export function layoutOf(item: Item): { icon: IconName; label: string } {
  const type = readItemType(item)
  // These three types skip the registry and get the fallback below, as does a type without a
  // registered entry.
  const entry = type === "h1" || type === "h2" || type === "p" ? undefined : ioc.maybe(`item-type-picker:${type}`)
  return { icon: entry?.icon ?? "list-ul", label: entry?.label ?? "Bullets" }
}

/**
 * The types that an item can take, and its switches. Menus call it rather than render it as a component: the arrow keys
 * reach only entries that are the menu's own children.
 */
export function ItemTypePickerMenu({ item, onSelect }: { item: Item; onSelect?: () => void }): ReactNode {
  const behaviors: ItemTypeBehavior[] = []
  // The array is passed by reference and read later in this same render, so a listener has to add
  // its switches before `fire` returns. If it stays empty, both section headers are left out.
  if (isFeatureOn("ultra_labs")) reactor.fire("ItemPicker", "render", { item, picker: { behaviors } })
  // The configuration's order is the menu's order. A key with nothing registered turns into an
  // empty array, which `flatMap` drops.
  const entries = appConfig("item-type-picker", [])
    .flatMap(key => ioc.maybe(key as `item-type-picker:${string}`) ?? [])
    .filter(entry => !entry.hidden?.(item))

  // The entry's own hook runs after the type was set, and the caller's callback comes last; in the
  // popup that callback closes the picker.
  const choose = (entry: ItemTypeEntry) => {
    setItemType(item, entry.layoutModeKey)
    entry.onSelect?.(item)
    onSelect?.()
  }
  return (
    <>
      {behaviors.length > 0 && <MenuSectionHeader>APPEARANCE</MenuSectionHeader>}
      {entries.map(entry => (
        <MenuItem
          key={entry.layoutModeKey}
          className={`${entry.layoutModeKey}-item-type`}
          icon={entry.icon}
          label={entry.label}
          onSelect={() => choose(entry)}
        />
      ))}
      {behaviors.length > 0 && <MenuSectionHeader>BEHAVIOR</MenuSectionHeader>}
      {behaviors.map(behavior => (
        <MenuItem
          key={behavior.label}
          icon={behavior.icon}
          label={behavior.label}
          extra={<ToggleSwitch on={behavior.on} label={behavior.label} />}
          onSelect={() => behavior.onToggle()}
        />
      ))}
    </>
  )
}

const closePicker = () => updateState({ itemTypePicker: null })

/** The picker that another menu's entry has asked for, at the place of that entry. */
export function ItemTypePickerPopup() {
  const request = useAppStateSelector(state => state?.itemTypePicker)
  const menu = useRef<MenuButtonHandle>(null)
  const isSheet = platformFlags.mobileLayout
  // The check for a request spares a state update when no picker is open.
  ioc("location:change:before").use(() => request && closePicker())

  // The back button and other sheets close this one by the state alone.
  const isOpenSheet = useAppStateSelector(state => state?.sheet === "ItemTypePicker")
  // The work is in the cleanup, which runs when the sheet stops being the open one or the popup
  // unmounts.
  useEffect(() => (isOpenSheet ? () => void closePicker() : undefined), [isOpenSheet])

  useEffect(() => {
    if (!request) return
    if (isSheet) {
      shell.openSheet("ItemTypePicker")
      // If another sheet has taken over by now, its name is handed back unchanged, so that it
      // stays open.
      return () => shell.openSheet(open => (open === "ItemTypePicker" ? null : open))
    }
    menu.current?.focus()
  }, [request])

  if (!request) return null
  // Called as a plain function, and only after the early return, so ItemTypePickerMenu must not
  // use React hooks.
  const entries = ItemTypePickerMenu({ item: request.item, onSelect: closePicker })
  if (isSheet) return <BottomSheet exit={closePicker}>{entries}</BottomSheet>
  // The button is expanded from the start, so whatever it passes to `setExpanded` counts as
  // closing.
  return (
    <div className="itemTypePickerMenu" style={{ position: "absolute", ...request.position }}>
      <MenuButton ref={menu} label="Layout" placement="bottom-start" expanded setExpanded={closePicker}>
        {entries}
      </MenuButton>
    </div>
  )
}
