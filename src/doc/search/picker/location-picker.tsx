import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useMemo, useState } from "react"
import { Caret } from "../../../editor/core"
import { trackAppEvent } from "../../../org/bookkeeper"
import { TextInput } from "../../../org/kit/controls/text-input"
import { useBackGesture } from "../../../org/kit/hooks/use-back-gesture"
import { Icon } from "../../../org/kit/icons/icon"
import { Flyout, FlyoutAlign } from "../../../org/kit/layers/flyout"
import { MenuSectionHeader } from "../../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { BottomFixedContainer } from "../../../org/kit/primitives/bottom-fixed-container"
import { FloatingBox } from "../../../org/kit/primitives/floating-box"
import { COLOR_YELLOW } from "../../../org/kit/style/colors"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { isForInputMethod } from "../../../org/platform/input-method"
import { listen } from "../../../org/platform/listen"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { rowOf } from "../../screen/rows"
import { getStarredLocations } from "../../starred/starred-locations"
import { getRecentlySavedToList, NotesLocation, type PickerLocation, takesNewItems } from "./recent-locations"
import { LocationMenuItem, LocationResultsList, locationName } from "./results-list"

export interface LocationPickerProps {
  /** The item that a place is chosen for. The search doesn't offer it. */
  forItem: Item
  /** Of the top left corner, on the page. */
  position: [x: number, y: number]
  onAction(location: PickerLocation): void
  /** The user wants a new item with this plain-text name inside the location. */
  onSubAction(location: PickerLocation, name: string): void
  /** Escape was pressed. */
  onClose(): void
  /** The text to search for. Without it the picker shows a field of its own. */
  getFilter?(): string | null
  /** The verb of the entries that make an item. */
  subActionName?: string
  headerText: string
  /** The first word of the usage events. */
  analyticsPrefix: string
}

/** Chooses a place of the outline by searching for it, or makes a new item in one. */
export function LocationPickerPopup(props: LocationPickerProps) {
  const { analyticsPrefix } = props
  useEffect(() => trackAppEvent(`${analyticsPrefix}: Inline popup shown`), [analyticsPrefix])
  const [fieldText, setFieldText] = useState("")
  const [newItem, setNewItem] = useState<{ name: string; caret: Caret | undefined }>()
  // Hidden while the list of tags is open, since both listen to the same keys.
  const isTagListOpen = useAppStateSelector(state => Boolean(state?.tagAutocomplete))
  if (isTagListOpen) return null

  const goBack = () => {
    setNewItem(undefined)
    const { caret } = newItem!
    if (caret?.valid()) caret.editor.setCaret(caret.start)
  }
  const Frame = platformFlags.mobileLayout ? TouchFrame : DesktopFrame
  return (
    <Frame {...props}>
      {newItem ? (
        <NewItemStep {...props} nameForNewItem={newItem.name} onBack={goBack} />
      ) : (
        <SearchStep
          {...props}
          fieldText={fieldText}
          onFieldText={setFieldText}
          onNext={name => setNewItem({ name, caret: Caret.current })}
        />
      )}
    </Frame>
  )
}

interface SearchStepProps extends LocationPickerProps {
  fieldText: string
  onFieldText(text: string): void
  onNext(nameForNewItem: string): void
}

function SearchStep(props: SearchStepProps) {
  const { forItem, onAction, onSubAction, analyticsPrefix } = props
  const theme = useTheme()
  useEscape(props.onClose)
  const filter = props.getFilter?.() ?? null
  const query = (filter ?? props.fieldText).trim()
  const verb = props.subActionName || "New"
  const recent = getRecentlySavedToList().recentLocationItem

  const choose = (location: PickerLocation) => {
    trackAppEvent(`${analyticsPrefix}: Search result clicked`)
    onAction(location)
  }
  const addToRecent = () => {
    const source = recent instanceof NotesLocation ? "Notes" : "Recent location"
    trackAppEvent(`${analyticsPrefix}: Add new from '${source}' clicked`)
    onSubAction(recent, query)
  }
  const addElsewhere = () => {
    trackAppEvent(`${analyticsPrefix}: Add new from search button`)
    props.onNext(query)
  }
  return (
    <>
      <MenuSectionHeader>{props.headerText}</MenuSectionHeader>
      {filter === null && <SearchField text={props.fieldText} onText={props.onFieldText} />}
      <LocationResultsList
        manualMore
        filter={query}
        accepts={item => item.id !== forItem.id}
        onSelect={choose}
        maxHeight={listHeight()}
      >
        {!query && suggestions(forItem, choose)}
        <MenuItem
          bottomSticky
          disabled={!query}
          icon="plus"
          label={
            <>
              {verb} “{shorten(query)}” in: <b>{locationName(recent)}</b>
            </>
          }
          style={{ borderTop: `1px solid ${theme.menuSeparator}`, ...stickyRoom }}
          onSelect={addToRecent}
        />
        <MenuItem
          bottomSticky
          disabled={!query}
          icon={diagonalArrow}
          label={`${verb} “${shorten(query)}” in…`}
          style={stickyRoom}
          onSelect={addElsewhere}
        />
      </LocationResultsList>
    </>
  )
}

function NewItemStep(props: LocationPickerProps & { nameForNewItem: string; onBack(): void }) {
  const { forItem, nameForNewItem } = props
  const [text, setText] = useState("")
  useEscape(props.onBack)
  const choose = (location: PickerLocation) => {
    trackAppEvent(`${props.analyticsPrefix}: Search result clicked`)
    props.onSubAction(location, nameForNewItem)
  }
  return (
    <>
      <MenuSectionHeader styles={{ textTransform: "none" }}>
        {props.subActionName || "New"} “<b>{shorten(nameForNewItem)}</b>” in…
      </MenuSectionHeader>
      <SearchField text={text} onText={setText} />
      <LocationResultsList
        filter={text}
        accepts={item => item.id !== forItem.id && takesNewItems(item)}
        onSelect={choose}
        maxHeight={listHeight()}
      >
        {!text.trim() && suggestions(forItem, choose, takesNewItems)}
      </LocationResultsList>
    </>
  )
}

/** In a low window it leaves room for the field above and the entries below. */
const listHeight = () => (platformFlags.mobileLayout ? 144 : "clamp(84px, var(--room, 100vh) - 140px, 240px)")
const stickyRoom = platformFlags.mobileLayout ? {} : { paddingBlock: 4 }
const diagonalArrow = <Icon icon="arrow-right" fixedWidth rotation={-45} />
const star = <Icon icon="star" pack="fas" fixedWidth style={{ color: COLOR_YELLOW }} />

/** What follows the name in an entry must stay in sight. */
function shorten(name: string): string {
  const characters = [...name]
  return characters.length > 24 ? `${characters.slice(0, 23).join("")}…` : name
}

/** The recent places, then the starred ones. */
function suggestions(
  forItem: Item,
  onSelect: (location: PickerLocation) => void,
  accepts: (location: PickerLocation) => boolean = () => true,
): ReactNode {
  const recent = getRecentlySavedToList().items
  const starred = getStarredLocations().flatMap(location => location.toItem() ?? [])
  const all = [...recent, ...starred.filter(item => item.id !== forItem.id)]
  return [...new Map(all.map(location => [location.id, location])).values()]
    .filter(accepts)
    .map(location => (
      <LocationMenuItem
        key={location.id}
        location={location}
        icon={recent.some(({ id }) => id === location.id) ? "clock" : star}
        onSelect={() => onSelect(location)}
      />
    ))
}

const PLACEHOLDER = "Search location to add to…"

function SearchField({ text, onText }: { text: string; onText(text: string): void }) {
  return (
    // The page would take the arrows and Backspace for the items that are selected behind the picker.
    <div style={{ padding: "0 16px 8px" }} onKeyDown={event => event.stopPropagation()}>
      <TextInput
        autoFocus
        value={text}
        placeholder={PLACEHOLDER}
        label={PLACEHOLDER}
        autoComplete="off"
        spellCheck={false}
        onChange={event => onText(event.target.value)}
      />
    </div>
  )
}

function useEscape(action: () => void): void {
  const onEscape = useEffectEvent(action)
  useBackGesture(action)
  useLayoutEffect(() => {
    const keydown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || isForInputMethod(event)) return
      event.stopPropagation()
      event.preventDefault()
      onEscape()
    }
    return listen(document, { keydown }, { capture: true })
  }, [])
}

type FrameProps = LocationPickerProps & { children: ReactNode }

/** A press beside the entries and the field must not take the caret out of the text. */
function keepFocus(event: React.MouseEvent) {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
}

/** Near the window's lower edge the picker stands above the line that it belongs to. */
const LINE_HEIGHT = 22

function DesktopFrame({ position: [x, y], headerText, children }: FrameProps) {
  const { menuTextColor } = useTheme()
  const anchor = useMemo(
    () => ({ getBoundingClientRect: () => new DOMRect(x - scrollX, y - scrollY - LINE_HEIGHT, 1, LINE_HEIGHT) }),
    [x, y],
  )
  const look = { position: "static", width: 360, margin: 0, overflow: "hidden", color: menuTextColor }
  return (
    <FloatingBox
      takesFocus
      anchor={anchor}
      placement="bottom-start"
      offset={[0, 4]}
      role="dialog"
      aria-label={headerText}
      className="popper-container"
      style={{ zIndex: 100 }}
      onMouseDown={keepFocus}
    >
      <Flyout dense removeFromDom={false} align={FlyoutAlign.None} maxWidth="calc(100vw - 10px)" style={look}>
        {children}
      </Flyout>
    </FloatingBox>
  )
}

function TouchFrame({ forItem, headerText, children }: FrameProps) {
  const theme = useTheme()
  // Once the keyboard is up: it and the picker leave room for little more than this row.
  useEffect(() => {
    const timer = setTimeout(() => rowOf(forItem)?.scrollIntoView({ block: "start" }), 300)
    return () => clearTimeout(timer)
  }, [forItem])
  return (
    <BottomFixedContainer styles={{ background: theme.menuBackground, borderTop: `1px solid ${theme.menuBorder}` }}>
      <div role="dialog" aria-label={headerText} className="popper-container" onMouseDown={keepFocus}>
        {children}
      </div>
    </BottomFixedContainer>
  )
}
