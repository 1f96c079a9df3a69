import { useAppState } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import type { Point } from "../core/geometry"

/** What a popup stands beside: a caret, a link, a typed trigger. */
export interface PopupTarget {
  valid(): boolean
  readonly position: Point
}

type PopupClass<P extends PopupController> = { new (): P; stateKey: string }

const instances = new Map<unknown, PopupController>()

/** The popups that belong to editing: at most one is open, and its state stands in the application state. */
export abstract class PopupController<T extends PopupTarget = PopupTarget> {
  static stateKey = ""

  readonly lock = new Lock()
  private timer: ReturnType<typeof setTimeout> | undefined

  /** Inside the popup's component: it draws again when the popup's state changes. */
  static use<P extends PopupController>(this: PopupClass<P>): P {
    useAppState()
    return instanceOf(this)
  }

  static instance<P extends PopupController>(this: PopupClass<P>): P {
    return instanceOf(this)
  }

  static opened(): boolean {
    return Boolean(getAppState().popup)
  }

  static closed(): boolean {
    return !PopupController.opened()
  }

  /** Runs before the popup shows. */
  protected beforeOpen?(): void

  get stateKey(): string {
    return (this.constructor as typeof PopupController).stateKey
  }

  opened(): boolean {
    return getAppState().popup?.key === this.stateKey
  }

  closed(): boolean {
    return !this.opened()
  }

  get target(): T {
    if (this.closed()) throw new Error("You can't access target when popup is closed")
    return getAppState().popup!.for.target as T
  }

  invalid(): boolean {
    return !this.target.valid()
  }

  visible(): boolean {
    return this.opened() && !this.invalid()
  }

  anotherPopupOpened(): boolean {
    return PopupController.opened() && this.closed()
  }

  open(place: { for: T }): boolean {
    if (!this.anotherPopupOpened()) return this.openForcefully(place)
    console.debug(
      "You tried to open a popup, but another popup is already opened.\n" +
        "If it's intentional, and you want to override another popup, use \nthe `openForcefully()` method.",
    )
    return false
  }

  openGently(place: { for: T }): boolean {
    return !this.anotherPopupOpened() && this.openForcefully(place)
  }

  openForcefully({ for: target }: { for: T }): boolean {
    this.lock.disarm()
    clearTimeout(this.timer)
    this.beforeOpen?.()
    updateState({ popup: { key: this.stateKey, for: { target } } })
    return true
  }

  /** Closes after the delay, unless the mouse or the focus is inside the popup by then. */
  requestClose(delay = 0): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      if (!this.lock.armed()) this.shutDown()
    }, delay)
  }

  shutDown(): boolean {
    if (this.closed()) return false
    this.lock.disarm()
    clearTimeout(this.timer)
    updateState({ popup: null })
    return true
  }

  get position(): [x: number, y: number] {
    return this.target.position.absolute.tuple
  }
}

/** Each popup exists once, made at its first use. */
function instanceOf<P extends PopupController>(type: PopupClass<P>): P {
  let instance = instances.get(type) as P | undefined
  if (!instance) instances.set(type, (instance = new type()))
  return instance
}

/** While armed, a requested close does nothing. */
class Lock {
  private on = false

  arm(): void {
    this.on = true
  }

  disarm(): void {
    this.on = false
  }

  armed(): boolean {
    return this.on
  }
}
