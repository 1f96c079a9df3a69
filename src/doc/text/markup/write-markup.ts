import { hooks } from "../../../metal/registries"
import type { AttrString } from "../attr-string"
import { AttributeRegistry, registeredKinds } from "../attribute-registry"
import { dropForbiddenCharacters, escapeMarkupText } from "./escape-text"
import { nestSpans } from "./nest-spans"

declare module "../../../metal/keys" {
  interface HookValues {
    /** A string is written as markup. Steps may work on the markup that the rest of the chain returns. */
    "attr-string:to-markup": Record<string, never>
  }
  interface HookAnswers {
    "attr-string:to-markup": string
  }
}

/** The stored form of a name or note. With ids, only those kinds write their elements; others leave their text. */
export function toMarkup(string: AttrString, ids?: readonly number[]): string {
  const write = () => {
    const kinds = registeredKinds()
    const registry = new AttributeRegistry(ids ? kinds.filter(kind => ids.includes(kind.value)) : kinds)
    return nestSpans<string>(
      string,
      (id, value, children) => registry.byAttribute(id).toMarkup(value, children),
      // A guard character beside a chip is no text of the user's.
      run => escapeMarkupText(run.replace("\ufeff", "")),
    ).join("")
  }
  return partEqualDates(dropForbiddenCharacters(hooks("attr-string:to-markup", {}, write)))
}

/** On the page a guard stands between them. In markup they would touch, and be read as one. */
const partEqualDates = (markup: string) =>
  markup.includes("</time><time") ? markup.replace(/(<time[^>]*>[^<]*<\/time>)(?=\1)/g, "$1 ") : markup
