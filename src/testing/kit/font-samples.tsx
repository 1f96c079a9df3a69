/*
 * Draws a sample line per font option, mixing bold, italic, accented and Cyrillic letters, digits
 * and a note, so that gaps in a font set show up side by side.
 */
import { useEffect } from "react"
import { supplyFonts } from "../../org/kit/style/font-faces"
import { FONT_OPTIONS, getFont } from "../../org/kit/style/font-metrics"
import { useTheme } from "../../org/kit/style/theme-context"
import { Section } from "./section"

/** One line in each font set. */
export function FontSamples() {
  const theme = useTheme()
  // Runs after the first drawing only, and nothing waits for the promises, so the lines are on the
  // page before their fonts have been asked for.
  useEffect(() => {
    for (const { name } of FONT_OPTIONS) void supplyFonts(getFont(name).fontFamily)
  }, [])
  return (
    <Section title="Font sets">
      {FONT_OPTIONS.map(({ name, prettyName }) => {
        // Sizes come from the sampled font rather than from the font context, so a line keeps its
        // look when the page's font changes.
        const font = getFont(name)
        return (
          <div
            key={name}
            style={{
              width: "100%",
              fontFamily: font.fontFamily,
              fontWeight: font.fontWeight,
              fontSize: font.defaultFontSize,
              lineHeight: `${font.defaultLineHeight}px`,
            }}
          >
            {prettyName}: the quick brown fox, <b>bold</b>, <i>italic</i>, Žluťoučký kůň, съешь ещё, 0123{" "}
            <span style={{ color: theme.noteColor, fontSize: font.descendantNoteFontSize }}>and a note</span>
          </div>
        )
      })}
    </Section>
  )
}
