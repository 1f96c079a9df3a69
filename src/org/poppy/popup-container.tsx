/*
 * Follows the store's current record and draws nothing while there is none. The boundary gets the
 * record's own `unpop`, so a late withdrawal can't close a successor.
 */
import { observer } from "mobx-react-lite"
import { useMemo } from "react"
import { ioc } from "../../metal/registries"
import { RecordBoundary } from "../kit/primitives/record-boundary"
import { PopupBox } from "./popup-box"
import type { PopupRecord } from "./popup-store"

/** Draws the popup that the service "popups" shows. */
export const PopupContainer = observer(function PopupContainerView() {
  const { current } = ioc("popups")
  if (!current) return null
  return (
    <RecordBoundary record={current} withdraw={current.unpop}>
      <ShownPopup record={current} />
    </RecordBoundary>
  )
})

function ShownPopup({ record: { Popup, target } }: { record: PopupRecord }) {
  // Keeping the box is harmless, as it measures anew on each read.
  const box = useMemo(() => new PopupBox(target), [target])
  return <Popup box={box} onClose={ioc("popups").unpop} />
}
