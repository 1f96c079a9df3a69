/*
 * Fades in a strip with the address of the link under the pointer, and fades it out when the
 * pointer or the page moves on. The listeners are not removed, so it is installed once; the
 * element is built at the first link met and reused from then on.
 */
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { LINK } from "./link-clicks"

const lineClass = () =>
  cssClass({
    position: "fixed",
    left: 0,
    bottom: 0,
    zIndex: 1000,
    boxSizing: "border-box",
    maxWidth: "min(600px, 60vw)",
    padding: "2px 8px",
    borderTopRightRadius: 4,
    overflow: "hidden",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: 12,
    lineHeight: "18px",
    color: "#fff",
    backgroundColor: "#4b5155",
    opacity: 0,
    pointerEvents: "none",
    transition: "opacity 0.3s",
    "@media print": { display: "none" },
  })

/** Shows at the bottom of the window where the link under the pointer leads: text that is edited has no such line. */
export function installStatusLine(): void {
  let line: HTMLElement | undefined
  const hide = () => {
    // An empty value drops the inline opacity, so the class's 0 applies again. The old address
    // stays in place while it fades.
    if (line) line.style.opacity = ""
  }
  document.addEventListener("mouseover", event => {
    const link = (event.target as Element).closest?.<HTMLAnchorElement>(LINK)
    if (!link) {
      hide()
      return
    }
    if (!line) {
      line = document.createElement("div")
      line.className = lineClass()
      line.ariaHidden = "true"
      document.body.append(line)
    }
    line.textContent = link.href
    line.style.opacity = "1"
  })
  document.addEventListener("mouseleave", hide)
  // Navigation can take the link away before the pointer moves again.
  window.addEventListener("hashchange", hide)
  window.addEventListener("popstate", hide)
}
