import { ioc } from "../../metal/registries"
import { MessageType } from "../../org/ports/messages"
import { view } from "../../org/ports/view"
import { getAppState } from "../../org/state/store"
import { isLoggedIn } from "../../org/user/user-readers"
import { getSharedProjectTreeByShareId } from "../lookups/find-items"
import { getMainProjectTree } from "../lookups/open-trees"
import { contentsAreVisible } from "../lookups/visible-contents"
import { pollAtOnce } from "./driver"
import { lostWords } from "./exchange/lost-words"
import { IN_TRASH, putIntoOwnTrash } from "./rescued-words"
import { UNSHARED } from "./tell-user"

const redirectDelayInMs = 3_000

const REDIRECTION = "You will be redirected to the home page."
const REDIRECTED = `${UNSHARED} ${REDIRECTION}`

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
  pollAtOnce(shareId)
}

/** The page of a link has lost its list. What it hasn't sent can't be saved there any more. */
export async function leaveUnsharedPage(): Promise<void> {
  view.saveEditingContent()
  const main = getMainProjectTree()
  const words = lostWords(main.getUnsavedOperationList(), () => true)
  main.readOnly = true
  main.pendingOperationQueue.clear()
  main.inFlightOperationQueue.clear()
  if (words.length && !(isLoggedIn() && (await putIntoOwnTrash(words)))) {
    showUnshared(`${UNSHARED} What you wrote last isn't saved: copy it if you need it.`)
    return
  }
  showUnshared(words.length ? `${UNSHARED} ${IN_TRASH} ${REDIRECTION}` : REDIRECTED)
  setTimeout(() => {
    globalThis.location.href = "/"
  }, redirectDelayInMs)
}

const showUnshared = (text: string) => ioc.maybe("messages")?.showMessage(text, true, MessageType.Unshared)
