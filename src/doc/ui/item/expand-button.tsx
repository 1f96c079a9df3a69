import { memo } from "react"
import { cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { NAME_LEFT_OVERHANG } from "../../../org/kit/style/units"
import { clickExpandButton } from "../../commands/expansion"
import { getProject } from "../../commands/rows"
import { firstLineMiddle } from "./first-line-middle"
import { perLook } from "./per-look"

const SIZE = 20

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
  cssClass({
    position: "absolute",
    left: NAME_LEFT_OVERHANG - 22,
    top: firstLineMiddle(font) - SIZE / 2,
    width: SIZE,
    height: SIZE,
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    color: "transparent",
    "&.alwaysShown": { color: theme.expandButtonColorLight },
    cursor: "default",
    userSelect: "none",
    "@media print": { display: "none" },
  }),
)

export const ExpandButton = memo(function ExpandArrow(props: { alwaysShow: boolean; hasChildrenToShow: boolean }) {
  const { alwaysShow, hasChildrenToShow } = props
  const className = `expand ${arrowClass(useTheme(), useFont())}${alwaysShow ? " alwaysShown" : ""}`
  if (!hasChildrenToShow) return <span className={className} />
  return (
    // Ctrl+Space folds from inside the text
    <span className={className} role="button" aria-label="Expand or collapse" onClick={onExpandButtonClick}>
      {expandArrowIcon}
    </span>
  )
})

/** Two quick clicks fold or unfold everything below. */
export function onExpandButtonClick(event: React.MouseEvent): void {
  const row = getProject(event.currentTarget)
  if (row) void clickExpandButton(row, true)
}
