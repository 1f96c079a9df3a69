import { observer } from "mobx-react-lite"
import { Component, type PropsWithChildren, useMemo } from "react"
import { ioc } from "../../metal/registries"
import { ErrorBoundary } from "../errors/error-boundary"
import { PopupBox } from "./popup-box"
import type { PopupRecord } from "./popup-store"

/** Draws the popup that the service "popups" shows. */
export const PopupContainer = observer(function PopupContainerView() {
  const { current } = ioc("popups")
  return current && <OnePopup record={current} />
})

/** Its key makes everything inside anew with each record, the error boundary too. */
function OnePopup({ record }: { record: PopupRecord }) {
  return (
    <Renewed record={record}>
      <ShownPopup record={record} />
    </Renewed>
  )
}

function ShownPopup({ record: { Popup, target } }: { record: PopupRecord }) {
  const box = useMemo(() => new PopupBox(target), [target])
  return <Popup box={box} onClose={ioc("popups").unpop} />
}

class Renewed extends Component<PropsWithChildren<{ record: PopupRecord }>> {
  override render() {
    return <ErrorBoundary>{this.props.children}</ErrorBoundary>
  }
}
