import { COLOR_GRAY_8 } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { EXPORT_STYLES } from "./export-styles"

const hidden: StyleRecord = {
  position: "fixed",
  top: 0,
  left: -9999,
  height: 10,
  overflow: "hidden",
  opacity: 0,
  whiteSpace: "pre-wrap",
  userSelect: "text",
  WebkitUserSelect: "text",
  backgroundColor: COLOR_GRAY_8,
}

const copyBinStyle: StyleRecord = { ...hidden, ...EXPORT_STYLES }

let copyBin: HTMLElement | null = null
let pasteBin: HTMLElement | null = null

/** Holds the list of copied items for the moment in which the engine copies it, with the look of an export. */
export const CopyBin = () => bin(copyBinStyle, element => (copyBin = element))

/** Holds pasted content while it is read, so that features that tidy it up can ask how it looks. */
export const PasteBin = () => bin(hidden, element => (pasteBin = element))

const bin = (style: StyleRecord, hold: (element: HTMLElement | null) => void) => (
  <div
    ref={element => hold(element)}
    className={cssClass(style)}
    contentEditable
    suppressContentEditableWarning
    tabIndex={-1}
    aria-hidden
  />
)

export const getCopyBin = () => copyBin
export const getPasteBin = () => pasteBin
