import { ioc } from "../../metal/registries"
import { contentsAreVisible } from "../trees/exchange/visible-contents"
import { getSharedProjectTreeByShareId } from "../trees/lookups"
import { getMainProjectTree } from "../trees/registry"
import { pushNow, schedulePushAndPoll } from "./driver"

const redirectDelayInMs = 3_000

/** Another user has ended a share. */
export function handleDocumentUnshared(shareId: string): void {
  const main = getMainProjectTree()
  const tree = main.getShareId() === shareId ? main : getSharedProjectTreeByShareId(shareId)
  if (!tree) return
  if (tree !== main && contentsAreVisible(tree)) showUnsharedAndRedirect()
  // The service's answer closes the list, and its place then tells that the owner has removed it.
  schedulePushAndPoll(1, true, shareId)
}

/** The page of a link has lost its list. What it hasn't sent can't be saved, so leaving asks no question. */
export function leaveUnsharedPage(): void {
  const main = getMainProjectTree()
  main.readOnly = true
  main.pendingOperationQueue.clear()
  main.inFlightOperationQueue.clear()
  showUnsharedAndRedirect()
}

function showUnsharedAndRedirect() {
  ioc.maybe("messages")?.showMessage("The project was unshared. You will be redirected to the home page.", true)
  setTimeout(async () => {
    // With anything unsent the browser would ask whether to leave.
    await pushNow()
    globalThis.location.href = "/"
  }, redirectDelayInMs)
}
