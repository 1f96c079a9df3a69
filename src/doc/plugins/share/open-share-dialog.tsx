import { useEffect } from "react"
import { saveEditingContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import type { OperationQueue } from "../../operations/operation-queues"
import { ShareDialog } from "./share-dialog"

/** Renders the open dialog again. Undefined while none is open. */
let renderAgain: (() => void) | undefined

export function openShareDialog(item: Item): void {
  const reference = item.projectReferenceOrThrow
  const dialogs = ioc("dialogs")
  // What a mirror shares is its original.
  const shared = reference.getItem()?.toDestination().projectReference
  if (!reference.isAddedSubtreePlaceholder() && shared?.containsAddedSubtreePlaceholder()) {
    dialogs.showAlert(
      "It’s not possible (yet) to share an item containing lists added from other accounts. If you want to share this item, move any such lists elsewhere first.",
      "Error",
    )
    return
  }
  // The title and the link's address show the name.
  saveEditingContent()
  const key = `${reference.treeId} ${reference.projectid}`
  dialogs.show(<OpenDialog key={key} projectReference={reference} />)
  trackAppEvent("Shares: Share dialog opened")
}

/**
 * The dialog stays with its item, whichever one was changed: if it followed other people's operations, the next
 * invitation would share the wrong item.
 */
export function refreshShareDialog(): void {
  renderAgain?.()
}

export function refreshShareDialogAfterPush(sent: OperationQueue, failed: boolean): void {
  if (!renderAgain || !(sent.containsOperationType("share") || sent.containsOperationType("unshare"))) return
  if (failed) ioc("dialogs").hide()
  else renderAgain()
}

function OpenDialog({ projectReference }: { projectReference: Reference }) {
  const render = useRedraw()
  const item = projectReference.getItem()
  const isGone = !item

  useEffect(() => {
    renderAgain = render
    return () => {
      if (renderAgain === render) renderAgain = undefined
    }
  }, [])

  useEffect(() => {
    if (isGone) ioc("dialogs").hide()
  }, [isGone])

  return item && <ShareDialog item={item} />
}
