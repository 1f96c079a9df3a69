import { useEffect, useLayoutEffect, useRef, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { IconButton } from "../../../org/kit/controls/icon-button"
import type { IconName } from "../../../org/kit/icons/icon"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { HEADER_HEIGHT, units } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import { view } from "../../../org/ports/view"
import { useAppState } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { isMentionsView, updatesOf } from "../../collaboration"
import { isFocusFree } from "../../commands/selection"
import { shortcutFromEvent } from "../../commands/shortcuts"
import { getProject, nameContent, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"

/** A small panel in the mentions view: it steps through the unread results and marks them read. */
const navigatorProvider: Provider = {
  name: "plugins/search-results-navigator",

  register() {
    uiDecorators.decorate("app:pieces", ({ pieces }, next) => {
      pieces.push(() => !platformFlags.mobileLayout && isMentionsView() && <MentionsNavigator />)
      return next()
    })
    uiDecorators.decorate("page:search:counter", (_, next) =>
      platformFlags.mobileLayout && isMentionsView() ? <MentionsNavigator /> : next(),
    )
  },
}

export default navigatorProvider

function MentionsNavigator() {
  const page = useAppState().currentItem
  const total = (page && updatesOf(page)?.activeCounter().unreadSize()) ?? 0
  return page && total ? <Navigator key={page.id} results={resultsBelow(page)} total={total} /> : null
}

/** In the order of the page, whether their rows are drawn or not. */
function resultsBelow(page: Item): Item[] {
  const results: Item[] = []
  const waiting = [page]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (item.searchResult.matches) results.push(item)
    if (!item.searchResult.hasDescendantMatches(true) || (item !== page && !item.isVisuallyExpanded)) continue
    for (const child of item.children.toReversed()) if (child.search_result) waiting.push(child)
  }
  return results
}

function Navigator({ results, total }: { results: Item[]; total: number }) {
  const theme = useTheme()
  const [currentId, setCurrentId] = useState("")
  const lastIndex = useRef(0)
  /** The user has picked the result in the page, where he sees it already. */
  const isPointedAt = useRef(false)
  const hasStepped = useRef(false)

  // When the current result has been read and leaves the list, the one that follows takes its place.
  const found = results.findIndex(({ id }) => id === currentId)
  const index = found >= 0 ? found : Math.max(0, Math.min(lastIndex.current, results.length - 1))
  const current = results[index]
  useLayoutEffect(() => {
    lastIndex.current = index
    if (current) setCurrentId(current.id)
  }, [index, current])

  const step = (by: number) => {
    const next = results[index + by]
    if (!next) return
    if (platformFlags.mobileLayout) view.blurFocusedContentOrInput()
    hasStepped.current = true
    setCurrentId(next.id)
  }
  const mark = (action: "markRead" | "markSubtreeRead") => {
    if (!current) return
    changeOutline(() => updatesOf(current)?.[action]())
    step(1)
  }

  useEffect(() => {
    if (!current) return
    // A result that is read on another device also gives way to the next one. The page doesn't scroll there while the
    // user is answering the former one, or typing another search.
    const scrolls = !isPointedAt.current && (hasStepped.current || isFocusFree())
    isPointedAt.current = false
    hasStepped.current = false
    // Making a row draws the page, which can't be done in the midst of this drawing.
    const timer = scrolls ? setTimeout(() => show(current)) : undefined
    const mark = currentResultClass(current.id, theme)
    document.body.classList.add(mark)
    return () => {
      clearTimeout(timer)
      document.body.classList.remove(mark)
    }
  }, [current, theme])

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const by = steps[shortcutFromEvent(event) ?? ""]
      if (!by || isDialogOpen()) return
      // Elsewhere these keys move items or select text.
      event.preventDefault()
      event.stopPropagation()
      if (!event.repeat) step(by)
    }
    const follow = (event: Event) => {
      const row = event.target instanceof Element ? getProject(event.target) : null
      const result = results.find(({ id }) => id === row?.getAttribute("projectid"))
      if (!row || !result) return
      if (event.type === "pointerdown") isPointedAt.current = result !== current
      // Only at the click, a tap's last event: after an earlier one, the rest of the tap would close the tooltip again.
      if (event.type === "click") hooks("search-results-navigator:selected", row, undefined)
      setCurrentId(result.id)
    }
    const acts = { keydown: onKey, focusin: follow, pointerdown: follow }
    return listen(window, platformFlags.mobileLayout ? { ...acts, click: follow } : acts, { capture: true })
  })

  useLayoutEffect(() => {
    document.body.classList.toggle(roomClass, !platformFlags.mobileLayout)
    return () => document.body.classList.remove(roomClass)
  }, [])
  useEffect(() => () => document.querySelector(".pageContainer")?.scrollTo({ left: 0 }), [])

  const control = (icon: IconName, label: string, onClick: () => void, disabled = false) => (
    <IconButton
      icon={icon}
      size={32}
      tooltip={label}
      disabled={disabled}
      style={disabled ? { color: theme.gray5, pointerEvents: "none" } : { cursor: "pointer" }}
      onClick={onClick}
    />
  )
  return (
    <div role="toolbar" aria-label="Unread mentions" className={panelClass(theme)}>
      {control("arrow-up", "Previous", () => step(-1), index === 0)}
      <span role="status" style={{ fontSize: 12 }}>{`${index + 1}\u00a0/\u00a0${total}`}</span>
      {control("arrow-down", "Next", () => step(1), index >= results.length - 1)}
      {control("check", "Mark read", () => mark("markRead"))}
      {control("check-double", "Mark read with all below", () => mark("markSubtreeRead"))}
    </div>
  )
}

const steps: Record<string, number> = { "ctrl+shift+down": 1, "ctrl+shift+up": -1 }

function show(item: Item) {
  const row = rowToEdit(item)
  if (!row) return
  nameContent(row)?.scrollIntoView({ block: "center", inline: "center" })
  hooks("search-results-navigator:selected", row, undefined)
}

/** A class for the body: on the row it would be lost when that leaves the page by scrolling. */
const currentResultClass = (id: string, theme: Theme) =>
  cssClass({
    [`& .project[projectid="${CSS.escape(id)}"] > .name .innerContentContainer`]: {
      boxShadow: `0 0 0 2px ${theme.headerButtonColorOn}`,
      borderRadius: 2,
    },
  })

/** In a narrow window the panel would cover the ends of lines and the buttons beside them. */
const roomClass = cssClass({ "& .page": { paddingRight: "clamp(56px, 956px - 100%, 96px)" } })

const panelClass = (theme: Theme) =>
  cssClass({
    position: "fixed",
    zIndex: 3,
    display: "flex",
    alignItems: "center",
    gap: 4,
    padding: 6,
    border: `1px solid ${theme.menuBorder}`,
    borderRadius: 22,
    background: theme.menuBackground,
    boxShadow: "0 2px 8px rgba(0, 0, 0, .1)",
    color: theme.gray3,
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: 16,
    userSelect: "none",
    ...(platformFlags.mobileLayout
      ? { bottom: 60, left: "50%", transform: "translateX(-50%)" }
      : // Below a message, or its close button would lie under the panel.
        { top: HEADER_HEIGHT + units(6), right: units(2), flexDirection: "column" }),
    "@media print": { display: "none" },
  })
