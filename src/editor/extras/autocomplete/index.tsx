import { createRef, type ReactNode, type Ref, type TouchEvent, useRef } from "react"
import { autocompleteTag, getTagAutocompleter } from "../../../doc/tagging/tag-autocompleter"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { useTouchGesture } from "../../../org/kit/hooks/use-touch-gesture"
import { Icon } from "../../../org/kit/icons/icon"
import { MenuAtText } from "../../../org/kit/menus/menu-at-text"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import type { MenuListHandle } from "../../../org/kit/menus/menu-list"
import type { AnchorSource } from "../../../org/kit/primitives/floating-box"
import { bareButton } from "../../../org/kit/style/bare-button"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getAppState, updateState, watchAppState } from "../../../org/state/store"
import { type OpenSuggestion, setOpenSuggestion } from "../../signals"

const tagAutocompleteRef = createRef<MenuListHandle>()

/** Draws the tag suggestions on the page, and tells the key tables while they are open. */
const autocompleteProvider: Provider = {
  name: "editor/autocomplete",

  register() {
    const suggestion: OpenSuggestion = {
      // On the touch layout there is no menu: the bar above the keyboard shows them.
      takes: key => tagAutocompleteRef.current?.takes(key) ?? false,
      choose: () => tagAutocompleteRef.current?.select(),
      close: closeTagList,
    }
    watchAppState(
      state => state.tagAutocomplete !== null,
      isOpen => setOpenSuggestion("tag", isOpen ? suggestion : null),
    )
    if (platformFlags.mobileLayout) return
    // The text may leave the page or move on it, and a text that is taken away hears of no blur.
    hooks.before("location:change:before", closeTagList)
    uiDecorators.decorate("page:suggestions", (props, next) => (
      <>
        {next(props)}
        <TagAutocomplete ref={tagAutocompleteRef} visible exit={closeTagList} />
      </>
    ))
  },
}

export default autocompleteProvider

function closeTagList() {
  getTagAutocompleter().detach()
  if (getAppState().tagAutocomplete) updateState({ tagAutocomplete: null })
}

export interface AutocompleteEntry {
  /** What choosing the entry reports. Unique in its list. */
  value: string
  label?: ReactNode
  icon?: ReactNode
}

interface ListProps {
  items?: AutocompleteEntry[]
  visible?: boolean
  /** What the menu stands beside. */
  anchor?: AnchorSource
  onAutocomplete?: (value: string) => void
  /** Called by the touch strip's cross. */
  onClose?: () => void
  /** Called by the menu after a choice. */
  exit?: () => void
  ref?: Ref<MenuListHandle>
}

/** Suggestions for what is being typed: a menu at the text, or a strip of tiles above the soft keyboard. */
export function AutocompleteList(props: ListProps) {
  const { items = [], visible, anchor = null, onAutocomplete = autocompleteTag, onClose } = props
  if (!visible || !items.length) return null
  if (platformFlags.mobileLayout) return <Strip items={items} onChoose={onAutocomplete} onClose={onClose} />
  return (
    <MenuAtText ref={props.ref} anchor={anchor} className="autocompleteList" exit={props.exit}>
      {items.map(({ value, label = value, icon }) => (
        <MenuItem key={value} label={label} icon={icon} onSelect={() => onAutocomplete(value)} />
      ))}
    </MenuAtText>
  )
}

interface TagListProps extends Pick<ListProps, "visible" | "exit" | "onClose" | "ref"> {
  /** Says so when the document has no such tag. */
  showEmptyText?: boolean
  onTagAutocomplete?: (tag: string) => void
}

/** The list of the state's `tagAutocomplete`: tags, or the touch search bar's operators. */
export function TagAutocomplete({ showEmptyText, onTagAutocomplete, onClose, ...props }: TagListProps) {
  const state = useAppStateSelector(state => state?.tagAutocomplete) ?? []
  const tagList = "tags" in state ? state : undefined
  const items = "tags" in state ? state.tags.map(({ tag }) => ({ value: tag })) : state
  const line = useRef<HTMLDivElement>(null)
  const [left, top] = tagList?.position ?? [0, 0]
  const height = tagList?.lineHeight ?? 0
  return (
    <>
      {!platformFlags.mobileLayout && (
        // The menu follows it only if it has a size.
        <div ref={line} style={{ position: "absolute", left, top: top - height, width: 1, height }} />
      )}
      {showEmptyText && !items.length && (
        <p className={cssClass({ margin: 0, padding: "0 16px", lineHeight: "44px" })}>
          {tagList?.tagString && `You haven't added any ${tagList.tagString} tags in your document`}
        </p>
      )}
      <AutocompleteList
        {...props}
        items={items}
        anchor={line}
        onAutocomplete={onTagAutocomplete}
        onClose={() => {
          onClose?.()
          getTagAutocompleter().detach()
        }}
      />
    </>
  )
}

const cell = { ...bareButton, flexShrink: 0, gap: 6, height: 44, padding: "0 12px", whiteSpace: "nowrap" }

function Strip(props: { items: AutocompleteEntry[]; onChoose(value: string): void; onClose?: () => void }) {
  return (
    <div className={cssClass({ display: "flex", width: "100%" }, "autocompleteList")}>
      <div className={cssClass({ display: "flex", flexGrow: 1, overflowX: "auto", scrollbarWidth: "none" })}>
        {props.items.map(entry => (
          <Tile key={entry.value} entry={entry} onChoose={props.onChoose} />
        ))}
      </div>
      <button
        type="button"
        aria-label="Close"
        className={cssClass({ ...cell, width: 40, padding: 0 })}
        onMouseDown={keepFocus}
        onClick={props.onClose}
      >
        <Icon icon="times" />
      </button>
    </div>
  )
}

/** A finger that goes further, in pixels, scrolls the strip. */
const LONGEST_TAP = 10

function Tile({ entry, onChoose }: { entry: AutocompleteEntry; onChoose(value: string): void }) {
  const { value, label = value, icon } = entry
  const gesture = useTouchGesture({
    onStart: ({ event }) => event.stopPropagation(),
    onMove: ({ event }) => event.stopPropagation(),
    onEnd({ dx, dy }) {
      if (Math.abs(dx) < LONGEST_TAP && Math.abs(dy) < LONGEST_TAP) setTimeout(() => onChoose(value))
    },
  })
  const onTouchEnd = (event: TouchEvent) => {
    event.stopPropagation()
    // The soft keyboard and the caret stay where they are.
    if (event.cancelable) event.preventDefault()
    gesture.onTouchEnd()
  }
  return (
    <button
      type="button"
      className={cssClass(cell)}
      onTouchStart={gesture.onTouchStart}
      onTouchMove={gesture.onTouchMove}
      onTouchEnd={onTouchEnd}
      onClick={event => event.preventDefault()}
    >
      {icon}
      {label}
    </button>
  )
}
