import { ioc } from "../../metal/registries"
import { MessageType } from "../../org/ports/messages"
import { getAppState } from "../../org/state/store"
import { contentsAreVisible } from "../trees/exchange/visible-contents"
import { getSharedProjectTreeByShareId } from "../trees/lookups"
import { getMainProjectTree } from "../trees/registry"
import { schedulePushAndPoll, UNSHARED } from "./driver"

const redirectDelayInMs = 3_000

const REDIRECTED = `${UNSHARED} You will be redirected to the home page.`

/** Another user has ended a share. */
export function handleDocumentUnshared(shareId: string): void {
  const main = getMainProjectTree()
  const tree = main.getShareId() === shareId ? main : getSharedProjectTreeByShareId(shareId)
  if (!tree) return
  if (tree !== main && contentsAreVisible(tree)) {
    const { currentItem } = getAppState()
    const fillsPage = currentItem?.projectTree === tree || currentItem?.as === tree.getShareId()
    showUnshared(fillsPage ? REDIRECTED : UNSHARED)
  }
  // The service's answer closes the list. Its place then tells that the owner has removed it, and its page gives way.
  schedulePushAndPoll(1, true, shareId)
}

/** The page of a link has lost its list. What it hasn't sent can't be saved, so leaving asks no question. */
export function leaveUnsharedPage(): void {
  const main = getMainProjectTree()
  main.readOnly = true
  main.pendingOperationQueue.clear()
  main.inFlightOperationQueue.clear()
  showUnshared(REDIRECTED)
  setTimeout(() => {
    globalThis.location.href = "/"
  }, redirectDelayInMs)
}

const showUnshared = (text: string) => ioc.maybe("messages")?.showMessage(text, true, MessageType.Unshared)
