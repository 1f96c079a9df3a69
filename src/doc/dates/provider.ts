import type { Provider } from "../../metal/app"
import { hooks, ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { getAppState } from "../../org/state/store"
import { whenIdle } from "../../org/util/when-idle"
import type { Item } from "../classes/item"
import { notePlace, returnTo } from "../commands/caret"
import { navigate } from "../commands/location"
import { isFeatureOn } from "../features/feature"
import { clearSearch } from "../search/actions"
import type { SearchQueryNodeClass } from "../search/query/nodes"
import { getActiveSearchQuery, startTreeSearch } from "../search/tree/active-search"
import { AttributeType } from "../text/attribute-registry"
import type { Insertion } from "../text/content-text"
import { DateComponents, formatDate, resultToDateAttributes } from "../text/kinds/date-text"
import { formatDateComponents } from "./formats"
import { loadDateParser, warmUpDateParser } from "./parse-dates"
import * as nodes from "./query-nodes"

declare module "../../metal/keys" {
  interface Services {
    date: DateService
    "date:date-with-prefix-search-query": SearchQueryNodeClass
  }
}

export interface DateService {
  /** The days that the query asks for by "date:". Observable. */
  readonly searched: { readonly strict: Date[] }
  /** Puts the day into the query in place of others, or takes it out. `under` is zoomed into in the same step. */
  search(date: Date, under?: Item): void
  format(date: Date): string
  insertion(date: Date, extra?: Partial<Insertion>): Insertion
}

/** The service "date" and the date operators of the search. */
const datesProvider: Provider = {
  name: "doc/dates",

  register(app) {
    app.resolver("date", () => dateService)
    app.resolver("date:past-date-search-query", () => nodes.PastDateQueryNode)
    app.resolver("date:future-date-search-query", () => nodes.FutureDateQueryNode)
    app.resolver("date:strict-date-search-query", () => nodes.ExactDateQueryNode)
    app.resolver("date:strict-date-before-search-query", () => nodes.DateBeforeQueryNode)
    app.resolver("date:strict-date-after-search-query", () => nodes.DateAfterQueryNode)
    app.resolver("date:date-with-prefix-search-query", () => nodes.QuotedDateQueryNode)
    app.resolver("date:date-search-query", () => nodes.DateWordsQueryNode)
    hooks.before("app:init", () => void prepareParser().catch(reportLog))
  },
}

export default datesProvider

const DAY_TERM = /(?<=^|\s)date:\d\d\/\d\d\/\d{4}(?=\s|$)/g

const dateService: DateService = {
  searched: {
    get strict() {
      const { query } = ioc("search")
      // Every new item asks for this, and outside a MobX reaction the query isn't cached, but parsed each time.
      if (!/date:/i.test(query.raw)) return []
      return query.parsed.queryNodes.flatMap(node =>
        node instanceof nodes.ExactDateQueryNode && !node.hasInvalidValue ? new Date(node.timestamp) : [],
      )
    },
  },

  search(date, under = getAppState().currentItem!) {
    const { raw } = ioc("search").query
    const term = `date:${formatDate(date, "MM/DD/YYYY")}`
    const rest = raw.replace(DAY_TERM, "")
    const text = (raw.match(DAY_TERM)?.join() === term ? rest : `${rest.trim()} ${term}`).trimStart()
    if (!text) return clearSearch()
    const place = notePlace()
    navigate(under.projectReference, text, false)
    // Whoever writes in a row that is also among the results goes on there.
    if (place) returnTo(place, { scroll: "doNotScroll", onlyInSight: true })
  },

  format: date => formatDateComponents(DateComponents.ofDay(date)),

  insertion: (date, extra) => ({
    ...extra,
    text: dateService.format(date),
    attr: { type: AttributeType.Date, data: resultToDateAttributes({ start: DateComponents.ofDay(date) }) },
  }),
}

async function prepareParser() {
  await whenIdle()
  await loadDateParser()
  // A search that began before the parser was there has taken date words for ordinary ones.
  const text = getActiveSearchQuery()?.getDisplayString()
  const { currentItem } = getAppState()
  if (text && currentItem && nodes.DateWordsQueryNode.getDateTokens(text).length) {
    startTreeSearch(text, currentItem.projectReference)
  }
  if (isFeatureOn("dates")) await warmUpDateParser()
}
