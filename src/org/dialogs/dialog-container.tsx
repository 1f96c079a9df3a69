import { observer } from "mobx-react-lite"
import { useEffect } from "react"
import type { SlotName } from "../../metal/keys"
import { ioc, uiDecorators } from "../../metal/registries"
import { ErrorBoundary } from "../errors/error-boundary"
import { Modal } from "../kit/layers/modal"
import type { DialogRecord, DialogStore } from "./dialog-store"

/** Draws the dialog that the service "dialogs" shows. */
export const DialogContainer = observer(function DialogContainerView() {
  const dialogs = ioc("dialogs") as DialogStore
  const record = dialogs.current
  return (
    <Modal
      open={record !== null}
      onClose={record && !record.roadblock ? dialogs.hide : undefined}
      dialogBoxStyles={record?.boxStyles}
      hideCloseButton={Boolean(record?.hideCloseButton)}
    >
      {record && (
        // A boundary of its own for each dialog: one that fails must not keep the next from showing.
        <ErrorBoundary key={keyOf(record)} fallback={() => <Withdraw record={record} dialogs={dialogs} />}>
          {typeof record.content === "string"
            ? uiDecorators.render(record.content as SlotName, () => null, {} as never)
            : record.content}
        </ErrorBoundary>
      )}
    </Modal>
  )
})

/** Takes a dialog that failed off the screen: left open, a roadblock would shut the user out of the page. */
function Withdraw({ record, dialogs }: { record: DialogRecord; dialogs: DialogStore }) {
  useEffect(() => {
    if (dialogs.current === record) dialogs.hide()
  }, [dialogs, record])
  return null
}

const keys = new WeakMap<DialogRecord, number>()
let lastKey = 0

function keyOf(record: DialogRecord): number {
  if (!keys.has(record)) keys.set(record, ++lastKey)
  return keys.get(record)!
}
