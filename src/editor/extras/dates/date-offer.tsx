/*
 * Shows the date read from the typed words: a floating box with hint, gear and optional month on
 * desktop, a single button on mobile. What is drawn comes from `dateAutocompleteValue` in the app
 * state, and null draws nothing. Accepting goes through `acceptDateOffer`, either with nothing for
 * the offered date or with a day picked in the month. The keyboard gets in by `focusDateOffer`,
 * after which `walkOffer` sends Tab round inside the box until the focus goes back to the text.
 * The word list for the soft keyboard needs no offer and inserts straight at the caret.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useMemo, useRef, useState } from "react"
import { findDateAtCaret } from "../../../doc/dates/date-at-caret"
import { PickerGrid, pickerButtonClass, pickerHeaderClass, WeekDayNames } from "../../../doc/dates/picker-parts"
import { isFeatureOn } from "../../../doc/features/feature"
import { parseContentText } from "../../../doc/text/content-text"
import { DateComponents, dateAttributesToResult, resultToDateAttributes } from "../../../doc/text/kinds/date-text"
import { appConfig, ioc } from "../../../metal/registries"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Flyout, FlyoutAlign } from "../../../org/kit/layers/flyout"
import { announce } from "../../../org/kit/menus/announce"
import { FloatingBox } from "../../../org/kit/primitives/floating-box"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getAppState } from "../../../org/state/store"
import { setCaretInContent } from "../../caret"
import { getCurrentlyFocusedContent } from "../../content"
import { Dismissers } from "../../signals"
import { AutocompleteList } from "../autocomplete"
import { acceptDateOffer, closeDateOffer, type DateOffer, enterDateOffer, insertDateAtCaret } from "./recognise-date"

declare module "../../../metal/keys" {
  interface Configuration {
    /** `picker`: the offer of a date also shows its month. */
    "date-popup": { picker?: boolean }
  }
}

export function DateAutocomplete() {
  const offer = useAppStateSelector(state => state?.dateAutocompleteValue)
  if (!offer) return null
  return platformFlags.mobileLayout ? <TouchOffer offer={offer} /> : <DesktopOffer offer={offer} />
}

/** The keyboard's way to the calendar, or else to the gear. False when neither is offered. */
export function focusDateOffer(): boolean {
  // The two selectors are queried apart and in this order. Joined into one they would give the
  // first match in the document, and the month's arrows stand before its days.
  const control = [PICKED_DAY, STOP].map(each => document.querySelector<HTMLElement>(`.dateAutocomplete ${each}`))
  const first = control.find(Boolean)
  if (first) enterDateOffer(first)
  return Boolean(first)
}

const STOP = "[tabindex='0']"
const PICKED_DAY = `[role=group] ${STOP}`

/** The page's keys would act on the text. */
function walkOffer(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== "Escape") event.stopPropagation()
  if (event.key !== "Tab") return
  event.preventDefault()
  // With three stops, Tab on the last gives (2 + 1) % 3 = 0, the first. Shift+Tab on the first
  // gives (0 - 1) % 3 = -1, which `at` reads as the last.
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(STOP)]
  const place = stops.indexOf(event.target as HTMLElement)
  stops.at((place + (event.shiftKey ? -1 : 1)) % stops.length)?.focus()
}

function DesktopOffer({ offer }: { offer: DateOffer }) {
  const theme = useTheme()
  const { result, offset, element } = offer
  // The offer keeps its top on the page but its left in the window, so only the top is corrected
  // for scrolling: 500 on a page scrolled by 300 gives 200.
  const anchor = useMemo(
    () => ({
      contextElement: element,
      getBoundingClientRect: () => new DOMRect(offset.left, offset.top - window.scrollY, 1, 20),
    }),
    [offset, element],
  )
  const box = useRef<HTMLDivElement>(null)
  // Tab sets the date while the focus is in the text. Inside the box Tab moves between the
  // controls and Enter presses one, so the hint changes with the focus.
  const [takingKey, setTakingKey] = useState("tab")
  const leave = () => {
    if (box.current?.contains(document.activeElement)) setCaretInContent(element, result.range.end)
  }
  Dismissers.use({
    dismiss() {
      // Has to run before the offer closes: `leave` moves the caret only if the focus is still
      // inside the box.
      leave()
      closeDateOffer()
      return true
    },
  })
  const openSettings = () => {
    // Dialogs give the focus back to where it was.
    leave()
    ioc.maybe("settings:dialog")?.("Appearance")
  }
  useEffect(() => announce(`${result.formattedText}, hit tab to set date, alt enter for more`), [result.formattedText])

  const keyLook = { padding: "1px 5px", borderRadius: 3, background: theme.gray5, font: "inherit", fontStyle: "normal" }
  return (
    <FloatingBox
      ref={box}
      anchor={anchor}
      placement="bottom-start"
      offset={[0, 4]}
      style={{ zIndex: 4 }}
      onMouseDown={keepFocus}
      onKeyDown={walkOffer}
      onFocus={() => setTakingKey("enter")}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Back in the text the offer stays and Tab counts again. A move between the box's own
        // controls changes nothing. Any other target, or none at all, closes the offer.
        if (relatedTarget === element) setTakingKey("tab")
        else if (!currentTarget.contains(relatedTarget)) closeDateOffer()
      }}
    >
      <Flyout
        className="dateAutocomplete"
        align={FlyoutAlign.Left}
        maxWidth={400}
        style={{ position: "static", marginTop: 0, gap: 4, padding: "8px 12px", color: theme.menuTextColor }}
      >
        <div className={cssClass({ display: "flex", alignItems: "center", justifyContent: "space-between", gap: 12 })}>
          <b>{result.formattedText}</b>
          {isFeatureOn("dynamic_dates") && (
            <IconButton
              icon="cog"
              size={24}
              label="Date and time format"
              style={{ marginRight: -4 }}
              onClick={openSettings}
            />
          )}
        </div>
        <i className={cssClass({ color: theme.gray3, fontSize: 12 })}>
          hit <kbd className={cssClass({ ...keyLook, color: theme.menuTextColor })}>{takingKey}</kbd> to set date
        </i>
        {appConfig("date-popup")?.picker && <MonthPicker selected={dateAttributesToResult(result.attributes).start} />}
      </Flyout>
    </FloatingBox>
  )
}

function MonthPicker({ selected }: { selected: DateComponents }) {
  const theme = useTheme()
  const date = selected.date()
  const { data, propGetters, actions } = ioc("datepicker").use({ selectedDates: [date] })
  // Depends on year and month instead of the Date object, so typing on to another day of the same
  // month doesn't turn back a month that the user has paged to.
  useEffect(() => actions.setMonth(date), [date.getFullYear(), date.getMonth()])
  const { year, month, days } = data.calendars[0]!
  const isSelected = (day: Date) => day.toDateString() === date.toDateString()
  // Tab stops at one day; the arrows reach the others.
  const stop = days.find(day => isSelected(day.$date)) ?? days.find(day => day.inCurrentMonth)

  // The attributes hold a start only, so a day picked while a range is offered replaces that range
  // by the single day. The words to be replaced stay those of the offer.
  const insert = (_: MouseEvent, day: Date) =>
    acceptDateOffer({
      text: ioc("date").format(day),
      attributes: resultToDateAttributes({ start: DateComponents.ofDay(day) }),
    })
  const arrow = pickerButtonClass(theme, { width: 28 })
  const chosen = { background: theme.menuSelectedBackground, color: theme.menuSelectedTextColor }

  return (
    <div className={cssClass({ minWidth: 210, marginTop: 4, fontSize: 13 })}>
      <div className={pickerHeaderClass()}>
        <button type="button" tabIndex={0} className={arrow} {...propGetters.previousMonthButton()}>
          {"<"}
        </button>
        {month} {year}
        <button type="button" tabIndex={0} className={arrow} {...propGetters.nextMonthButton()}>
          {">"}
        </button>
      </div>
      <PickerGrid columns={7}>
        <WeekDayNames names={data.weekDays} />
        {days.map(day => (
          <button
            key={day.$date.getTime()}
            type="button"
            tabIndex={day === stop ? 0 : -1}
            aria-pressed={isSelected(day.$date)}
            className={pickerButtonClass(
              theme,
              isSelected(day.$date) ? chosen : day.inCurrentMonth ? {} : { color: theme.gray4 },
            )}
            {...propGetters.dayButton(day, { onClick: insert })}
          >
            {Number(day.day)}
          </button>
        ))}
      </PickerGrid>
    </div>
  )
}

function TouchOffer({ offer: { result } }: { offer: DateOffer }) {
  const look = { width: "100%", padding: 4, border: "none", background: "none", color: "inherit", font: "inherit" }
  return (
    <button
      type="button"
      className={cssClass(look, "dateAutocomplete")}
      onMouseDown={keepFocus}
      onClick={() => acceptDateOffer()}
    >
      <b>
        “{result.originalText}”: {result.formattedText}
      </b>
      <div>Tap to insert</div>
    </button>
  )
}

/**
 * A plain string in `replace` changes the first match only. That is enough here and on the way
 * back in `onAutocomplete`, as no entry has more than one blank.
 */
const DATE_WORDS = [
  ...["now", "today", "tomorrow", "this week", "next week", "next month"],
  ...["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"],
].map(word => ({ value: word.replace(" ", "\u00a0") }))

/** The dates above the soft keyboard. One tap inserts one. */
export function DateWordSuggestions({ onClose, exit }: { onClose(): void; exit?(): void }) {
  // `onClose` follows a successful insertion only. When `insertDateWord` answers false, this
  // handler leaves the list open.
  return (
    <AutocompleteList
      visible
      items={DATE_WORDS}
      onAutocomplete={word => insertDateWord(word.replace("\u00a0", " ")) && onClose()}
      onClose={onClose}
      exit={exit}
    />
  )
}

function insertDateWord(word: string): boolean {
  const element = getCurrentlyFocusedContent()
  const result = findDateAtCaret(parseContentText(word), { start: 0, end: 0 })
  if (!getAppState().mobileKeyboardShowingFor || !element || !result) return false
  // The range in `result` counts within the lone word, not within the element. `insertDateAtCaret`
  // overrides it with one at the caret.
  insertDateAtCaret(element, result)
  return true
}
