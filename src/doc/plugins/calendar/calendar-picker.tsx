/*
 * Draws days, months or years, one view at a time. `CalendarPicker` holds which view is shown and
 * hands each the same picker object, which supplies the data and the button props. A view changes
 * to another through `show`, and choosing a month or a year leads back to the days. Pressing a day
 * searches for it from the root, and items can be dropped on a day while the "moving" service is
 * there.
 */
import { observer } from "mobx-react-lite"
import {
  type ComponentProps,
  memo,
  type ReactNode,
  type Ref,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { keepWriting } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import type { useDatePicker } from "../../../org/kit/datepicker/use-date-picker"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { Icon } from "../../../org/kit/icons/icon"
import { COLOR_RED } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import {
  PICKER_ROW_HEIGHT,
  PickerGrid,
  pickerButtonClass,
  pickerHeaderClass,
  WEEK_DAYS_HEIGHT,
  WeekDayNames,
} from "../../dates/picker-parts"

type View = "DATE" | "MONTH" | "YEAR"

interface ViewProps {
  picker: ReturnType<typeof useDatePicker>
  show(view: View): void
}

/** The left bar is rendered with every edit. The picker follows only the query, and `today`. */
export const CalendarPicker = memo(function Picker(_: { today: string }) {
  const picker = ioc("datepicker").use()
  const [view, setView] = useState<View>("DATE")
  const box = useRef<HTMLDivElement>(null)
  // Set by `show` and read by the layout effect after the view has changed. It is a ref because a
  // change to it needs no drawing.
  const hadFocus = useRef(false)
  const redraw = useRedraw()
  // Without a dependency list this runs after each drawing, so the redraw at midnight also sets
  // the timer for the next one. `setHours(24, 0, 0, 0)` is the coming midnight: at 23:59:00 the
  // delay is 60,000 ms.
  useEffect(() => {
    // Draws again at midnight, since the page may be open and untouched when the day changes.
    const timer = setTimeout(redraw, new Date().setHours(24, 0, 0, 0) - Date.now())
    return () => clearTimeout(timer)
  })
  const thisMonth = new Date().getMonth()
  // Runs at first and when the month number changes, so a month the user has leafed to stays until
  // then. From June 30 to July 1 the number goes from 5 to 6.
  useEffect(() => picker.actions.setMonth(new Date()), [thisMonth])
  const show = (next: View) => {
    // Has to be asked before `setView`, while the pressed button is still in the box.
    hadFocus.current = box.current!.contains(document.activeElement)
    setView(next)
  }
  // The button that was pressed has left with its view.
  useLayoutEffect(() => {
    // In the day view this finds the one day without tabindex -1. At first `hadFocus` is false, so
    // opening the page moves no focus.
    if (hadFocus.current) box.current!.querySelector<HTMLElement>("[role=group] button:not([tabindex='-1'])")?.focus()
  }, [view])

  const Shown = views[view]
  return (
    <div
      ref={box}
      className={cssClass(
        { maxWidth: platformFlags.mobileLayout ? "none" : 225, margin: "0 16px", fontSize: 13, userSelect: "none" },
        "calendar",
      )}
    >
      <Shown picker={picker} show={show} />
    </div>
  )
})

/**
 * Has to be an `observer`: `CalendarPicker` is memoized on `today`, so no drawing from above
 * brings a changed query here.
 */
const CalendarDayView = observer(function CalendarDayView({ picker: { data, propGetters }, show }: ViewProps) {
  const theme = useTheme()
  const { year, month, days } = data.calendars[0]!
  // Compared as numbers, since two Date objects for the same moment are not equal to `includes`.
  const searched = ioc("date").searched.strict.map(date => date.getTime())
  const search = (_: unknown, day: Date) => ioc("date").search(day, ioc("item").root)
  // Tab stops at one day; the arrows reach the others.
  const stop = days.find(day => day.now && day.inCurrentMonth) ?? days.find(day => day.inCurrentMonth)

  return (
    <>
      <Header previous={propGetters.previousMonthButton()} next={propGetters.nextMonthButton()}>
        <span>
          <Choice onClick={() => show("MONTH")}>{month}</Choice>
          <Choice onClick={() => show("YEAR")}>{year}</Choice>
        </span>
      </Header>
      <PickerGrid columns={7}>
        <WeekDayNames names={data.weekDays.map(name => name.slice(0, 2))} />
        {days.map(day => {
          const time = day.$date.getTime()
          const isSearched = searched.includes(time)
          // Serves the plain day and the drop target alike. The props from `dayButton` are spread
          // last, so they win over those before them.
          const draw = (ref?: Ref<HTMLButtonElement>, isHovered?: boolean) => (
            <Choice
              key={time}
              ref={ref}
              isNow={day.now}
              look={{
                padding: 0,
                ...(isSearched && { borderColor: COLOR_RED }),
                ...(!day.inCurrentMonth && { color: theme.gray4 }),
                ...(isHovered && { opacity: 0.5 }),
              }}
              tabIndex={day === stop ? 0 : -1}
              aria-pressed={isSearched}
              {...propGetters.dayButton(day, { onClick: search })}
            >
              {Number(day.day)}
            </Choice>
          )
          // Without "moving" the optional call gives undefined and the day is drawn plain. With
          // it, `target` passes the ref and the hover state on to `draw`, and a drop adds the day
          // to the items.
          return (
            ioc.maybe("moving")?.target(({ ref, handle }) => draw(ref, handle?.hovered), {
              key: time,
              accept: ({ items }) => ioc("calendar").add(items, [day.$date]),
            }) ?? draw()
          )
        })}
      </PickerGrid>
    </>
  )
})

function CalendarMonthView({ picker: { data, propGetters }, show }: ViewProps) {
  return (
    <>
      <div className={cssClass({ textAlign: "center" })}>
        <Choice onClick={() => show("YEAR")}>{data.calendars[0]!.year}</Choice>
      </div>
      <PickerGrid columns={3}>
        {data.months.map(month => (
          <Choice
            key={month.month}
            isNow={month.now}
            look={roomy}
            aria-label={month.month}
            {...propGetters.monthButton(month, { onClick: () => show("DATE") })}
          >
            {month.month.slice(0, 3)}
          </Choice>
        ))}
      </PickerGrid>
    </>
  )
}

/**
 * The header takes its range from the first and the last year, so `data.years` must not be empty.
 */
function CalendarYearView({ picker: { data, propGetters }, show }: ViewProps) {
  return (
    <>
      <Header previous={propGetters.previousYearsButton()} next={propGetters.nextYearsButton()}>
        {data.years[0]!.year} - {data.years.at(-1)!.year}
      </Header>
      <PickerGrid columns={3}>
        {data.years.map(year => (
          <Choice
            key={year.year}
            isNow={year.now}
            look={roomy}
            {...propGetters.yearButton(year, { onClick: () => show("DATE") })}
          >
            {year.year}
          </Choice>
        ))}
      </PickerGrid>
    </>
  )
}

/**
 * Stays outside the component so that each view is the same function at every drawing; a new one
 * would make React mount the view again and lose its focus.
 */
const views = { DATE: CalendarDayView, MONTH: CalendarMonthView, YEAR: CalendarYearView }

/** Four rows of these are as high as a month, so that what stands below the picker keeps its place. */
const roomy = { height: (WEEK_DAYS_HEIGHT + 6 * PICKER_ROW_HEIGHT) / 4 }

type ButtonProps = ComponentProps<"button">

function Header({ previous, next, children }: { previous: ButtonProps; next: ButtonProps; children: ReactNode }) {
  return (
    <div className={pickerHeaderClass()}>
      <Choice look={{ width: PICKER_ROW_HEIGHT }} {...previous}>
        <Icon icon="chevron-left" />
      </Choice>
      {children}
      <Choice look={{ width: PICKER_ROW_HEIGHT }} {...next}>
        <Icon icon="chevron-right" />
      </Choice>
    </div>
  )
}

/**
 * `look` comes after the gray border, so the red one of a searched day wins when that day is also
 * today. `props` come last, so an `onMouseDown` from a caller would replace `keepWriting`.
 */
function Choice({ isNow, look, ...props }: ButtonProps & { isNow?: boolean; look?: StyleRecord }) {
  const theme = useTheme()
  const className = pickerButtonClass(theme, { ...(isNow && { borderColor: theme.gray4 }), ...look })
  return <button type="button" className={className} onMouseDown={keepWriting} {...props} />
}
