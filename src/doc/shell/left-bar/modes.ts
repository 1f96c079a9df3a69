import { platformFlags } from "../../../org/platform/flags"
import { LeftBarMode } from "../../../org/state/app-state"
import { getAppState, updateState } from "../../../org/state/store"

/** In seconds. */
export const LEFT_BAR_DRAWER_TRANSITION_TIME = 0.25
export const LEFT_BAR_DRAWER_TRANSITION = `left ${LEFT_BAR_DRAWER_TRANSITION_TIME}s, bottom ${LEFT_BAR_DRAWER_TRANSITION_TIME}s`
export const LEAST_WIDTH = 160
/** What the widest bar leaves of the window: its edge must stay within reach. */
const LEAST_BESIDE = 48
/** The same for a bar that pushes the page aside: the header needs so much for its menu. */
const LEAST_PAGE = 240
/** The pointer has this long to get from the toggle button into the drawer. */
const CLOSE_DELAY = 200

let isPointerInside = false
let pendingClose: ReturnType<typeof setTimeout> | undefined

const mode = () => getAppState().leftBarMode

const isDocked = () => !platformFlags.mobileLayout && mode() === LeftBarMode.AlwaysOpen

export function usableWidth(width: number): number {
  const beside = isDocked() ? LEAST_PAGE : LEAST_BESIDE
  return Math.max(LEAST_WIDTH, Math.min(width, window.innerWidth - beside))
}

export const offset = (): number => (isDocked() ? usableWidth(getAppState().leftBarWidth) : 0)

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
