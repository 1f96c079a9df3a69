import { actionBound, makeObservable, observableRef } from "mobx"
import type { ReactNode } from "react"

export type WindowPoint = [x: number, y: number]

/** The page's one tooltip that a feature places itself. */
export class PositionableTooltip {
  content: ReactNode = ""
  /** Where its top left corner stands. None: no tooltip shows. */
  position: WindowPoint | undefined = undefined

  constructor() {
    makeObservable(this, { content: observableRef, position: observableRef, show: actionBound, hide: actionBound })
  }

  show(content: ReactNode, position: WindowPoint): void {
    this.content = content
    this.position = position
  }

  hide(): void {
    this.content = ""
    this.position = undefined
  }
}
