/*
 * Registers the help with the app and loads its dialog only on first use. The provider offers two
 * ways to open it and four panes by key. A pane is a title and a thin component that looks up the
 * real one in the loaded module when it renders, so registering panes pulls in none of their code.
 * This rests on an order: the module must be loaded before a pane is drawn, and `showHelpDialog`
 * sees to that.
 */
import type { ComponentType } from "react"
import type { Provider } from "../../../metal/app"
import { ioc, reactor } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { tellNotLoaded } from "../../../org/messages/tell-not-loaded"

export interface HelpDialogPane {
  title: string
  Component: ComponentType
}

declare module "../../../metal/keys" {
  interface Services {
    /** The dialog shows those that the configuration "help.dialog.panes" lists. */
    [pane: `help.dialog.panes:${string}`]: HelpDialogPane
  }
}

const helpProvider: Provider = {
  name: "doc/systems/help",

  register(app) {
    app.resolver("help:dialog", () => showHelpDialog)
    app.resolver("help:dialog:from-onboarding", () => showHelpDialogFromOnboarding)
    app.resolver("help.dialog.panes:features", () => {
      // Asked when the pane is resolved, not when the provider registers. Both forms bear the
      // title "Features".
      const withPictures = ioc("user").experiments.enabled("onboarding_help_features_with_gifs_a")
      return pane("Features", withPictures ? "FeatureGuide" : "FeatureVideos")
    })
    app.resolver("help.dialog.panes:examples", () => pane("Examples", "Examples"))
    app.resolver("help.dialog.panes:commands", () => pane("Commands", "Commands"))
    app.resolver("help.dialog.panes:support", () => pane("Support", "Support"))
  },
}

export default helpProvider

/**
 * A type only, which is erased and loads nothing.
 */
type Screens = typeof import("./help-dialog")

/** The dialog and its panes, once the help has been asked for. */
let screens: Screens | undefined

export async function showHelpDialog(): Promise<void> {
  try {
    // A failed import leaves `screens` undefined, so the next call tries again; after a success
    // the module is reused.
    screens ??= await import("./help-dialog")
  } catch (error) {
    return tellNotLoaded("The help", error)
  }
  ioc("dialogs").show(<screens.HelpDialog />, { boxStyles: screens.dockedBox })
  reactor.fire("Tracker", "event", { name: "helpDialog--opened" })
}

export function showHelpDialogFromOnboarding(): Promise<void> {
  trackAppEvent("Onboarding Video Library: Opened")
  ioc.maybe("ga")?.push(["page view", "/virtual/how_to/opened_in_onboarding_tutorial"])
  return showHelpDialog()
}

function pane(title: string, name: keyof Screens["standardPanes"]): HelpDialogPane {
  return {
    title,
    Component() {
      // Only the dialog renders panes, and they load with it.
      const Pane = screens!.standardPanes[name]
      return <Pane />
    },
  }
}
