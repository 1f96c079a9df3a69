import { COLOR_GRAY_8 } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"

const hidden: StyleRecord = {
  position: "fixed",
  top: 0,
  left: -9999,
  height: 10,
  overflow: "hidden",
  opacity: 0,
  whiteSpace: "pre-wrap",
  userSelect: "text",
  backgroundColor: COLOR_GRAY_8,
}

let pasteBin: HTMLElement | null = null

/** Holds pasted content while it is read, so that features that tidy it up can ask how it looks. */
export const PasteBin = () => (
  <div
    ref={element => void (pasteBin = element)}
    className={cssClass(hidden)}
    contentEditable
    suppressContentEditableWarning
    tabIndex={-1}
    aria-hidden
  />
)

export const getPasteBin = () => pasteBin
