import type { Provider } from "../../../metal/app"
import { ioc, uiDecorators } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import {
  closeOnTouchLayout,
  hovered,
  LEFT_BAR_DRAWER_TRANSITION,
  LEFT_BAR_DRAWER_TRANSITION_TIME,
  offset,
  rerender,
  unhover,
} from "./modes"
import { LeftBarPanel } from "./panel"
import { Toggle, type ToggleProps } from "./toggle"

const leftBar = {
  /** How far the bar pushes the page to the right, in px: nothing while it floats over the page. */
  offset,
  /** The pointer is inside the bar: a drag then goes where the bar's rows say. */
  hovered,
  unhover,
  rerender,
  LEFT_BAR_DRAWER_TRANSITION,
  LEFT_BAR_DRAWER_TRANSITION_TIME,
  Toggle,
}

declare module "../../../metal/keys" {
  interface Services {
    "left-bar": typeof leftBar
  }
  interface SlotProps {
    "left-bar:toggle": ToggleProps
  }
}

/** The navigation panel at the window's left edge. Features fill it with the sections that the configuration lists. */
const leftBarProvider: Provider = {
  name: "doc/shell/left-bar",

  register(app) {
    app.resolver("left-bar", () => leftBar)
    uiDecorators.decorate("app:left-bar", () => <LeftBarPanel />)
    uiDecorators.decorate("left-bar:toggle", props => <Toggle {...props} />)
  },

  boot() {
    // What features add to the bar, such as the days of the calendar, leads to other places too.
    if (platformFlags.mobileLayout) ioc("location:change:after").add(closeOnTouchLayout)
  },
}

export default leftBarProvider
