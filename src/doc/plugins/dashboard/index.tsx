/*
 * Shows the children of the zoomed item as cards when that item's layout mode is "dashboard".
 * Registering adds the layout and its entry in the type picker, then hooks into metadata changes,
 * row behaviour and drawing. The row hooks keep no state of their own: each call works out from
 * the current item whether a row is the dashboard or one of its cards. So a row stops being a card
 * as soon as the user zooms elsewhere.
 */
import { keepWriting } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { hooks, ioc, reactor, uiDecorators } from "../../../metal/registries"
import { Icon } from "../../../org/kit/icons/icon"
import { platformFlags } from "../../../org/platform/flags"
import { watchRender } from "../../../org/state/render-watchers"
import type { Item } from "../../classes/item"
import { isFeatureOn } from "../../features/feature"
import { expandChildrenEverywhere } from "../../layouts"
import { getCurrentItem } from "../../lookups/current-item"
import { AddChildButton, expandAndAddChild } from "../../ui/item/add-child-button"
import type { AddCardButtonProps } from "../../ui/item/row-hooks"
import { putDashboardStyles } from "./styles"

/** While the page is zoomed into a dashboard, its children are cards that scroll by themselves. */
const dashboardProvider: Provider = {
  name: "doc/plugins/dashboard",

  register(app) {
    // Comes before everything else, so the mobile layout gets neither the layout nor any of the
    // hooks.
    if (platformFlags.mobileLayout) return
    ioc("layouts").add("dashboard", true)
    app.resolver("item-type-picker:dashboard", () => ({
      label: "Dashboard",
      icon: "grid-horizontal",
      layoutModeKey: "dashboard",
      // A function, so the feature flag is read when the picker asks and not just once at
      // registration.
      hidden: () => !isOn(),
      onSelect: expandChildrenEverywhere,
    }))
    openCardsOfNewDashboards()
    changeBehaviour()
    changeLook()
  },
}

export default dashboardProvider

const isOn = () => isFeatureOn("dashboards")

/** Every row asks, so the zoomed item is looked at before the row's own. */
function zoomedDashboardId(): string | undefined {
  const zoomed = getCurrentItem()
  return zoomed?.layoutMode === "dashboard" ? zoomed.id : undefined
}

const isZoomedDashboard = (item: Item) => zoomedDashboardId() === item.id

function isCard(item: Item): boolean {
  // Without the check for undefined, an item with no parent would count as a card on pages that
  // aren't dashboards, as both ids would be undefined. Grandchildren of the dashboard are no
  // cards.
  const id = zoomedDashboardId()
  return id !== undefined && item.parent?.id === id
}

function openCardsOfNewDashboards() {
  reactor.plug({
    reactor: {
      ProjectItem: {
        metadataChanged({ item, metadataPatches }) {
          // Other metadata changes leave the cards alone, or a card the user has collapsed would
          // spring open again.
          if (item.layoutMode !== "dashboard" || !metadataPatches.some(({ path }) => path[0] === "layoutMode")) return
          for (const card of item.children) card.isExpanded = true
        },
      },
    },
  })
}

function changeBehaviour() {
  // What is created after a card goes into it as its first child, at index 0, and not beside it as
  // another card. The card is expanded first, so that the new line shows.
  hooks.middleware("item:create-after:position", (item, next) => {
    if (!isCard(item)) return next()
    item.isExpanded = true
    return [item, 0]
  })
  hooks.middleware("item:is-scrollable-container:vertical", ({ item }, next) => (isCard(item) && isOn()) || next())
  // Here a card is refused without asking further, while the hook above says yes for a card and
  // passes on the rest.
  hooks.middleware("item:is-draggable", (item, next) => !isCard(item) && next())
}

function changeLook() {
  watchRender(putDashboardStyles, (_state, theme) => [theme])

  hooks.before("page:classes", ({ currentItem, classes }) => {
    if (isZoomedDashboard(currentItem) && isOn()) classes.push("dashboard-page")
  })
  hooks.before("item:classes", ({ item, classes }) => {
    if (isZoomedDashboard(item) && isOn()) classes.push("dashboard")
    else if (isCard(item) && isOn()) classes.push("with-big-bullet", "show-controls-on-hover", "dashboard-card")
  })

  uiDecorators.decorate("item:placeholder", (item, next) => (isCard(item) ? "Add a title …" : next()))
  uiDecorators.decorate("item:name:before", ({ item, pieces }, next) => {
    if (isZoomedDashboard(item) && !item.childrenAreInReadOnlyTree) {
      pieces.push(() => uiDecorators("dashboard-add-top-button", drawTopButton, { onClick: expandAndAddChild }))
    }
    return next()
  })
  uiDecorators.decorate("item:children", ({ root, renderedItems }, next) =>
    isZoomedDashboard(root) ? (
      <>
        {renderedItems}
        {!root.childrenAreInReadOnlyTree &&
          uiDecorators("dashboard-add-bottom-button", drawBottomButton, { onClick: expandAndAddChild })}
      </>
    ) : (
      next()
    ),
  )
  uiDecorators.decorate("item:children:after", ({ item, pieces }, next) => {
    // A collapsed card with three children gets no button, but an empty one does even when
    // collapsed.
    if (isCard(item) && (item.isExpanded || !item.children.length)) {
      pieces.push(() => uiDecorators("add-child-button", props => <AddChildButton {...props} />, { item }))
    }
    return next()
  })
}

/**
 * The outer call fixes look and place, the inner one draws. Place 0 means the front; the bottom
 * button leaves it undefined.
 */
const addButton = (className: string, label: string, place?: number) => (props: AddCardButtonProps) => (
  <button
    type="button"
    className={className}
    aria-label={label}
    onMouseDown={keepWriting}
    onClick={event => props.onClick(event.currentTarget, place)}
  >
    <Icon icon="plus" />
  </button>
)
const drawTopButton = addButton("dashboard-button-top", "Add a card at the front", 0)
const drawBottomButton = addButton("dashboard-add-button-bottom", "Add a card at the end")
