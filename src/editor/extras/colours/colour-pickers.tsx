/*
 * Draws the rows of colour swatches from which text, highlights and tags get their colour. The
 * pickers for text and highlights share one component that reads the current colour from the
 * caret's spans and writes through applyColor, while the tag picker reads and writes TagColors.
 * Both end in the same row, which keeps no choice of its own: it shows the `selected` colour it is
 * given and reports presses. In both cases the parent's onSelect runs last, after the colour has
 * been handed on.
 */
import { useRef } from "react"
import { getSelectedItems } from "../../../doc/commands/selection"
import { AttributeType } from "../../../doc/text/attribute-registry"
import { classMapFor } from "../../../doc/text/kinds/colour-kinds"
import {
  BACKGROUND_COLOR_CLASSES,
  type ClassMap,
  COLOR_NAMES,
  COLOR_SHADES,
  Color,
  colorOrder,
} from "../../../doc/text/kinds/colour-palette"
import { trackAppEvent } from "../../../org/bookkeeper"
import { useKeptScrollLeft } from "../../../org/kit/hooks/use-kept-scroll-left"
import { Icon } from "../../../org/kit/icons/icon"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import type { Caret } from "../../core"
import { applyColor } from "./apply-colour"
import { TagColors } from "./colour-rules"

interface PickerProps {
  caret: Caret
  /** Called after a choice. */
  onSelect(): void
}

export function TextColorPicker(props: PickerProps) {
  return <AttributePicker {...props} attribute={AttributeType.ColoredText} header="Text" className="picker-text" />
}

export function HighlightColorPicker(props: PickerProps) {
  const attribute = AttributeType.ColoredBackground
  return <AttributePicker {...props} attribute={attribute} header="Highlight" className="picker-background" />
}

function AttributePicker(props: PickerProps & { attribute: number; header: string; className: string }) {
  const { caret, attribute, header } = props
  // Counts only a span that holds the whole selection. With a span from 2 to 5, a selection from 3
  // to 5 finds it and one from 3 to 6 doesn't, so a partly coloured selection shows no pressed
  // swatch. Both ends are inclusive: a bare caret at 5 still finds the span.
  const covering = caret.spans.allOf(attribute).find(span => span.start <= caret.start && caret.end <= span.end)
  return (
    <ColorPickerRow
      header={header}
      className={props.className}
      classes={classMapFor(attribute)}
      selected={getSelectedItems().length ? undefined : (covering?.value as Color | undefined)}
      onSelect={color => {
        applyColor(caret, attribute, color)
        trackAppEvent(`Colors: ${header.toLowerCase()} color selected`)
        props.onSelect()
      }}
    />
  )
}

/**
 * Color.default needs no case here, since TagColors.change deletes the tag's entry for it.
 */
export function TagColorPicker({ tag, header, onSelect }: { tag: string; header?: string; onSelect(): void }) {
  return (
    <ColorPickerRow
      header={header}
      classes={BACKGROUND_COLOR_CLASSES}
      selected={TagColors.findTag(tag)}
      onSelect={color => {
        trackAppEvent("Colors: tag color selected")
        TagColors.change(tag, color)
        onSelect()
      }}
    />
  )
}

interface RowProps {
  classes: ClassMap
  /**
   * Also part of the key under which the row's scroll position is kept, so rows with different
   * headers scroll independently.
   */
  header?: string
  selected: Color | undefined
  /** Gets `Color.default` for "remove color", and for the colour that is selected already. */
  onSelect(color: Color): void
  className?: string
}

/**
 * The extra one is the "remove color" button. The flyout takes its width and the step of the up
 * and down arrows from this number, so another button in the row must be counted here too.
 */
export const SWATCHES_IN_ROW = colorOrder.length + 1

function ColorPickerRow({ classes, header, selected, onSelect, className }: RowProps) {
  const theme = useTheme()
  const row = useRef<HTMLDivElement>(null)
  const onScroll = useKeptScrollLeft(row, `colours ${header}`)
  // Fingers get larger targets: the font grows from 14 to 21, and sides and gaps by the same half.
  const scale = platformFlags.mobileLayout ? 1.5 : 1
  // Hover and pressed states are drawn with `--shade`, which every button has to set for itself;
  // the rules here only read it.
  const rowLook = {
    display: "flex",
    gap: units(scale),
    forcedColorAdjust: "none",
    // With room for the rings around the swatches, which the scrolling row would cut off.
    ...(platformFlags.mobileLayout && { overflowX: "auto", scrollbarWidth: "none", padding: 2 }),
    "& > button": {
      display: "flex",
      flexShrink: 0,
      alignItems: "center",
      justifyContent: "center",
      width: units(3 * scale),
      height: units(3 * scale),
      padding: 0,
      // The text colour is white or near black.
      border: `1px solid color-mix(in srgb, ${theme.menuTextColor} 20%, transparent)`,
      borderRadius: 3,
      fontSize: 14 * scale,
      cursor: "pointer",
      ...focusRing,
      "&:hover, &[aria-pressed=true]": { borderColor: "var(--shade)" },
      "&[aria-pressed=true]": { boxShadow: "0 0 0 1px var(--shade)" },
    },
    // No weight: the colour's own class must win.
    ":where(& > button)": { backgroundColor: "transparent" },
    "& > .cancel": { backgroundImage: redDiagonal, "--shade": "#EB5757" },
  }
  return (
    <div role="group" aria-label={header ?? "Tag color"} className={className}>
      {header && <div className={cssClass({ marginBottom: units(1) })}>{header}</div>}
      <div ref={row} className={cssClass(rowLook)} onScroll={onScroll}>
        <button type="button" title="remove color" className="cancel" onClick={() => onSelect(Color.default)} />
        {colorOrder.map(color => (
          <button
            key={color}
            type="button"
            title={COLOR_NAMES[color]!.replace(/^./, first => first.toUpperCase())}
            aria-pressed={color === selected}
            className={cssClass({ "--shade": COLOR_SHADES[color]![6] }, classes[color])}
            onClick={() => onSelect(color === selected ? Color.default : color)}
          >
            <Icon icon="font" pack="fas" />
          </button>
        ))}
      </div>
    </div>
  )
}

/**
 * Transparent up to a pixel before the middle, red at the middle and transparent again a pixel
 * after it, which leaves a thin line from the bottom left corner to the top right one.
 */
const redDiagonal =
  "linear-gradient(to top left, transparent calc(50% - 1px), #EB5757 50%, transparent calc(50% + 1px))"
