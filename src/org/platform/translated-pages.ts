/**
 * Browsers translate a page by putting `<font>` elements in the place of its texts. React still holds the texts: it would
 * change what nobody sees, and fail as it removes one or inserts something before it. So each comes back before React uses
 * it, and the browser translates it anew.
 *
 * Edge puts a whole line into one `<font>`, elements included, and translates it in there.
 */
export function tolerateTranslators(): void {
  const translations = new WeakMap<Node, ChildNode>()
  const bringBack = (text: Text) => {
    const translation = translations.get(text)
    // A line is translated again when something has been added to it.
    if (translation instanceof Text) bringBack(translation)
    translation?.replaceWith(text)
    translations.delete(text)
  }
  /** False for a text that has no place in the page any more. */
  const bringInto = (parent: Node, node: Node | null) => {
    if (node instanceof Text) bringBack(node)
    while (node && node.parentNode !== parent && isFont(node.parentNode)) {
      node.parentNode.replaceWith(...node.parentNode.childNodes)
    }
    return !(node instanceof Text) || node.parentNode !== null
  }
  const observer = new MutationObserver(records => {
    for (const { target, removedNodes, addedNodes, previousSibling } of records) {
      const [text, translation = previousSibling] = [removedNodes[0], addedNodes[0]]
      if (target instanceof Text) bringBack(target)
      else if (text instanceof Text && !text.parentNode && translation && (isFont(translation) || isFont(target))) {
        translations.set(text, translation as ChildNode)
        observer.observe(text, { characterData: true })
      }
    }
  })
  observer.observe(document, { childList: true, subtree: true })

  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.removeChild = function <T extends Node>(child: T) {
    return bringInto(this, child) ? (removeChild.call(this, child) as T) : child
  }
  Node.prototype.insertBefore = function <T extends Node>(node: T, next: Node | null) {
    return insertBefore.call(this, node, bringInto(this, next) ? next : null) as T
  }
}

const isFont = (node: Node | null): node is Element => node?.nodeName === "FONT"
