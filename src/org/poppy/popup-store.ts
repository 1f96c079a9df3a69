import { action, actionBound, makeObservable, observableRef } from "mobx"
import type { ComponentType } from "react"
import type { PopupBox, PopupTarget } from "./popup-box"

export type PopupComponent = ComponentType<{ box: PopupBox; onClose: () => void }>

export interface PopupRecord {
  Popup: PopupComponent
  target: PopupTarget
  /** Closes this popup, but not one that has taken its place. */
  unpop(): void
}

/** The service "popups": one popup at a time, beside something on the page. Each popup decides when it closes. */
export class PopupStore {
  current: PopupRecord | null = null

  constructor() {
    makeObservable(this, { current: observableRef, unpop: actionBound })
  }

  /** Nothing shows until the answer is told where: `popups.pop(Suggestions).at(element)`. */
  pop(Popup: PopupComponent): PopupAnchor {
    return new PopupAnchor(Popup, this)
  }

  unpop(): void {
    this.current = null
  }
}

class PopupAnchor {
  constructor(
    private readonly Popup: PopupComponent,
    private readonly store: PopupStore,
  ) {
    makeObservable(this, { at: action })
  }

  /** Shows the popup there, in place of any other. */
  at(target: PopupTarget): PopupRecord {
    const { store } = this
    const record: PopupRecord = {
      Popup: this.Popup,
      target,
      unpop() {
        if (store.current === record) store.unpop()
      },
    }
    store.current = record
    return record
  }
}
