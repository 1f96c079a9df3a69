import DOMPurify from "dompurify"
import { appendAll } from "../../../../org/platform/append-all"
import { judgeLinkAddress, schemeOf } from "../../../../org/util/link-address"
import { contentTextFromElement } from "../../../text/content-text"
import { dropForbiddenCharacters } from "../../../text/markup/escape-text"
import { addressToStore } from "../../location"

const blocks =
  "address article aside blockquote center dd details dialog div dl dt fieldset figcaption figure footer form h1 h2 h3 " +
  "h4 h5 h6 header hgroup hr legend li main menu nav ol p pre search section summary table tbody td tfoot th thead " +
  "caption tr ul"
const inline =
  "a abbr acronym b bdi bdo big br button cite code data del dfn em font i ins kbd label mark mention nobr o:p output q " +
  "rp rt ruby s samp small span strike strong sub sup time tt u var wbr"
const attributes =
  "class data-aria-level data-plid href id by ts style snoozetimestamp startyear startmonth startday starthour " +
  "startminute endyear endmonth endday endhour endminute"

/** The styles that the reader asks for. None of them can name a file, so nothing of a paste is ever loaded. */
const readStyles = new Set([
  "background-color",
  "color",
  "display",
  "flex-direction",
  "flex-flow",
  "font-style",
  "font-weight",
  "grid-template-columns",
  "mso-list",
  "mso-special-format",
  "text-decoration",
  "text-decoration-line",
  "text-indent",
  "white-space",
  "white-space-collapse",
])

/** What of foreign HTML may enter the page: text, its structure and the formats that names know. */
export function cleanHtml(html: string): DocumentFragment {
  // In a document of its own, which loads nothing.
  const { body } = new DOMParser().parseFromString(dropForbiddenCharacters(html), "text/html")
  // In a form, a field that is named "style" would shadow the form's own property of that name.
  for (const element of body.querySelectorAll(":is([name], [id]):not(mention)")) {
    element.removeAttribute("name")
    element.removeAttribute("id")
  }
  // Formulas are said to be hidden where only a page's own rules show them. Browsers don't copy the others.
  for (const element of body.querySelectorAll<HTMLElement>('[hidden], [style*="none" i], [style*="hidden" i]')) {
    const { display, visibility } = element.style
    const isHidden = element.hidden || display === "none" || visibility === "hidden"
    if (isHidden && !element.querySelector(":scope > math")) element.remove()
  }
  // Rich text of macOS says only in its style sheet that tabs count.
  for (const tab of body.querySelectorAll<HTMLElement>(".Apple-tab-span")) tab.style.whiteSpace = "pre"
  // With its raised and lowered digits, "1½" would become eleven halves.
  for (const digit of body.querySelectorAll("sup")) {
    if (digit.nextSibling?.textContent?.startsWith("⁄") && /\d$/.test(digit.previousSibling?.textContent ?? ""))
      digit.before(" ")
  }
  putBoxesOnLines(body)
  for (const field of body.querySelectorAll<HTMLInputElement | HTMLSelectElement>(fieldsWithText))
    field.replaceWith(" ", writtenIn(field), " ")
  for (const element of body.querySelectorAll("img[alt]")) element.replaceWith(wordsOfPicture(element))
  for (const formula of body.querySelectorAll(drawnFormula)) keepOneFormula(formula)
  for (const element of body.querySelectorAll("math, svg")) element.replaceWith(wordsOfDrawing(element))
  if (sameCell.test(html)) for (const lineBreak of body.querySelectorAll("td br")) lineBreak.replaceWith(" ")
  const clean = DOMPurify.sanitize(body, {
    ALLOWED_TAGS: `#text ${blocks} ${inline}`.split(" "),
    ALLOWED_ATTR: attributes.split(" "),
    // Pages make their own elements for rows and the like.
    CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /-/ },
    ALLOWED_URI_REGEXP: /^/,
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  })
  // A page of frames has no body. The clipboard's plain text is pasted then.
  if (!clean) return document.createDocumentFragment()
  for (const element of clean.querySelectorAll<HTMLElement>("span[style]")) writeOutFormats(element)
  for (const element of clean.querySelectorAll<HTMLElement>("[style]")) keepReadStyles(element)
  for (const element of clean.querySelectorAll<HTMLElement>("a, b, i, u, time, mention"))
    if (isOnlyInName(element)) element.replaceWith(asPlainBox(element))
    else if (element.tagName === "A")
      element.setAttribute("href", addressToStore(element.getAttribute("href")!, element.textContent))
  return clean
}

/** Kept as a plain box instead of removed: it may be all that keeps two words apart. */
function asPlainBox(element: HTMLElement): HTMLElement {
  const box = appendAll(document.createElement("span"), [...element.childNodes])
  box.style.display = element.style.display
  return box
}

/** How spreadsheets say that a line break doesn't end a cell. */
const sameCell = /br\s*\{\s*mso-data-placement:\s*same-cell/

const fieldsWithText =
  "input:not([type=hidden], [type=checkbox], [type=radio], [type=image], [type=file], [type=password], [type=range], " +
  "[type=color]), textarea, select"

/** What the page came with. Browsers copy what was typed since as plain text only. */
const writtenIn = (field: HTMLInputElement | HTMLSelectElement) =>
  field instanceof HTMLSelectElement ? (field.selectedOptions[0]?.text ?? "") : field.value

/** A copied list of labels with boxes comes without the element that put each on a line of its own. */
function putBoxesOnLines(body: HTMLElement): void {
  let former: HTMLElement | undefined
  for (const box of body.querySelectorAll("[type=checkbox], [type=radio]")) {
    const label = box.closest("label") ?? box.nextElementSibling
    if (!(label instanceof HTMLLabelElement) || label === former) continue
    if (former?.parentNode === label.parentNode)
      for (const { style } of [former, label]) style.display = style.display.replace(/^inline-?/, "") || "block"
    former = label
  }
}

/**
 * In mails and chats an emoji often is a picture, whose name may be ":+1:". What others show, such as "Logo", is no part of
 * the text.
 */
function wordsOfPicture(picture: Element): string {
  const words = picture.getAttribute("alt") ?? ""
  return /[\p{L}\p{N}]/u.test(words) && !/^:\S+:$/.test(words) ? "" : words
}

const drawnFormula = ".katex-html, .MathJax > nobr"

/** Pages that draw formulas out of boxes hold each once more beside it, for screen readers. */
function keepOneFormula(drawn: Element): void {
  const siblings = [drawn.previousElementSibling, drawn.nextElementSibling]
  const spoken = siblings.find(sibling => sibling?.querySelector("math"))
  drawn.replaceWith(spoken?.querySelector("math") ?? drawn.textContent)
  spoken?.remove()
}

/** Of formulas and charts. */
function wordsOfDrawing(drawing: Element): string {
  const isChart = drawing.tagName === "svg"
  const texts = drawing.querySelectorAll(isChart ? "text, foreignObject" : "mi, mn, mo, ms, mtext")
  return Array.from(texts, text => text.textContent).join(isChart ? " " : "")
}

/** Online word processors have no elements for bold and the like. */
function writeOutFormats(span: HTMLElement): void {
  const { float, fontWeight, fontStyle, textDecorationLine } = span.style
  // Browsers put such a span around a copied text, and into it how the place looked from which it was taken.
  if (float === "none") return
  const formats = {
    b: fontWeight === "bold" || Number(fontWeight) >= 600,
    i: fontStyle === "italic",
    u: textDecorationLine.includes("underline") && !span.closest("a"),
  }
  for (const [name, isOn] of Object.entries(formats)) {
    if (!isOn) continue
    span.append(appendAll(document.createElement(name), [...span.childNodes]))
  }
}

/** By the text of the attribute: the engine's own list leaves out what it doesn't know, as the levels of lists. */
function keepReadStyles(element: HTMLElement): void {
  const declarations = (element.getAttribute("style") ?? "").split(";")
  const kept = declarations.filter(each => readStyles.has(each.slice(0, each.indexOf(":")).trim().toLowerCase()))
  if (kept.length) element.setAttribute("style", kept.join(";"))
  else element.removeAttribute("style")
}

/**
 * Office programs wrap whole pastes into bold elements that aren't bold, and mark places by links to nowhere. Other pages
 * tell the day of a date in their own way, and ours would be an empty one.
 */
function isOnlyInName(element: HTMLElement): boolean {
  const { fontWeight, fontStyle, textDecorationLine } = element.style
  switch (element.tagName) {
    case "B":
      return fontWeight === "normal" || fontWeight === "400"
    case "I":
      return fontStyle === "normal"
    case "U":
      return textDecorationLine === "none"
    case "MENTION":
      // A mention of somebody whom this account doesn't know would no longer show the name.
      return !contentTextFromElement([element]).getShownText().includes(element.textContent.trim())
    case "TIME":
      return !element.getAttributeNames().some(name => name.startsWith("start"))
    default: {
      const address = element.getAttribute("href") ?? ""
      return schemeOf(address) === undefined || judgeLinkAddress(address) === "refuse"
    }
  }
}
