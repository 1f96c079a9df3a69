import { makeAutoObservable, observableRef } from "mobx"
import type { Item } from "../../classes/item"

class DragUIState {
  /** The item being dragged. */
  movingItem: Item | null = null

  constructor() {
    makeAutoObservable(this, { movingItem: observableRef })
  }
}

/** What lists and boards show of a drag. */
export const dndUIState = new DragUIState()

/** The service "moving": drags of items and files. Without it nothing can be dragged. */
export interface MovingService {
  readonly happening: boolean
  readonly point: { x: number; y: number } | null
  startDesktopDragging(drag: {
    row: HTMLElement
    /** All that is dragged, in the page's order. Of a long selection only some have rows. */
    items: Item[]
    bullet: HTMLElement
    event: MouseEvent
    isSelection: boolean
    shouldDuplicate: boolean
    shouldMirror: boolean
  }): void
  cancelDragging(): void
  fileDragging(event: DragEvent): void
  finishFileDragging(files: File[]): void
  placeDropLineIfNeeded(): void
  notifyDomProjectTreeMayHaveChanged(): void
  /** Lights up a row that has just moved. */
  flashProject(row: HTMLElement): void
}

declare module "../../../metal/keys" {
  interface Services {
    moving: MovingService
    "dnd:ui:state": typeof dndUIState
  }
}
