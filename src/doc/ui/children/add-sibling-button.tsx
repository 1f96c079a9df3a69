/*
 * Draws a button that is invisible until the pointer enters it, and on a click adds a sibling
 * after the item whose list it stands in. The "shown" class is switched on the element itself,
 * with no state, so hovering draws nothing again.
 */
import { keepWriting } from "../../../editor/content"
import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { addChild } from "../../commands/items"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { perLook } from "../item/per-look"

/**
 * Stands at the end of an open list, under the guide line: makes an item after the list's own. Every open list has one,
 * so it is a single element, whose plus is a background.
 */
export const drawAddSiblingButton = (theme: Theme, font: FontMetrics) => (
  <button
    type="button"
    className={`addSiblingButton ${buttonClass(theme, font)}`}
    tabIndex={-1}
    aria-label="Add an item after this list"
    onMouseEnter={event => event.currentTarget.classList.add("shown")}
    onMouseLeave={hide}
    onMouseDown={keepWriting}
    onClick={event => {
      hide(event)
      addSiblingAfter(event.currentTarget)
    }}
  />
)

const hide = ({ currentTarget }: { currentTarget: Element }) => currentTarget.classList.remove("shown")

/**
 * One stroke of the plus, in the button's text colour; its place and size follow where it is used.
 */
const line = "linear-gradient(currentColor, currentColor) no-repeat"

/**
 * Both strokes cross at 10.5px, the centre of the disc: 6px plus half of 9px. They precede the
 * disc because the first background layer is painted on top.
 */
const buttonClass = perLook(theme =>
  cssClass({
    all: "unset",
    position: "absolute",
    left: -11,
    bottom: 3,
    width: 20,
    height: 20,
    color: theme.pageControlsColor,
    cursor: "pointer",
    "&.shown": {
      background: [
        `${line} 6px 10px / 9px 1px`,
        `${line} 10px 6px / 1px 9px`,
        `radial-gradient(circle at 10.5px 10.5px, ${theme.pageControlsActiveBackground} 8.5px, transparent 9.5px)`,
      ].join(", "),
      opacity: 0.7,
    },
    "&.shown:active": { opacity: 1 },
    "@media print": { display: "none" },
  }),
)

/**
 * The item is looked up at the click, from the button's place in the page. Without an item or a
 * parent nothing is added.
 */
function addSiblingAfter(button: Element) {
  const item = getProjectReferenceFromElement(button).getItem()
  if (item?.parent) addChild(item.parent.projectReference, item.priority + 1)
}
