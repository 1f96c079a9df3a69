import { hooks } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { appendAll } from "../../../org/platform/append-all"
import { Attribute, AttributeType, type ReadableElement } from "../attribute-registry"
import {
  BACKGROUND_COLOR_CLASSES,
  type ClassMap,
  COLOR_NAME_CLASSES,
  COLORED_CLASS,
  type Color,
  colorOfShade,
  TEXT_COLOR_CLASSES,
} from "./colour-palette"

/** A colour from the palette. Pasted text keeps its own colour only if that is one of the palette's shades. */
function colourKind(classes: ClassMap, property: "color" | "backgroundColor") {
  const colourOf = (element: ReadableElement): Color | undefined => {
    if (element.tagName.toLowerCase() !== "span") return undefined
    for (const name of (element.getAttribute("class") ?? "").split(/\s+/)) {
      const index = classes[name]
      if (typeof index === "number") return index as Color
    }
    // Asking an element for its style costs more than all else here, and few have one.
    if (!element.getAttribute("style")) return undefined
    const [red, green, blue] = element.style?.[property].match(/\d+/g) ?? []
    if (!red || !green || !blue) return undefined
    return colorOfShade(`#${[red, green, blue].map(part => Number(part).toString(16).padStart(2, "0")).join("")}`)
  }

  return class extends Attribute {
    override matchesElement(element: ReadableElement) {
      return colourOf(element) !== undefined
    }

    override dataByElement(element: ReadableElement): [number | null, Color | true] {
      const colour = colourOf(element)
      return colour === undefined ? [null, true] : [this.value, colour]
    }

    override toElement(colour: Color, children: Node[]) {
      const element = document.createElement("span")
      element.className = `${COLORED_CLASS} ${classes[colour]}`
      return appendAll(element, children)
    }

    override toMarkup(colour: Color, children: string[]) {
      return `<span class="${COLORED_CLASS} ${classes[colour]}">${children.join("")}</span>`
    }
  }
}

export const ColoredText = colourKind(TEXT_COLOR_CLASSES, "color")
export const ColoredBackground = colourKind(BACKGROUND_COLOR_CLASSES, "backgroundColor")

/** The classes that a colour attribute draws with. */
export function classMapFor(attribute: number): ClassMap {
  if (attribute === AttributeType.ColoredText) return TEXT_COLOR_CLASSES
  if (attribute === AttributeType.ColoredBackground) return BACKGROUND_COLOR_CLASSES
  reportLog(`no class map was found for the attribute: ${attribute}`)
  return COLOR_NAME_CLASSES
}

/** Pasted text whose only format is a colour counts as formatted. */
export function recognisePastedColours(): void {
  const colours = `span.${COLORED_CLASS}, span[class^="c-"], span[class^="bc-"], span[style*="color"]`
  hooks.middleware("content:test", (value, next) => next({ ...value, selectors: `${value.selectors}, ${colours}` }))
}
