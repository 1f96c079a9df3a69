import type { PropsWithChildren, TransitionEvent } from "react"
import { cssClass } from "../../../org/kit/style/css-class"

const DURATION = "300ms"

/** A column of `FoldingRow`s. */
export function FoldingRows({ children }: PropsWithChildren) {
  return <div className={cssClass({ display: "flex", flexDirection: "column" })}>{children}</div>
}

interface Props {
  open?: boolean
  className?: string
}

/**
 * Folds away about its top edge, and the rows below move up. Nothing is measured: a row grows when an error appears in
 * it, so a height taken once would soon be wrong.
 */
export function FoldingRow({ open = true, className, children }: PropsWithChildren<Props>) {
  return (
    <div inert={!open} className={cssClass(open ? opened : closed)} onTransitionEnd={showFocused}>
      <div className={cssClass({ minWidth: 0, minHeight: 0 })}>
        <div className={className}>{children}</div>
      </div>
    </div>
  )
}

/** A field takes the focus while its row is still folded, and then opens behind a phone's keyboard. */
const showFocused = ({ currentTarget }: TransitionEvent) =>
  currentTarget.querySelector(":focus")?.scrollIntoView({ block: "center" })

const opened = {
  display: "grid",
  gridTemplateRows: "1fr",
  transformOrigin: "top",
  transition: `grid-template-rows ${DURATION}, transform ${DURATION}, opacity ${DURATION}`,
  "@media (prefers-reduced-motion: reduce)": { transition: "none" },
}

const closed = {
  ...opened,
  gridTemplateRows: "0fr",
  transform: "scale(0.5) rotateX(90deg)",
  opacity: 0,
}
