import DOMPurify from "dompurify"

const linkClasses = ["undelete", "refresh"]

/**
 * What of a message's markup may stand in the page: text, simple emphasis, line breaks and links. Announcements come
 * over the wire, and script in the page could reach the user's whole outline.
 */
export function safeMarkup(html: string): string {
  const safe = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: ["a", "b", "strong", "i", "em", "u", "br"],
    ALLOWED_ATTR: ["href", "class"],
    ALLOWED_URI_REGEXP: /^(?:https?:|mailto:|#)/i,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  }) as DocumentFragment
  for (const element of safe.querySelectorAll("*")) {
    const known = element.tagName === "A" ? linkClasses.filter(name => element.classList.contains(name)) : []
    if (known.length > 0) element.className = known.join(" ")
    else element.removeAttribute("class")
    if (/^https?:/i.test(element.getAttribute("href") ?? "")) {
      element.setAttribute("target", "_blank")
      element.setAttribute("rel", "noopener noreferrer")
    }
  }
  const holder = document.createElement("div")
  holder.append(safe)
  return holder.innerHTML
}
