import type { PropsWithChildren } from "react"
import { cssClass } from "../style/css-class"
import type { Style, StyleRecord } from "../style/style-record"
import { SMALL_SCREEN } from "../style/units"

/** For windows that are too narrow for most titles. */
const twoLines: StyleRecord = {
  display: "-webkit-box",
  WebkitLineClamp: 2,
  WebkitBoxOrient: "vertical",
  overflowWrap: "anywhere",
  whiteSpace: "normal",
}

/** For a title that is a question or a warning: cut off, it would say less than it must. */
export const WHOLE_TITLE = { whiteSpace: "normal", WebkitLineClamp: "none" } as const

/** The heading of a dialog. It leaves room for the close button. */
export function DialogTitle({ children, style }: PropsWithChildren<{ style?: Style }>) {
  const look: StyleRecord = {
    position: "relative",
    top: -4,
    margin: "0 40px 0 0",
    overflow: "hidden",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    fontSize: 26,
    fontWeight: "bold",
    lineHeight: "normal",
    ...(style as StyleRecord),
    [SMALL_SCREEN]: { ...twoLines, ...(style as StyleRecord) },
  }
  return <h1 className={`title ${cssClass(look)}`}>{children}</h1>
}

export function DialogParagraph({ children, style }: PropsWithChildren<{ style?: Style }>) {
  const look: StyleRecord = { margin: "12px 0", fontSize: 14, lineHeight: "20px", ...(style as StyleRecord) }
  return <div className={`paragraph ${cssClass(look)}`}>{children}</div>
}
