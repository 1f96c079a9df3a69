/*
 * Registers the search operators for text colours and highlights: two fixed names, and two
 * prefixes that take a colour's name. Each prefix gets its own class, which turns the name into
 * the colour value to match and offers the colours as completions.
 */
import { formatOperator } from "../../../doc/search/operators"
import { searchAutocompleteOption } from "../../../doc/search/query/autocomplete"
import { AttributeMatchNode } from "../../../doc/search/query/nodes"
import { addSearchQueryNode } from "../../../doc/search/query/registry"
import { AttributeType } from "../../../doc/text/attribute-registry"
import { COLOR_NAMES, Color, colorOrder, type PaletteKey } from "../../../doc/text/kinds/colour-palette"
import { currentPalette } from "./colour-rules"

/** "text:colored", "text:highlighted", "text:red" and "highlight:red". */
export function addColorOperators(): void {
  const { ColoredText, ColoredBackground } = AttributeType
  const operators = [
    ["text:colored", formatOperator("colored", "ColoredText", "paint-brush", 2)],
    ["text:highlighted", formatOperator("highlighted", "ColoredBackground", "highlighter", 2)],
    ["text:", namedColorOperator("text:", ColoredText, "text")],
    ["highlight:", namedColorOperator("highlight:", ColoredBackground, "highlightBackground")],
  ] as const
  // The operators are built once, above; each registered function hands back the same one.
  for (const [name, operator] of operators) addSearchQueryNode(name, () => operator)
}

function namedColorOperator(pattern: string, attribute: number, key: PaletteKey) {
  return class extends AttributeMatchNode {
    static override readonly pattern = pattern

    /**
     * The name must equal an entry of `COLOR_NAMES` exactly, case included.
     */
    constructor(name: string) {
      // No text has the default colour, so an unknown name finds nothing.
      super(attribute, colorOrder.find(color => COLOR_NAMES[color] === name) ?? Color.default)
    }

    /**
     * As a getter it builds fresh options on each read, in the order of `colorOrder`.
     */
    static override get autocompleteOptions() {
      return colorOrder.map(color =>
        searchAutocompleteOption(pattern, COLOR_NAMES[color]!, <Swatch color={color} paletteKey={key} />, 1),
      )
    }
  }
}

/**
 * The palette is looked up at rendering, not at registration. It needs an entry for every colour
 * in `colorOrder`, or rendering throws.
 */
function Swatch({ color, paletteKey }: { color: Color; paletteKey: PaletteKey }) {
  return (
    <span
      style={{
        display: "inline-block",
        boxSizing: "border-box",
        width: 14,
        height: 14,
        verticalAlign: -2,
        border: "1px solid rgba(0, 0, 0, 0.2)",
        borderRadius: 2,
        background: currentPalette()[color]![paletteKey],
      }}
    />
  )
}
