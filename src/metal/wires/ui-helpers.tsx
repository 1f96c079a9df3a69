import { createElement, type FunctionComponent, type PropsWithChildren, type ReactNode } from "react"
import type { Provider } from "../app"
import type { ServiceKey, SlotName } from "../keys"
import { appConfig, ioc, uiDecorators } from "../registries"

type Wiring = [slot: SlotName, keys: string[]][]

declare module "../keys" {
  interface Configuration {
    ui: { append?: Wiring; wrap?: Wiring }
  }
}

/** Puts the components that the configuration names into their slots: beside what is there, or around it. */
const uiHelpersProvider: Provider = {
  name: "metal/wires/ui-helpers",

  register() {
    const { append = [], wrap = [] } = appConfig("ui") ?? {}
    for (const [slot, keys] of append) {
      uiDecorators.decorate(slot, (_, next) =>
        componentsOf(keys).reduce<ReactNode>(
          (output, Component) => (
            <>
              {" "}
              {output} <Component />{" "}
            </>
          ),
          next(),
        ),
      )
    }
    for (const [slot, keys] of wrap) {
      uiDecorators.decorate(slot, (_, next) =>
        componentsOf(keys).reduce<ReactNode>((output, Component) => createElement(Component, null, output), next()),
      )
    }
  },
}

export default uiHelpersProvider

/** Resolved at every render, so a component that registers later still shows. */
function componentsOf(keys: string[]): FunctionComponent<PropsWithChildren>[] {
  return keys.flatMap(key => (ioc.maybe(key as ServiceKey) as FunctionComponent | undefined) ?? [])
}
