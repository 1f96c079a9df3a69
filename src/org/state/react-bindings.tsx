import { createContext, type PropsWithChildren, useContext, useEffect, useRef, useSyncExternalStore } from "react"
import type { AppState } from "./app-state"
import { getAppState, type NotedField, subscribeToNotes } from "./store"

/** The record that the page was last drawn from, and the components that show a part of it. */
class DrawnState {
  readonly listeners = new Set<() => void>()

  constructor(public state: AppState | null) {}

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
}

const AppStateContext = createContext(new DrawnState(null))

/** Hands the record of the present drawing to the components below. */
export function AppStateProvider({ state, children }: PropsWithChildren<{ state: AppState | null }>) {
  const drawn = (useRef<DrawnState>(null).current ??= new DrawnState(state))
  // Components that this drawing reaches already read the new record; the others are told once it is on the page.
  drawn.state = state
  // After every drawing, since a selector may also read the outline, which changes without a new record. Not in a
  // layout effect: React wouldn't know yet what the selectors have answered, and would run each of them a second time.
  useEffect(() => {
    for (const listener of [...drawn.listeners]) listener()
  })
  return <AppStateContext value={drawn}>{children}</AppStateContext>
}

/** The whole record: the component is drawn again with every change. */
export function useAppState(): AppState {
  const state = useAppStateSelector(state => state)
  if (!state) throw new Error("Attempted to useAppState before initialization")
  return state
}

/** A slice of the state or the outline. The component is drawn again only when another value is selected. */
export function useAppStateSelector<T>(selector: (state: AppState | null) => T): T {
  const drawn = useContext(AppStateContext)
  return useSyncExternalStore(drawn.subscribe, () => selector(drawn.state))
}

/** A field that changes without a drawing of the page (see `noteInState`). */
export function useNotedState<F extends NotedField>(field: F): AppState[F] {
  return useSyncExternalStore(subscribeToNotes, () => getAppState()[field])
}
