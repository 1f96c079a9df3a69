import { observer } from "mobx-react-lite"
import { useEffect } from "react"
import type { SlotName } from "../../metal/keys"
import { ioc, uiDecorators } from "../../metal/registries"
import { Modal } from "../kit/layers/modal"
import { RecordBoundary } from "../kit/primitives/record-boundary"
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
        <RecordBoundary record={record} fallback={() => <Withdraw record={record} dialogs={dialogs} />}>
          {typeof record.content === "string"
            ? uiDecorators.render(record.content as SlotName, () => null, {} as never)
            : record.content}
        </RecordBoundary>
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
