import type { FunctionComponent } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { Icon } from "../../../org/kit/icons/icon"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { shell } from "../../../org/ports/shell"
import { LeftBarMode } from "../../../org/state/app-state"
import { updateState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { Feature } from "../../features/feature"
import { setItemType } from "../../layouts"
import { getCurrentItem } from "../../lookups/current-item"
import { getMainProjectTree } from "../../lookups/open-trees"
import { drawPrimaryNewButton } from "../../shell/left-bar/home-section"

/** Onboarding puts the buttons into slots of its choice. */
export interface TemplateBrowser {
  showTemplateBrowser(): void
  NewFromTemplateButton: FunctionComponent
  UseTemplateAddChildButton: FunctionComponent<{ item: Item }>
}

declare module "../../../metal/keys" {
  interface Services {
    "tpl-browser": TemplateBrowser
  }
}

/** The left bar is open and leads with a "New" button. The control group gets that too, but no guide. */
export const leftBarExperiment = experiment("doc/plugins/onboarding_exp2", () => {
  if (!ioc("user").experiments.in("guide_g/pl/onboarding_exp2")) return
  uiDecorators.decorate("left-bar:home-section-name", () => "Your notes")
  uiDecorators.decorate("left-bar:new-node-button", drawPrimaryNewButton)
  if (!platformFlags.mobileLayout) updateState({ leftBarMode: LeftBarMode.AlwaysOpen })
  void shell.rerenderApp()
})

/** A new user's home is a dashboard, and every "New" offers the templates. */
export const dashboardTemplatesExperiment = experiment("doc/plugins/dashboard-templates-exp", () => {
  if (platformFlags.mobileLayout || !ioc("user").experiments.enabled("guide_g/pl/dashboard_templates_exp4")) return
  void new Feature("dashboards").toggle(true)
  if (pageGlobals.FIRST_LOAD_FLAGS.isNewUser) {
    const root = getMainProjectTree().getRootProject()
    if (root) setItemType(root, "dashboard")
    updateState({ leftBarMode: LeftBarMode.DrawerClosed })
  }

  const templates = ioc.maybe("tpl-browser")
  if (!templates) return
  uiDecorators.decorate("left-bar:new-node-button", () => <templates.NewFromTemplateButton />)
  uiDecorators.decorate("dashboard-add-top-button", () => (
    <Button buttonStyle={ButtonStyle.Primary} style={atTheRight} onClick={templates.showTemplateBrowser}>
      <Icon icon="plus" /> New
    </Button>
  ))
  uiDecorators.decorate("dashboard-add-bottom-button", () => null)
  uiDecorators.decorate("add-child-button", props => <templates.UseTemplateAddChildButton {...props} />)
  // Draws the page again, since it already shows the usual buttons.
  getCurrentItem()?.markChanged()
  void shell.rerenderApp()
})

const atTheRight = { display: "block", marginLeft: "auto" }

/** Which experiments the user is in is known only once the outline stands. */
function experiment(name: string, start: () => void): Provider {
  return { name, register: () => hooks.before("app:init", start) }
}
