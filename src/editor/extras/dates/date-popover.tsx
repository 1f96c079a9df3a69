/*
 * Gives a date that stands in the text its menu, with searches for its day, week or range and a
 * row that removes it. `openDatePopover` marks the time element with an id and then sets
 * `dateHelperPopover` in the app state, which makes `DateHelperPopover` look the element up by
 * that id. The find is kept as item, field and place among the dates. Attributes, anchor and
 * removal each look the date up again by its place, because drawing the text anew replaces its
 * elements. Closing resets the state, and the id is taken off once no date is open.
 */
import { type PropsWithChildren, useEffect, useMemo, useRef, useState } from "react"
import type { Item } from "../../../doc/classes/item"
import { dateOnlyComponents, expandToWeek, isSameDay } from "../../../doc/dates/date-range"
import { formatDateRangeDefault } from "../../../doc/dates/formats"
import { isFeatureOn } from "../../../doc/features/feature"
import { getProject, getProjectReferenceFromElement, noteToEdit } from "../../../doc/screen/rows"
import { replaceSearchTerm, toggleSearchTerm } from "../../../doc/search/actions"
import { parseContentText } from "../../../doc/text/content-text"
import { type DateAttributes, type DateRange, dateAttributesToResult } from "../../../doc/text/kinds/date-text"
import { changeOutline } from "../../../doc/undo/change-outline"
import { reportWarn } from "../../../org/errors/report"
import { FlyoutAlign } from "../../../org/kit/layers/flyout"
import { FocusLoan } from "../../../org/kit/layers/focus-loan"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { MenuList } from "../../../org/kit/menus/menu-list"
import { type Anchor, FloatingBox } from "../../../org/kit/primitives/floating-box"
import { BottomSheet } from "../../../org/kit/sheets/bottom-sheet"
import { COLOR_RED_DARK } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import { shell } from "../../../org/ports/shell"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { updateState } from "../../../org/state/store"
import { getCaretInContent, offsetBehind, plainTextIn, setCaretInContent, textBeforeContainer } from "../../caret"
import { editsName, saveEditingContent } from "../../content"
import { dateSpans, textOf } from "./recognise-date"

const ACTIVE_ID = "date-helper-popover-active"

/** Opens the popover of a date in an item's text. */
export function openDatePopover(time: Element, byKeyboard = false): void {
  // A mark left on another date could be found in place of the new one, since `getElementById`
  // returns the first match in the document.
  document.getElementById(ACTIVE_ID)?.removeAttribute("id")
  // The popover reads the stored text.
  saveEditingContent()
  time.id = ACTIVE_ID
  const { projectid: projectId } = getProjectReferenceFromElement(time)
  // The offer for words typed beside the date would lie over the popover.
  updateState({ dateAutocompleteValue: null, dateHelperPopover: { projectId, byKeyboard } })
}

/** The keyboard's way in: the last date that begins before the caret, or else the first. */
export function openPopoverAtCaret(content: HTMLElement): boolean {
  // With dates beginning at 2 and 8, a caret at 6 gives place 0, the first date. A caret at 1
  // gives -1, which is raised to 0 and so picks the first as well. A text without dates has no
  // element at 0, and the answer is false.
  const caret = getCaretInContent(content).end
  const place = dateSpans(textOf(content)).findLastIndex(span => span.start <= caret)
  const time = content.querySelectorAll("time")[Math.max(place, 0)]
  if (!time || !isFeatureOn("date_helper_popup")) return false
  openDatePopover(time, true)
  return true
}

interface Props {
  projectId: string | null
  close?(): void
  visible?: boolean
}

export function DateHelperPopover({ projectId, close, visible = true }: Props) {
  const opening = useAppStateSelector(state => state?.dateHelperPopover)
  // Found once for each opening: the text is drawn anew when it changes, and its elements with it.
  const date = useMemo(() => (projectId && opening ? findActiveDate() : undefined), [projectId, opening])
  // Covers an element or item that wasn't found, and also a date whose place holds nothing in the
  // stored text. Unlike `date`, this is worked out at every render.
  const isLost = Boolean(projectId && opening) && !(date && attributesOf(date))
  const shut = () => {
    updateState({ dateHelperPopover: null })
    close?.()
  }
  useEffect(() => {
    if (!isLost) return
    reportWarn(date ? "no date attr was found" : "unhandled case: failed to get dom data from target")
    // The cleanup cancels this timer if the component goes away or the date is no longer lost
    // before it fires.
    const timer = setTimeout(shut)
    return () => clearTimeout(timer)
  }, [isLost])
  const isOpen = date !== undefined
  // Depends on whether a date is open, not on which. Going straight from one date to another
  // leaves `isOpen` true, so this cleanup doesn't strip the id that the new date has just been
  // given.
  useEffect(() => (isOpen ? () => document.getElementById(ACTIVE_ID)?.removeAttribute("id") : undefined), [isOpen])
  if (!date || isLost || !visible) return null

  const rows = popoverRows(date, shut)
  if (platformFlags.mobileLayout) return <BottomSheet exit={shut}>{rows}</BottomSheet>
  return (
    <AnchoredPopover date={date} onClose={shut}>
      <MenuList
        className="dateHelperPopover"
        align={FlyoutAlign.Left}
        maxWidth={400}
        initialSelect={opening?.byKeyboard ? 0 : -1}
        cyclicNavigation
        stopKeydownEventPropagation
      >
        {rows}
      </MenuList>
    </AnchoredPopover>
  )
}

/** A date by its place among those of its name or note. Offsets differ between the shown and the stored text. */
interface ActiveDate {
  item: Item
  content: HTMLElement
  field: "name" | "note"
  /**
   * Counts from zero, and indexes both the time elements in `content` and the date spans of the
   * stored field. The two must therefore list the dates in the same order.
   */
  place: number
}

function findActiveDate(): ActiveDate | undefined {
  const time = document.getElementById(ACTIVE_ID)
  const content = time?.closest<HTMLElement>(".content")
  const item = content && getProjectReferenceFromElement(content).getItem()
  if (!time || !content || !item) return undefined
  const place = [...content.querySelectorAll<HTMLElement>("time")].indexOf(time)
  return { item, content, field: editsName(content) ? "name" : "note", place }
}

const attributesOf = ({ item, field, place }: ActiveDate) =>
  dateSpans(field === "name" ? item.nameContentText : item.noteContentText)[place]?.value as DateAttributes | undefined

function popoverRows(date: ActiveDate, close: () => void) {
  const range = dateAttributesToResult(attributesOf(date)!)
  // A range that begins and ends on the same day, such as one between two hours, is treated as a
  // single day and gets the day and week rows.
  const isRange = range.end !== undefined && !isSameDay(range.start, range.end)
  const strong = platformFlags.mobileLayout ? cssClass({ fontSize: 17, fontWeight: "bold" }) : undefined
  const searchRow = (label: string, searched: DateRange) => (
    <MenuItem
      key={label}
      icon="search"
      label={<span className={strong}>{label}</span>}
      onSelect={() => {
        close()
        searchFor(searched)
      }}
    />
  )

  // A row that doesn't apply leaves false in the list, which React draws as nothing: a range over
  // several days has no week row, and a read-only item has no row for removal.
  return [
    isRange
      ? searchRow("Search this date range", range)
      : searchRow("Search this day", { start: dateOnlyComponents(range.start) }),
    !isRange && searchRow("Search this week", expandToWeek(range)),
    !date.item.isReadOnly() && (
      <MenuItem
        key="remove"
        icon="trash-alt"
        label={<span className={strong}>Remove Date {isRange && "range"}</span>}
        className={cssClass({ "&.menuItem:not(.active)": { color: COLOR_RED_DARK } })}
        onSelect={() => {
          close()
          removeDate(date)
        }}
      />
    ),
  ]
}

/**
 * Outlives the single popover, so that a search from another date replaces the term of the one
 * before instead of joining it.
 */
let lastTerm: string | undefined

function searchFor(range: DateRange) {
  // The search has to read it again, and the user's format may lack the year or put the day before the month.
  const term = formatDateRangeDefault(range)
  if (lastTerm) replaceSearchTerm(lastTerm, term)
  else toggleSearchTerm(term)
  lastTerm = term
}

function removeDate({ item, content, field, place }: ActiveDate) {
  const time = content.querySelectorAll("time")[place]
  // Read before the change, while the element still stands in the text. The words are kept and not
  // their length, because the offset has to be found anew in the text drawn afterwards.
  const before = time && textBeforeContainer(content, time, 0).text
  changeOutline(() => {
    const text = parseContentText(item[field])
    const span = dateSpans(text)[place]
    if (!span) return
    // Example: in a text of five characters with a line feed at 1 and the date from 2 to 5, the
    // date is all of the last line, so a line feed takes its place. A date at 0 has nothing before
    // it and is just deleted.
    const words = text.getPlainText()
    // An empty last line needs a second line feed to hold it open.
    const rest = words[span.start - 1] === "\n" && span.end === words.length ? "\n" : ""
    const markup = text.insertPlainAtCaret(rest, span).getText()
    item.applyLocalEdit(field === "name" ? markup : null, field === "note" ? markup : null)
    if (before === undefined || platformFlags.mobileLayout) return
    // The caret is set by an offset in the drawn text, so the change has to be on the page first.
    shell.drawNow()
    // An emptied note shows only for the caret.
    if (field === "note") noteToEdit(getProject(content)!)
    setCaretInContent(content, offsetBehind(before, plainTextIn(content)))
  })
}

function AnchoredPopover({ date, onClose, children }: PropsWithChildren<{ date: ActiveDate; onClose(): void }>) {
  const box = useRef<HTMLDivElement>(null)
  const [loan] = useState(() => new FocusLoan(element => box.current?.contains(element) ?? false))
  const anchor = useMemo((): Anchor => {
    const { content, place } = date
    // Looked up at each measurement, since a redraw leaves an earlier element detached. If the
    // date is gone, the whole text serves as anchor.
    const getBoundingClientRect = () => (content.querySelectorAll("time")[place] ?? content).getBoundingClientRect()
    return { contextElement: content, getBoundingClientRect }
  }, [date])

  // The menu has taken its own keys before these come.
  useEffect(() => {
    // A mouse press outside comes here twice: mousedown only takes the loan, and the click then
    // closes the popover and ends it. A key from outside closes at once, and unless it is Escape
    // it still travels on to the page.
    const closeFromOutside = (event: Event) => {
      if (box.current?.contains(event.target as Node)) return
      // The press takes the focus from the text before its click closes the popover.
      if (event.type === "mousedown") return loan.take()
      if (event instanceof KeyboardEvent && event.key === "Escape") event.stopPropagation()
      onClose()
      loan.end()
    }
    const acts = { mousedown: closeFromOutside, click: closeFromOutside, keydown: closeFromOutside }
    // Capturing at the document comes before the handlers of the elements below it. The effect has
    // no dependency list, so the listeners are renewed with the current `onClose` after each
    // render.
    return listen(document, acts, { capture: true })
  })

  const look = cssClass({ zIndex: 4, "& .flyout.menu": { position: "static", marginTop: 0 } })
  return (
    <FloatingBox ref={box} anchor={anchor} placement="bottom-start" offset={[0, 6]} className={look}>
      {children}
    </FloatingBox>
  )
}
