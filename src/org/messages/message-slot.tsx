import type { ReactNode } from "react"
import { RecordBoundary } from "../kit/primitives/record-boundary"
import { cancelSpentControl, ShowHideTransition } from "../kit/primitives/show-hide-transition"
import { useAppStateSelector } from "../state/react-bindings"
import { getAppState, isAppStateInitialized, updateState } from "../state/store"

/** Draws a message. It is told whether to look shown. */
export type RenderMessage = (shown: boolean) => ReactNode

/** How long a message stays when nobody says otherwise, in milliseconds. */
const FIVE_MINUTES = 300_000

/** One place on the screen for one message, kept in two fields of the state. */
export class MessageSlot<T> {
  hideTimeout: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly typeName: "messageType" | "noticeMessageType",
    readonly componentName: "messageComponent" | "noticeMessageComponent",
  ) {}

  /** The component that draws the slot. The root layout renders it. */
  readonly Message = () => {
    const render = useAppStateSelector(state => state?.[this.componentName] ?? null)
    return (
      // A screen reader reads what comes into a region that it knows already.
      <div role="status">
        <ShowHideTransition visible={render !== null}>
          {(shown, leaving) =>
            render && (
              <RecordBoundary record={render} withdraw={() => this.hide()}>
                <Drawn render={render} shown={shown} leaving={leaving} />
              </RecordBoundary>
            )
          }
        </ShowHideTransition>
      </div>
    )
  }

  /** Takes the place of the current message. A time of 0 or less never hides it. */
  showComponent(type: T | null, render: RenderMessage, hideAfterMs = FIVE_MINUTES): void {
    if (this.isShowing()) this.hide()
    if (hideAfterMs > 0) this.hideTimeout = setTimeout(() => this.hide(), hideAfterMs)
    updateState({ [this.typeName]: type, [this.componentName]: render })
  }

  hide(): void {
    clearTimeout(this.hideTimeout)
    this.hideTimeout = undefined
    updateState({ [this.typeName]: null, [this.componentName]: null })
  }

  isShowing(): boolean {
    return isAppStateInitialized() && getAppState()[this.componentName] !== null
  }

  isCurrentMessage(type: T | null): boolean {
    return isAppStateInitialized() && getAppState()[this.typeName] === type
  }
}

/** A component, so that the boundary catches a message that can't be drawn. */
function Drawn({ render, shown, leaving }: { render: RenderMessage; shown: boolean; leaving: boolean }) {
  return <div onClickCapture={leaving ? cancelSpentControl : undefined}>{render(shown)}</div>
}
