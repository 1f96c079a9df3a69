import { platformFlags } from "../../../org/platform/flags"
import { LeftBarMode } from "../../../org/state/app-state"
import { getAppState, updateState } from "../../../org/state/store"

/** In seconds. */
export const LEFT_BAR_DRAWER_TRANSITION_TIME = 0.25
export const LEFT_BAR_DRAWER_TRANSITION = `left ${LEFT_BAR_DRAWER_TRANSITION_TIME}s, bottom ${LEFT_BAR_DRAWER_TRANSITION_TIME}s`
export const LEAST_WIDTH = 160
/** What the widest bar leaves of the window: its edge must stay within reach. */
const LEAST_BESIDE = 48
/** The pointer has this long to get from the toggle button into the drawer. */
const CLOSE_DELAY = 200

let isPointerInside = false
let pendingClose: ReturnType<typeof setTimeout> | undefined

const mode = () => getAppState().leftBarMode

export const usableWidth = (width: number) => Math.max(LEAST_WIDTH, Math.min(width, window.innerWidth - LEAST_BESIDE))

export function offset(): number {
  return !platformFlags.mobileLayout && mode() === LeftBarMode.AlwaysOpen ? usableWidth(getAppState().leftBarWidth) : 0
}

/** A bar that slides away under a resting pointer hears only later that it was left. */
export const hovered = (): boolean => isPointerInside && mode() !== LeftBarMode.DrawerClosed

export function unhover(): void {
  isPointerInside = false
}

/** For changes that are kept outside the application state. */
export function rerender(): void {
  updateState({ leftBarVersion: getAppState().leftBarVersion + 1 })
}

export function togglePinned(): void {
  updateState({ leftBarMode: mode() === LeftBarMode.AlwaysOpen ? LeftBarMode.DrawerClosed : LeftBarMode.AlwaysOpen })
}

/** On a touch screen the bar covers the page that was just chosen. */
export function closeOnTouchLayout(): void {
  if (platformFlags.mobileLayout && mode() !== LeftBarMode.DrawerClosed)
    updateState({ leftBarMode: LeftBarMode.DrawerClosed })
}

export function enterToggle(): void {
  clearTimeout(pendingClose)
  if (mode() === LeftBarMode.DrawerClosed) updateState({ leftBarMode: LeftBarMode.DrawerOpen })
}

export function leaveToggle(): void {
  clearTimeout(pendingClose)
  pendingClose = setTimeout(() => hovered() || closeDrawer(), CLOSE_DELAY)
}

export function enterBar(): void {
  isPointerInside = true
  rerender()
}

export function leaveBar(): void {
  unhover()
  closeDrawer()
  rerender()
}

function closeDrawer() {
  if (mode() === LeftBarMode.DrawerOpen) updateState({ leftBarMode: LeftBarMode.DrawerClosed })
}
