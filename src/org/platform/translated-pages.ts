/**
 * Browsers translate a page by putting `<font>` elements in the place of its texts. React still holds the texts: it would
 * change what nobody sees, and fail as it removes one or inserts something before it. So each comes back before React uses
 * it, and the browser translates it anew.
 */
export function tolerateTranslators(): void {
  const translations = new WeakMap<Node, ChildNode>()
  /** False for a text that has no place in the page any more. */
  const bringBack = (node: Node | null) => {
    if (!(node instanceof Text)) return true
    translations.get(node)?.replaceWith(node)
    translations.delete(node)
    return node.parentNode !== null
  }
  const observer = new MutationObserver(records => {
    for (const { target, removedNodes, addedNodes, previousSibling } of records) {
      const [text, translation = previousSibling] = [removedNodes[0], addedNodes[0]]
      if (target instanceof Text) bringBack(target)
      else if (text instanceof Text && !text.parentNode && translation?.nodeName === "FONT") {
        translations.set(text, translation as Element)
        observer.observe(text, { characterData: true })
      }
    }
  })
  observer.observe(document, { childList: true, subtree: true })

  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.removeChild = function <T extends Node>(child: T) {
    return bringBack(child) ? (removeChild.call(this, child) as T) : child
  }
  Node.prototype.insertBefore = function <T extends Node>(node: T, next: Node | null) {
    return insertBefore.call(this, node, bringBack(next) ? next : null) as T
  }
}
