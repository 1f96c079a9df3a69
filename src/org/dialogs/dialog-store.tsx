import { actionBound, makeObservable, observableRef } from "mobx"
import type { ReactNode } from "react"
import { DialogParagraph, DialogTitle, WHOLE_TITLE } from "../kit/layers/dialog-text"
import { cssClass } from "../kit/style/css-class"
import { units } from "../kit/style/units"
import { ignoreSecondClick } from "../platform/ignore-second-click"
import type { DialogOptions, Dialogs } from "../ports/dialogs"

/** What a dialog shows, with its options. A text names a UI slot. A change means a new record. */
export interface DialogRecord extends DialogOptions {
  content: ReactNode
}

/** The service "dialogs": one dialog at a time, drawn by `DialogContainer`. */
export class DialogStore implements Dialogs {
  _current: DialogRecord | null = null

  readonly Title = DialogTitle
  readonly Paragraph = DialogParagraph

  constructor() {
    makeObservable(this, { _current: observableRef, show: actionBound, hide: actionBound })
  }

  get current(): DialogRecord | null {
    return this._current
  }

  /** Replaces the dialog that is showing, which isn't told. */
  show(content: ReactNode, { roadblock, boxStyles, hideCloseButton }: DialogOptions = {}): void {
    this._current = { content, roadblock, boxStyles, hideCloseButton }
  }

  showAlert(body: ReactNode, title: ReactNode = ""): void {
    // The text stands below the close button and its hint, or beside them when it has no title.
    const place = title === "" ? { marginRight: 40 } : { marginTop: units(1.5) }
    this.show(
      <>
        {title !== "" && <DialogTitle style={WHOLE_TITLE}>{title}</DialogTitle>}
        <div className={cssClass({ ...place, fontSize: 15, lineHeight: "24px" })}>{body}</div>
      </>,
    )
  }

  hide(): void {
    if (this._current) ignoreSecondClick()
    this._current = null
  }
}
