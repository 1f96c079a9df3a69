import { hooks, ioc } from "../../../metal/registries"
import { appendAll } from "../../../org/platform/append-all"
import type { FeatureName } from "../../../org/state/app-state"
import { getAppState, isAppStateInitialized } from "../../../org/state/store"
import { LruCache } from "../../../org/util/lru-cache"
import { Attribute, type ReadableElement } from "../attribute-registry"
import { escapeMarkupText } from "../markup/escape-text"
import { type DateAttributes, dateAttributesText, defaultDateFormat, readDateAttributes } from "./date-text"

declare module "../../../metal/keys" {
  interface Services {
    /** Formats for a whole date: the one that the document's user chose, and the one in which dates are stored. */
    "dates:format": { current(withTime: boolean): string; default(withTime: boolean): string }
  }
  interface HookValues {
    /** Makes an inline object that the caret never enters. */
    "monolith:render": { rootElName: string; contents: Node[]; Monolith?: unknown }
  }
  interface HookAnswers {
    "monolith:render": HTMLElement
  }
}

/** A date. With "dynamic_dates" on it shows in the user's format and is stored in the default one. */
export class DateAttribute extends Attribute {
  override matchesElement(element: ReadableElement) {
    return element.tagName.toLowerCase() === "time"
  }

  override dataByElement(element: ReadableElement): [number, DateAttributes] {
    return [this.value, readDateAttributes(element)]
  }

  override toElement(attributes: DateAttributes, children: Node[]) {
    const format = ioc.maybe("dates:format")
    const text = isOn("dynamic_dates")
      ? dateAttributesText(attributes, withTime => format?.current(withTime) ?? defaultDateFormat(withTime))
      : undefined
    if (text === undefined) return withLook(timeElement(children), attributes, isOn("dates"))
    const key = `${text} ${JSON.stringify(attributes)}`
    const chip = chips.get(key) ?? withLook(dateChip(text), attributes, true)
    chips.set(key, chip)
    return chip.cloneNode(true) as HTMLElement
  }

  override toMarkup(attributes: DateAttributes, children: string[]) {
    const pairs = Object.entries(attributes).map(([name, value]) => `${name}="${value}"`)
    const text = isOn("dynamic_dates") ? dateAttributesText(attributes, defaultDateFormat) : undefined
    return `<time ${pairs.join(" ")}>${text === undefined ? children.join("") : escapeMarkupText(text)}</time>`
  }
}

/** Each letter typed into a text asks for its dates anew. Copying one takes a fraction of making it. */
const chips = new LruCache<HTMLElement>(200)

function withLook(element: HTMLElement, attributes: DateAttributes, isUnderlined: boolean): HTMLElement {
  if (isUnderlined) element.style.textDecoration = "underline #dce0e2"
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  return element
}

function timeElement(children: Node[]): HTMLElement {
  return appendAll(document.createElement("time"), children)
}

function dateChip(text: string): HTMLElement {
  const contents = [document.createTextNode(text)]
  return hooks("monolith:render", { rootElName: "time", contents }, () => timeElement(contents))
}

const isOn = (feature: FeatureName) => isAppStateInitialized() && getAppState().settings.features[feature] === true
