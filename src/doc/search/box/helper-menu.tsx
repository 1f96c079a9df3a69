/*
 * Renders the helper menu of the search box and turns key presses, pointer moves and clicks into
 * terms for the query. The focus stays in the text field, whose keydown events the menu sees
 * first: it swallows those it uses and lets the rest go on to the text. One selection, a category
 * index and a value index, drives both what is drawn and what a key means. Keyboard and pointer
 * both change it, and a chosen value goes to the caller through a callback, after which the menu
 * closes its panel.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { Flyout, FlyoutAlign } from "../../../org/kit/layers/flyout"
import { useSelectedAnnouncement } from "../../../org/kit/menus/announce"
import { blurBehind } from "../../../org/kit/style/blur-behind"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { isForInputMethod } from "../../../org/platform/input-method"
import { scrollBehavior } from "../../../org/platform/stillness"
import { joinShortcutKeys, KEY_ENTER, KEY_PRIMARY_MODIFIER } from "../../commands/shortcuts"
import { isFeatureOn } from "../../features/feature"
import type { TagCounts } from "../../tagging/tag-counts"
import { operatorAutocomplete, type SearchHelperMenuName } from "../query/autocomplete"
import { CHANGED_BY_SHORTCUTS, CHANGED_SHORTCUTS, RELATIVE_DATE_WORDS } from "../query/query-terms"

/**
 * Applies to each sigil separately, so there can be 100 tags with # and another 100 with @.
 */
export const MOST_TAGS = 100
/** A pointer that only crosses the icons on its way to the outline opens nothing. */
const POINTER_DELAY = 150

interface Category {
  name: SearchHelperMenuName
  /** For screen readers: the menu shows only the icon. */
  label: string
  icon: IconName
  /** "jumpTo" has its hint instead. */
  values: string[]
}

interface Props {
  tagCounts: TagCounts | undefined
  /** The menu takes its keys from this field, which keeps the focus. */
  field: RefObject<HTMLInputElement | null>
  query: string
  onSelect(term: string): void
}

/**
 * Both numbers are indexes into the category list and its values. A value is only set while a
 * category is open; moving to another category by keyboard happens only with the value at -1.
 */
interface Selection {
  category: number
  /** -1 while the selection is among the icons. */
  value: number
  byKeyboard: boolean
}

/**
 * Once a category has opened, hasRested lets the next icons open at once, until the pointer leaves
 * the menu.
 */
interface PointerState {
  hasRested: boolean
  /** The category that opens once the timer ends. */
  over?: number
  timer?: ReturnType<typeof setTimeout>
}

const NOTHING: Selection = { category: -1, value: -1, byKeyboard: false }

/** Hangs under the search box and offers terms for the query: a row of categories, and the values of one of them. */
export function SearchHelperMenu({ tagCounts, field, query, onSelect }: Props) {
  const theme = useTheme()
  // Built once, when the menu mounts, so that the indexes in the selection keep their meaning. Tag
  // counts that arrive or change later don't show until it mounts again.
  const [categories] = useState(() => listCategories(tagCounts))
  const [selection, select] = useState(NOTHING)
  const icons = useRef<HTMLDivElement>(null)
  const chips = useRef<HTMLDivElement>(null)
  // Changed in place: none of this is drawn, so it must not cause a render.
  const pointer = useRef<PointerState>({ hasRested: false }).current
  // Undefined at index -1, which stands for a closed panel.
  const category = categories[selection.category]

  // When the user types on, the blank and the arrow keys belong to the text again.
  const [lastQuery, setLastQuery] = useState(query)
  // Setting state while rendering makes React render again before it paints, so no old selection
  // shows up beside the new text. The comparison keeps this from looping.
  if (lastQuery !== query) {
    setLastQuery(query)
    select(NOTHING)
  }

  const choose = (value: string) => {
    if (category?.name === "searchOperators") trackAppEvent("Search operators: Other operator selected")
    const isShortcut = category?.name === "changes" || category?.name === "changedBy"
    // These two categories list readable names, and the query gets the term that the name maps to.
    // Other values are terms already.
    onSelect(isShortcut ? SHORTCUTS[value]! : value)
    select(NOTHING)
  }

  // Returns true so that a branch of the key handler can move the selection and claim the key in
  // one expression.
  const move = (next: Partial<Selection>) => {
    select({ ...selection, ...next, byKeyboard: true })
    return true
  }

  /** Whether the key was the menu's. */
  const press = (event: KeyboardEvent): boolean => {
    const { key } = event
    if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey || isForInputMethod(event)) return false
    // With no panel open, the down arrow is the only key taken; all others edit the text.
    if (!category) return key === "ArrowDown" && move({ category: 0 })
    const step = key === "ArrowLeft" ? -1 : key === "ArrowRight" ? 1 : 0
    const chosen = category.values[selection.value]
    // A value of -1 finds nothing in the list, so this branch handles the keys while the selection
    // is among the icons.
    if (chosen === undefined) {
      // If the pointer opened the category, left and right still move the caret in the text.
      if (step) return selection.byKeyboard && move({ category: around(selection.category + step, categories) })
      if (key === "ArrowUp") return move(NOTHING)
      // The jump hint has no values, so the value stays at -1 there, but the key is still taken.
      if (key === "ArrowDown") return move({ value: category.values.length ? 0 : -1 })
      if (key !== "Enter" || category.name !== "jumpTo") return false
      ioc.maybe("switcher")?.open(event, query)
      return true
    }
    if (step) return move({ value: around(selection.value + step, category.values) })
    // Nothing above means the first line of chips, and -1 leads back to the icons. Below the last
    // line, the selection stays where it is.
    if (key === "ArrowUp") return move({ value: chipBeside(chips.current!, selection.value, -1) ?? -1 })
    if (key === "ArrowDown") return move({ value: chipBeside(chips.current!, selection.value, 1) ?? selection.value })
    // Tab and the blank choose a chip too, so here they neither move the focus nor get typed.
    if (key !== "Enter" && key !== "Tab" && key !== " ") return false
    choose(chosen)
    return true
  }

  // Has no dependency list on purpose: the listener reads the selection of the render that made
  // it, so each render must replace it. It listens in the capture phase and stops the event, so
  // that handlers further on don't act on a key the menu has used.
  useLayoutEffect(() => {
    const input = field.current
    const listener = (event: KeyboardEvent) => {
      if (!press(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    input?.addEventListener("keydown", listener, true)
    return () => input?.removeEventListener("keydown", listener, true)
  })

  // Only for the keyboard, since scrolling would pull the chips away under a pointer.
  useLayoutEffect(() => {
    if (!selection.byKeyboard || !category) return
    chips.current?.children[selection.value]?.scrollIntoView({ block: "nearest", behavior: scrollBehavior() })
  }, [selection, category])
  useSelectedAnnouncement(
    () =>
      selection.byKeyboard && (chips.current?.children[selection.value] ?? icons.current?.children[selection.category]),
  )

  // Otherwise the timer could still fire after the menu is gone.
  useEffect(() => () => clearTimeout(pointer.timer), [pointer])

  const show = (index: number) => {
    clearTimeout(pointer.timer)
    pointer.hasRested = true
    select({ ...NOTHING, category: index })
  }
  // Moves within the same icon don't restart the wait, while moving on to another icon does.
  const point = (index: number) => {
    if (pointer.hasRested) return show(index)
    if (pointer.over === index) return
    clearTimeout(pointer.timer)
    pointer.over = index
    pointer.timer = setTimeout(show, POINTER_DELAY, index)
  }

  const selected = { color: theme.searchHelperSelectedText, background: theme.searchHelperSelectedBackground }
  const chipClass = cssClass({
    maxWidth: "100%",
    boxSizing: "border-box",
    padding: "2px 10px",
    overflow: "hidden",
    borderRadius: 12,
    color: theme.searchHelperText,
    background: theme.searchHelperBackground,
    lineHeight: "20px",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    cursor: "pointer",
    // Enter doesn't take the value under the pointer.
    "&:hover": { boxShadow: `inset 0 0 0 1px ${theme.searchHelperSelectedBackground}` },
    "&[aria-selected=true]": selected,
  })
  const iconClass = cssClass({
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    width: 28,
    height: 28,
    borderRadius: "50%",
    color: theme.headerButtonColor,
    fontSize: 17,
    cursor: "pointer",
    "&[aria-selected=true]": selected,
  })
  return (
    <div className="searchHelperMenu" onMouseDown={keepFocus}>
      <Flyout
        rounded
        dense
        removeFromDom={false}
        align={FlyoutAlign.Left}
        minWidth="100%"
        maxWidth="100%"
        maxHeight={280}
        style={{
          background: theme.headerBackground,
          ...blurBehind(theme.headerBackground),
          borderColor: query ? theme.accent : theme.headerSearchBoxBorder,
        }}
        onMouseLeave={() => {
          // The open category stays open, but the next visit has to wait again.
          clearTimeout(pointer.timer)
          pointer.hasRested = false
          pointer.over = undefined
        }}
      >
        <div ref={icons} role="tablist" aria-label="Search helpers" className={iconRowClass}>
          {categories.map(({ name, label, icon }, index) => (
            <div
              key={name}
              role="tab"
              tabIndex={-1}
              aria-label={label}
              aria-selected={index === selection.category}
              className={iconClass}
              // Not as it enters: the menu may open under a pointer that rests.
              onMouseMove={index === selection.category ? undefined : () => point(index)}
              onClick={() => show(index)}
            >
              <Icon icon={icon} size="sm" />
            </div>
          ))}
        </div>
        {category && (
          <div
            className={panelClass}
            style={{ borderColor: theme.headerSearchBoxBorder, color: theme.headerTextColor }}
          >
            {category.name === "jumpTo" ? (
              <JumpToHint />
            ) : (
              <div ref={chips} role="listbox" aria-label={category.label} className={valueRowClass}>
                {category.values.map((value, index) => (
                  <div
                    key={value}
                    role="option"
                    tabIndex={-1}
                    aria-selected={index === selection.value}
                    className={chipClass}
                    onClick={() => choose(value)}
                  >
                    {value}
                  </div>
                ))}
              </div>
            )}
          </div>
        )}
      </Flyout>
    </div>
  )
}

const SHORTCUTS: Record<string, string> = { ...CHANGED_SHORTCUTS, ...CHANGED_BY_SHORTCUTS }

function listCategories(tagCounts: TagCounts | undefined): Category[] {
  const tags = (sigil: string) => tagCounts?.getTagList(sigil, MOST_TAGS).map(({ tag }) => tag) ?? []
  const operators = (menu: SearchHelperMenuName) =>
    isFeatureOn("operators_autocomplete") ? operatorAutocomplete(menu).patterns() : []
  // The feature switch for dates governs the whole category, including its operators.
  const dates = isFeatureOn("dates") ? [...operators("dates"), ...RELATIVE_DATE_WORDS] : []
  const all: Category[] = [
    { name: "jumpTo", label: "Jump to", icon: "globe", values: [] },
    { name: "tags", label: "#TAGS", icon: "hashtag", values: tags("#") },
    { name: "mentions", label: "@TAGS", icon: "at", values: tags("@") },
    { name: "dates", label: "DATES", icon: "calendar-alt", values: dates },
    { name: "changes", label: "CHANGES", icon: "history", values: Object.keys(CHANGED_SHORTCUTS) },
    { name: "changedBy", label: "CHANGED BY", icon: "users", values: Object.keys(CHANGED_BY_SHORTCUTS) },
    { name: "searchOperators", label: "Other operators", icon: "ellipsis-h", values: operators("searchOperators") },
  ]
  // Categories without values are dropped. The jump hint always stays, so the list is never empty.
  return all.filter(({ name, values }) => name === "jumpTo" || values.length > 0)
}

function JumpToHint(): ReactNode {
  return (
    <div className={hintClass}>
      For the jump to-menu, hit <kbd>{KEY_ENTER}</kbd> now, <br /> or{" "}
      <kbd>{joinShortcutKeys([KEY_PRIMARY_MODIFIER, "K"])}</kbd> from anywhere.
    </div>
  )
}

/**
 * Wraps at both ends for steps of one: with 7 entries, -1 becomes 6 and 7 becomes 0. The list must
 * not be empty, as the remainder would be NaN.
 */
const around = (index: number, list: unknown[]) => (index + list.length) % list.length

/** The chip in the line above or below: the last one that begins left of a point in this chip's first half. */
function chipBeside(row: HTMLElement, index: number, direction: -1 | 1): number | undefined {
  const boxes = [...row.children].map(chip => chip.getBoundingClientRect())
  const { left, width, top, height } = boxes[index]!
  // One chip height from the middle of this chip lands in the neighbouring line, as the gap is
  // smaller than half a chip. With a height of 24 and a gap of 6, the line below spans 30 to 54
  // from this chip's top, and the point is at 36.
  const y = top + height / 2 + direction * height
  // For a chip at left 100 with width 80 the limit is 120, so of chips beginning at 0, 60 and 130
  // the one at 60 is taken.
  const found = boxes.findLastIndex(box => box.top <= y && y <= box.bottom && box.left <= left + width / 4)
  return found < 0 ? undefined : found
}

const iconRowClass = cssClass({ display: "flex", justifyContent: "space-evenly", flexShrink: 0, padding: "6px 0" })
const panelClass = cssClass({ margin: "0 5%", padding: "10px 0 12px", borderTop: "1px solid" })
const valueRowClass = cssClass({ display: "flex", flexWrap: "wrap", gap: 6 })
const hintClass = cssClass({
  textAlign: "center",
  lineHeight: "24px",
  "& kbd": { padding: "1px 5px", border: "1px solid", borderRadius: 4, font: "inherit", fontSize: 12 },
})
