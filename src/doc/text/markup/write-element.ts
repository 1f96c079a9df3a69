import { hooks } from "../../../metal/registries"
import { appendAll } from "../../../org/platform/append-all"
import type { AttrString } from "../attr-string"
import { AttributeRegistry } from "../attribute-registry"
import { nestSpans } from "./nest-spans"

declare module "../../../metal/keys" {
  interface HookValues {
    /** A string is drawn. Steps may change it before `next` if they restore it, and may work on the fragment after. */
    "attr-string:to-element": { string: AttrString }
  }
  interface HookAnswers {
    "attr-string:to-element": DocumentFragment
  }
}

/** The form of a name or note on the page. */
export function toElement(string: AttrString): DocumentFragment {
  return hooks("attr-string:to-element", { string }, ({ string }) => {
    const registry = new AttributeRegistry()
    const nodes = nestSpans<Node>(
      string,
      (id, value, children) => registry.byAttribute(id).toElement(value, children),
      text => document.createTextNode(text),
    )
    return appendAll(document.createDocumentFragment(), nodes)
  })
}
