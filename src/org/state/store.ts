import { ioc } from "../../metal/registries"
import { reportLog } from "../errors/report"
import { platformFlags } from "../platform/flags"
import { pageGlobals } from "../platform/page-globals"
import {
  type AppState,
  type FeatureDescription,
  LeftBarMode,
  SearchIndexInitializationState,
  SyncState,
  type UserRecord,
} from "./app-state"

/** What the state is made of: the part of the service's start-up reply that tells about the user. */
export interface AppStateData {
  user?: UserRecord
  features?: FeatureDescription[]
  settings?: Record<string, any>
  globals?: [name: string, value: any][]
  team?: Record<string, unknown>
  projectTreeData?: { clientId?: string }
}

type Listener = (state: AppState, deferred: boolean) => void

/** These fields outlive the page. */
const persisted = ["leftBarMode", "leftBarSectionExpansions", "leftBarWidth", "desktopAppAlwaysOnTop"] as const

let current: AppState | undefined
let listeners: Listener[] = []
const noteListeners = new Set<() => void>()
let openBatches = 0
let renderingWaits = false

export function isAppStateInitialized(): boolean {
  return current !== undefined
}

export function getAppState(): AppState {
  if (!current) throw new Error("Attempted to read from state before initialization")
  return current
}

/** Replaces the given fields and tells every subscriber. Before the state exists this does nothing. */
export function updateState(partial: Partial<AppState>): AppState | undefined {
  return merge(partial, false)
}

/** The same change at once, but drawing it may wait. */
export async function updateStateAsync(partial: Partial<AppState>): Promise<AppState | undefined> {
  return merge(partial, true)
}

export type NotedField = "mostRecentlyFocusedItem" | "undoRedo" | "syncState"

/**
 * For what changes with many keys and shows in an open menu at most. The record stays the same, so nothing is drawn for it
 * but what asks for it by `useNotedState`.
 */
export function noteInState(partial: Partial<Pick<AppState, NotedField>>): void {
  if (!current) return
  Object.assign(current, partial)
  for (const listener of noteListeners) listener()
}

export function subscribeToNotes(listener: () => void): () => void {
  noteListeners.add(listener)
  return () => noteListeners.delete(listener)
}

/**
 * Runs an action whose changes belong together and tells the subscribers once more at its end. With `deferRendering`
 * the page is drawn only then. A failing action is reported here and reaches nobody else.
 */
export async function batchStateUpdates(action: () => unknown, deferRendering = false): Promise<void> {
  if (openBatches > 0) {
    console.debug(
      "there is a batched state update in progress, the updateState will be called after all the batched actions run",
    )
    // A nested batch may end the waiting, but not begin it.
    renderingWaits = renderingWaits && deferRendering
  } else {
    renderingWaits = deferRendering
  }
  openBatches += 1
  try {
    await action()
  } catch (error) {
    console.error(error)
    reportLog(error)
  } finally {
    openBatches -= 1
    if (openBatches === 0) {
      renderingWaits = false
      updateState({})
    }
  }
}

/** False while a batch holds rendering back. The root render asks this. */
export function shouldRenderAppState(): boolean {
  return !renderingWaits
}

/** Calls the listener after every change. The answer takes it back. */
export function subscribeToAppState(listener: Listener): () => void {
  listeners = [...listeners, listener]
  return () => {
    listeners = listeners.filter(other => other !== listener)
  }
}

/** Calls back after the first change, then whenever the selected value differs from the last one handed over. */
export function watchAppState<T>(selector: (state: AppState) => T, callback: (value: T) => void): () => void {
  let last: { value: T } | undefined
  return subscribeToAppState(state => {
    const value = selector(state)
    if (last && Object.is(last.value, value)) return
    last = { value }
    callback(value)
  })
}

/** Makes the state from the start-up data. Subscribers hear of it with the first change. */
export function initializeAppState(data: AppStateData): AppState {
  current = {
    user: userOf(data),
    features: data.features ?? [],
    settings: { ...data.settings, features: data.settings?.features ?? {} },
    currentItem: null,
    mostRecentlyFocusedItem: null,
    searchQuery: "",
    searchQueryId: 0,
    searchFocused: false,
    undoRedo: [false, false],
    syncState: SyncState.Synced,
    showCompleted: true,
    messageType: null,
    messageComponent: null,
    noticeMessageType: null,
    noticeMessageComponent: null,
    tagAutocomplete: null,
    dateHelperPopover: null,
    dateAutocompleteValue: null,
    lastViewedTimestamps: {},
    isOffline: false,
    refusal: "",
    messageHeight: 0,
    mobileKeyboardShowingFor: null,
    print: false,
    pasting: false,
    showGrids: false,
    desktopUpdateAvailable: false,
    leftBarVersion: 0,
    leftBarWidth: 296,
    leftBarMode: LeftBarMode.DrawerClosed,
    leftBarSectionExpansions: {},
    sheet: null,
    canNavigateBackward: false,
    canNavigateForward: false,
    desktopAppAlwaysOnTop: false,
    searchIndexInitializationState: SearchIndexInitializationState.NotStarted,
    ...keptFields(),
  }
  return current
}

/** Forgets the state. Only tests start a second page in one program. */
export function resetAppState(): void {
  current = undefined
  listeners = []
  openBatches = 0
  renderingWaits = false
}

function merge(partial: Partial<AppState>, deferred: boolean): AppState | undefined {
  if (!current) return undefined
  const state = { ...current, ...partial }
  current = state
  for (const listener of listeners) listener(state, deferred)
  for (const field of persisted) {
    if (field in partial) ioc.maybe("storage")?.write(keyOf(field), JSON.stringify(partial[field]))
  }
  return state
}

function keptFields(): Partial<AppState> {
  const kept: Record<string, unknown> = {}
  for (const field of persisted) {
    const text = ioc.maybe("storage")?.read(keyOf(field))
    if (!text) continue
    try {
      kept[field] = JSON.parse(text)
    } catch (error) {
      reportLog(error)
    }
  }
  if (platformFlags.mobileLayout || (globalThis.innerWidth ?? 800) < 800 || pageGlobals.DEMO_MODE) {
    kept.leftBarMode = LeftBarMode.DrawerClosed
  }
  return kept
}

function keyOf(field: string): string {
  return `stateStorage::${field}`
}

function userOf(data: AppStateData): UserRecord {
  if (data.user) return { ...data.user, clientId: data.projectTreeData?.clientId }
  const globals = new Map(data.globals)
  return {
    id: Number.parseInt(globals.get("USER_ID"), 10) || -1,
    email: data.settings?.email,
    firstName: "",
    lastName: "",
    emailVerified: true,
    team: data.team,
    hasPassword: false,
  }
}
