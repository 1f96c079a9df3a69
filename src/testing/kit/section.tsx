/*
 * Lays out one group of the sample page: a small heading in the theme's colours above a thin line,
 * then the children in a row that wraps.
 */
import type { PropsWithChildren } from "react"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { units } from "../../org/kit/style/units"

/** A titled group of samples. */
export function Section({ title, children }: PropsWithChildren<{ title: string }>) {
  const theme = useTheme()
  // `units` gives bare numbers, so the `margin` text must add px itself, while the plain number
  // values are passed on as they are.
  return (
    <section className={cssClass({ marginBottom: units(4) })}>
      <h2
        className={cssClass({
          margin: `0 0 ${units(1.5)}px`,
          paddingBottom: units(0.5),
          borderBottom: `1px solid ${theme.lineColor}`,
          color: theme.gray3,
          fontSize: 12,
          fontWeight: 600,
        })}
      >
        {title}
      </h2>
      <div className={cssClass({ display: "flex", flexWrap: "wrap", alignItems: "center", gap: units(2) })}>
        {children}
      </div>
    </section>
  )
}
