import { when } from "mobx"
import { useEffect } from "react"
import { setCaretInContent } from "../../../editor/caret"
import { saveEditingContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { platformFlags } from "../../../org/platform/flags"
import { view } from "../../../org/ports/view"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { nameContent, type Row } from "../../screen/rows"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"
import type { OperationQueueApi } from "../../trees/tree-api"
import { ShareDialog } from "./share-dialog"

/** Renders the open dialog again. Undefined while none is open. */
let renderAgain: (() => void) | undefined

function openShareDialog(reference: Reference, caretOffset = 0): void {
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
  dialogs.show(<OpenDialog key={key} projectReference={reference} caretOffset={caretOffset} />)
  trackAppEvent("Shares: Share dialog opened")
}

export function openShareDialogForItem(item: Item): void {
  openShareDialog(item.projectReferenceOrThrow)
}

/** Closing the dialog puts the caret back to that place in the row's name. */
export function openShareDialogAtCaret(row: Row, caretOffset?: number): void {
  openShareDialog(getProjectReferenceFromDomProject(row), caretOffset)
}

/**
 * The dialog stays with its item, whichever one was changed: if it followed other people's operations, the next
 * invitation would share the wrong item.
 */
export function refreshShareDialog(): void {
  renderAgain?.()
}

export function refreshShareDialogAfterPush(sent: OperationQueueApi, failed: boolean): void {
  if (!renderAgain || !(sent.containsOperationType("share") || sent.containsOperationType("unshare"))) return
  if (failed) ioc("dialogs").hide()
  else renderAgain()
}

function OpenDialog({ projectReference, caretOffset }: { projectReference: Reference; caretOffset: number }) {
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
    const dialogs = ioc("dialogs")
    const own = dialogs.current
    const focusNearby = view.noteCaret(item)
    // At once: the dialog itself goes only when it has faded out, and the next letters are for the text.
    return when(
      () => dialogs.current !== own,
      () => {
        // On a phone the caret would bring up the keyboard, and another dialog needs the focus for itself.
        if (platformFlags.mobileLayout || dialogs.current) return
        const content = nameContent(projectReference.getElement())
        if (content) setCaretInContent(content, caretOffset)
        else {
          // The item was deleted elsewhere. The dialog still has the focus.
          ;(document.activeElement as HTMLElement | null)?.blur()
          focusNearby()
        }
      },
    )
  }, [])

  useEffect(() => {
    if (isGone) ioc("dialogs").hide()
  }, [isGone])

  return item && <ShareDialog item={item} />
}
