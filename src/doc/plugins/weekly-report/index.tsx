import { useEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { ajax } from "../../../org/envoy/ajax"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { localStore } from "../../../org/storage/local-store"
import { getMainProjectTree } from "../../lookups/open-trees"
import { isReportDue, weeksSince } from "./is-due"

declare module "../../../metal/keys" {
  interface SlotProps {
    "dialogs:weekly-report": Record<never, never>
  }
}

const LAST_SHOWN_KEY = "last-weekly-report"

/** About once a week, at the start: what the user did in the last seven days. */
const weeklyReportProvider: Provider = {
  name: "doc/plugins/weekly-report",

  register() {
    uiDecorators.decorate("dialogs:weekly-report", () => <WeeklyReport />)
    hooks.before("app:init", () => {
      if (!ioc("user").experiments.enabled("weekly_report") || !isDue()) return
      ioc("dialogs").show("dialogs:weekly-report")
      localStore.write(LAST_SHOWN_KEY, String(Date.now()))
    })
  },
}

export default weeklyReportProvider

function isDue() {
  if (platformFlags.mobileLayout || getMainProjectTree().isShared()) return false
  const { COHORT: cohort, LAST_WEEKLY_REPORT: lastKnown } = pageGlobals
  return isReportDue({ cohort, lastKnown, lastShown: localStore.read(LAST_SHOWN_KEY) }, Date.now())
}

const rows: { label: string; count: string; query?: string }[] = [
  { label: "Bullets Created:", count: "created" },
  { label: "Bullets Changed:", count: "changed", query: "last-changed:7d" },
  { label: "Bullets Completed:", count: "completed", query: "completed:7d" },
  { label: "Total Bullets:", count: "total" },
  { label: "Total Shared:", count: "shared", query: "is:shared" },
  { label: "Total Embedded:", count: "embedded", query: "is:embedded" },
]

function WeeklyReport() {
  const theme = useTheme()
  const [counts, setCounts] = useState<Record<string, number>>()
  // Nobody asked for the report, so its failure is not worth a message.
  useEffect(() => void ajax("/user_stats/week/").then(setCounts, () => {}), [])
  if (!counts) return <DialogParagraph style={{ marginTop: 0 }}>Preparing your weekly report...</DialogParagraph>

  const weeks = weeksSince(pageGlobals.COHORT, Date.now())
  return (
    <>
      <DialogTitle>Your past week</DialogTitle>
      <DialogParagraph>
        You’ve used Plorin for {weeks} {weeks === 1 ? "week" : "weeks"}.
      </DialogParagraph>
      <ul className={cssClass({ listStyle: "none", fontSize: 14, lineHeight: "28px" })}>
        {rows.map(({ label, count, query }) => (
          <li key={count}>
            <b>{label}</b> {counts[count]}{" "}
            {query && (
              <a href={`#/?q=${query}`} style={{ marginLeft: 4, color: theme.buttonHoverColorPrimary }}>
                view
              </a>
            )}
          </li>
        ))}
      </ul>
    </>
  )
}
