/*
 * Offers two services that show a tooltip, and adds its host to the desktop and the mobile page.
 * Both services end in the one shared `tooltip`, so a new one replaces the last.
 */
import type { ReactNode } from "react"
import type { Provider } from "../../metal/app"
import { uiDecorators } from "../../metal/registries"
import { PositionableTooltip, type WindowPoint } from "./positionable-tooltip"
import { TooltipHost } from "./tooltip-host"

/** Makes what the tooltip shows. It may call `close` later to take the tooltip away. */
export type ContentMaker = (close: () => void) => ReactNode

declare module "../../metal/keys" {
  interface Services {
    "app:tooltip:show-at": (makeContent: ContentMaker, position: WindowPoint) => void
    "app:tooltip:show-under-caret": (makeContent: ContentMaker) => void
  }
}

const tooltip = new PositionableTooltip()

/** A small interactive tooltip at a point of the window, or under the caret. */
const tooltips: Provider = {
  name: "org/tooltips",

  register(app) {
    // `hide` is bound, so it can be handed out alone. It clears whatever shows by then, even a
    // later tooltip.
    const showAt = (makeContent: ContentMaker, position: WindowPoint) =>
      tooltip.show(makeContent(tooltip.hide), position)
    app.resolver("app:tooltip:show-at", () => showAt)

    app.resolver("app:tooltip:show-under-caret", () => makeContent => {
      // Without a caret on the page nothing shows.
      const box = app.maybe("caret")?.current?.box
      // A box at 100, 40 that is 1 wide and 20 high gives the point 106, 62.
      if (box) app.resolve("app:tooltip:show-at")(makeContent, [box.x + box.width + 5, box.y + box.height + 2])
    })

    // The host goes after the pieces that are already there.
    uiDecorators.decorate("app:pieces", ({ pieces }, next) =>
      next({ pieces: [...pieces, () => <TooltipHost tooltip={tooltip} />] }),
    )
    uiDecorators.decorate("app:mobile:pieces", (_, next) => (
      <>
        {next()}
        <TooltipHost tooltip={tooltip} />
      </>
    ))
  },
}

const tooltipsProvider: Provider = { name: "org/tooltips/parent", provide: () => [tooltips] }

export default tooltipsProvider
