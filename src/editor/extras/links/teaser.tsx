import { type FunctionComponent, useEffect } from "react"
import { Icon } from "../../../org/kit/icons/icon"
import { FocusLoan } from "../../../org/kit/layers/focus-loan"
import type { Anchor } from "../../../org/kit/primitives/floating-box"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getCurrentlyFocusedContent } from "../../content"
import type { Box } from "../../core"
import { Executors, PopupController, type PopupTarget, type Responder, Responders } from "../../signals"

/** Inside a popup's component: its target while it is open and what it stands beside is still there. */
export function useVisiblePopup<T extends PopupTarget>(popup: PopupController<T>): T | undefined {
  useAppStateSelector(state => state?.popup?.key === popup.stateKey && state)
  // Left open over a text that is gone, it would keep other popups from opening.
  useEffect(() => {
    if (popup.opened() && popup.invalid()) popup.shutDown()
  })
  return popup.visible() ? popup.target : undefined
}

/** A popup with controls of its own, in a frame with the role "dialog". Typing goes on where it was once it has closed. */
export abstract class FormPopup<T extends PopupTarget & { readonly box: Box }> extends PopupController<T> {
  private readonly loan = new FocusLoan(element => element.closest("[role=dialog]") !== null)

  protected override beforeOpen(): void {
    // It may open again for another target.
    if (this.closed()) this.loan.take()
  }

  /** The target's place on the page, as it is now. */
  get anchor(): Anchor {
    const { x, y, height } = this.target.box
    const [left, top] = [x + window.scrollX, y + window.scrollY]
    return { getBoundingClientRect: () => new DOMRect(left - window.scrollX, top - window.scrollY, 1, height) }
  }

  override shutDown(): boolean {
    if (!super.shutDown()) return false
    this.loan.end()
    ignoreSecondClick()
    // What is typed next would replace the selected text.
    if (getCurrentlyFocusedContent()) window.getSelection()?.collapseToStart()
    return true
  }

  dismiss(): boolean {
    return this.shutDown()
  }
}

/** The time that the pointer has to get from the text to the chevron. */
const CROSSING = 150

/** A chevron beside what the pointer rests on. A press on it, or Tab, opens the real popup. */
export abstract class TeaserPopup<T extends PopupTarget> extends PopupController<T> implements Responder {
  abstract readonly label: string
  /** The keys that open the real popup at the caret. */
  abstract readonly shortcut: string

  protected abstract openFor(target: T): void

  execute(): boolean {
    if (this.closed()) return false
    this.openFor(this.target)
    return true
  }

  /** Any other key closes the chevron: the user is typing, and Tab means his text, wherever the pointer rests. */
  respondToKeyDown({ shortcut }: { shortcut: string | null }): void {
    if (shortcut !== "tab") this.shutDown()
  }

  respondToMouseLeave(): void {
    if (this.opened()) this.requestClose(CROSSING)
  }

  respondToBlur(): void {
    if (this.opened() && !platformFlags.mobileLayout) this.requestClose()
  }
}

export function createTeaser<T extends PopupTarget>(popup: TeaserPopup<T>): FunctionComponent {
  return function Teaser() {
    const theme = useTheme()
    Executors.use(popup)
    Responders.use(popup)
    if (!useVisiblePopup(popup)) return null
    const [left, top] = popup.position
    const badge = {
      display: "block",
      padding: 1,
      border: `1px solid ${theme.gray3}`,
      borderRadius: "50%",
      fontSize: 9,
      color: theme.menuTextColor,
      background: theme.menuBackground,
    }
    return (
      <button
        type="button"
        tabIndex={-1}
        aria-label={popup.label}
        title={`${popup.label} (${popup.shortcut})`}
        className={cssClass(hitArea, "teaser")}
        style={{ left, top }}
        onMouseDown={event => {
          // The focus goes to the popup that opens.
          event.preventDefault()
          popup.execute()
        }}
        onMouseEnter={() => popup.lock.arm()}
        onMouseLeave={() => {
          popup.lock.disarm()
          popup.requestClose()
        }}
      >
        <Icon icon="chevron-down" pack="fas" style={badge} />
      </button>
    )
  }
}

const hitArea = {
  position: "absolute",
  zIndex: 2,
  width: 21,
  height: 21,
  padding: 4,
  border: "none",
  background: "none",
  cursor: "pointer",
  "@media print": { display: "none" },
}
