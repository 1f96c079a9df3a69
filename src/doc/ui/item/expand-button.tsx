import { keepWriting } from "../../../editor/content"
import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { SMALL_SCREEN } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { clickExpandButton } from "../../commands/expansion"
import { getProject } from "../../screen/rows"
import { perLook } from "./per-look"
import { besideName, placedBesideName, WHEN_PLACED } from "./row-styles"

const SIZE = 20
const PLACE = { left: -22, size: SIZE }

/** Turns down while its row is open. */
export const expandArrowIcon = (
  <svg
    viewBox="0 0 20 20"
    width={SIZE}
    height={SIZE}
    aria-hidden
    className={cssClass({
      transition: "transform 200ms",
      ".project.open > .name > .expand > &, .expanded > &": { transform: "rotate(90deg)" },
      ".project.open.halfOpenSearchMatchAncestorWhenCompletedHidden > .name > .expand > &": {
        transform: "rotate(45deg)",
      },
      ".project.open.halfOpenSearchMatchAncestorWhenCompletedVisible > .name > .expand > &": {
        transform: "rotate(45deg)",
      },
    })}
  >
    <path d="M13.75 9.57a.5.5 0 0 1 0 .86l-5.25 3.03a.5.5 0 0 1-.75-.43V6.97a.5.5 0 0 1 .75-.43z" fill="currentColor" />
  </svg>
)

const arrowClass = perLook((theme, font) =>
  cssClass(platformFlags.mobileLayout ? forFinger(theme, font) : forPointer(theme, font)),
)

/** Always shown, and on a phone at the right edge, where the thumb is. */
const forFinger = (theme: Theme, font: FontMetrics) => ({
  ...placedBesideName(font, { left: -32, size: SIZE }),
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  width: 30,
  height: SIZE,
  color: theme.gray3,
  touchAction: "manipulation",
  "> svg": { flex: "none", width: 1.2 * SIZE, height: 1.2 * SIZE },
  "&::before": { content: "''", position: "absolute", inset: "-8px 0 -8px -8px" },
  [SMALL_SCREEN]: { left: "auto", right: -24 },
  "@media print": { display: "none" },
})

const forPointer = (theme: Theme, font: FontMetrics) => ({
  ...besideName(font, PLACE),
  color: "transparent",
  "&:where(.alwaysShown)": { color: theme.expandButtonColorLight },
  cursor: "default",
  // Not merely transparent: the browser would go through every turned arrow of the page with each frame.
  "> svg": { display: "none" },
  ".name:hover > & > svg, &.alwaysShown > svg": { display: "block" },
  [WHEN_PLACED]: { ...placedBesideName(font, PLACE), "> svg": { display: "block" } },
  "@media print": { display: "none" },
})

/** The arrow of an item with children. It shows while the pointer is in the item's line. */
export function drawExpandButton(alwaysShow: boolean, theme: Theme, font: FontMetrics) {
  const className = `expand ${arrowClass(theme, font)}${alwaysShow ? " alwaysShown" : ""}`
  return (
    // Ctrl+Space folds from inside the text
    <span
      className={className}
      role="button"
      aria-label="Expand or collapse"
      onMouseDown={keepWriting}
      onClick={onExpandButtonClick}
    >
      {expandArrowIcon}
    </span>
  )
}

/** Two quick clicks fold or unfold everything below. */
export function onExpandButtonClick(event: React.MouseEvent): void {
  const row = getProject(event.currentTarget)
  if (row) void clickExpandButton(row, true)
}
