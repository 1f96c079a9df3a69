import { ioc } from "../../metal/registries"
import { shell } from "../../org/ports/shell"
import { DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT } from "../classes/sentinels"
import { contentsAreVisible } from "../trees/exchange/visible-contents"
import { getSharedProjectTreeByShareId } from "../trees/lookups"
import { getMainProjectTree } from "../trees/registry"

const redirectDelayInMs = 3_000

/** Another user has ended a share. */
export function handleDocumentUnshared(shareId: string): void {
  const main = getMainProjectTree()
  const tree = main.getShareId() === shareId ? main : getSharedProjectTreeByShareId(shareId)
  if (!tree) return
  if (contentsAreVisible(tree)) {
    showUnsharedAndRedirect()
    return
  }
  // The placeholder then tells that the owner has removed the list.
  tree.rootProject = DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT
  shell.rerenderApp()
}

function showUnsharedAndRedirect() {
  ioc.maybe("messages")?.showMessage("The project was unshared. You will be redirected to the home page.", true)
  setTimeout(() => {
    globalThis.location.href = "/"
  }, redirectDelayInMs)
}
