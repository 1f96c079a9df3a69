/*
 * Lays out a dialog step as a back link, a heading and the fields, all inside one form. Submitting
 * calls `next`; the link calls `prev`. The link has no `href`, so it needs its own tab stop and
 * `clickByKey` to work from the keyboard.
 */
import type { PropsWithChildren, ReactNode } from "react"
import { Icon } from "../icons/icon"
import { COLOR_GRAY_3 } from "../style/colors"
import { cssClass, important } from "../style/css-class"
import { focusRing } from "../style/focus-ring"
import { units } from "../style/units"
import { clickByKey } from "./click-by-key"
import { Form } from "./form"

interface Props {
  /**
   * False hides the link but keeps its space, so the heading stays at the same height from step to
   * step.
   */
  showBackButton?: boolean
  prev?: () => void
  next?: () => void
  header?: ReactNode
}

/** One step of a dialog: Enter in a field, or a submit button, goes on to the next. */
export function StepForm({ showBackButton = true, prev, next, header, children }: PropsWithChildren<Props>) {
  return (
    <Form
      className={cssClass({ "div,p": { fontSize: 15, lineHeight: "18px" } })}
      onSubmit={event => {
        // Without this the browser would post the form and load a new page, losing the dialog.
        event.preventDefault()
        next?.()
      }}
    >
      <div className={cssClass({ marginBottom: units(2.5) })}>
        <a
          role="button"
          tabIndex={0}
          onClick={() => prev?.()}
          onKeyDown={clickByKey}
          className={cssClass({
            color: COLOR_GRAY_3,
            cursor: "pointer",
            visibility: showBackButton ? null : "hidden",
            ...focusRing,
          })}
        >
          <Icon icon="chevron-left" style={{ marginRight: units(0.5) }} /> back
        </a>
      </div>
      <h1
        className={cssClass({
          marginTop: 0,
          marginBottom: units(3),
          fontSize: important("18px"),
          lineHeight: important("normal"),
        })}
      >
        {header}
      </h1>
      {children}
    </Form>
  )
}
