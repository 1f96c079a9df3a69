import { observer } from "mobx-react-lite"
import type { SlotName } from "../../metal/keys"
import { ioc, uiDecorators } from "../../metal/registries"
import { Modal } from "../kit/layers/modal"
import { RecordBoundary } from "../kit/primitives/record-boundary"
import type { DialogStore } from "./dialog-store"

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
        // Left open, a roadblock that failed would shut the user out of the page.
        <RecordBoundary record={record} withdraw={() => dialogs.current === record && dialogs.hide()}>
          {typeof record.content === "string"
            ? uiDecorators.render(record.content as SlotName, () => null, {} as never)
            : record.content}
        </RecordBoundary>
      )}
    </Modal>
  )
})
