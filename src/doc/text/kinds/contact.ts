/*
 * Makes the kinds for phone numbers and e-mail addresses, which are found in the bare text, marked
 * there and drawn as links with their scheme in front.
 */
import { findEmails, findPhoneNumbers } from "../../../org/text/find-contacts"
import type { AttrString } from "../attr-string"
import { Attribute } from "../attribute-registry"
import { escapeMarkupText } from "../markup/escape-text"
import { contentLink } from "./link"
import { markFound } from "./mark-found"

type Finder = (text: string) => { start: number; end: number; data: string }[]

/** Text that opens another program. It has no markup: it is found again whenever the text is read. */
function contactKind(scheme: string, find: Finder) {
  return class extends Attribute {
    override locateAttribute(string: AttrString) {
      const found = find(string.text).map(({ start, end, data }) => ({ start, end, value: data }))
      markFound(string, this.value, found)
    }

    override toElement(value: string, children: Node[]) {
      return contentLink(scheme + escapeMarkupText(value), children)
    }
  }
}

export const PhoneNumber = contactKind("tel:", findPhoneNumbers)
export const Email = contactKind("mailto:", findEmails)
