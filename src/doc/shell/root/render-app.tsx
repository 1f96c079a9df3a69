import { flushSync } from "react-dom"
import { createRoot, type Root } from "react-dom/client"
import { pageStart } from "../../../org/ports/page"
import { shell } from "../../../org/ports/shell"
import type { AppState } from "../../../org/state/app-state"
import { getAppState, shouldRenderAppState, subscribeToAppState } from "../../../org/state/store"
import { AppRoot } from "./app-root"

let root: Root | undefined
let isDrawing = false
/** What the page shows is older than the outline or the state. */
let isDue = false
let turn: Promise<void> | undefined
let deferred: number | undefined

/** Draws the whole page from the state. It is on the screen when the call returns. */
function renderApp(state: AppState): void {
  isDue = false
  if (deferred !== undefined) cancelIdleCallback(deferred)
  deferred = undefined
  root ??= createRoot(mountPoint())
  isDrawing = true
  try {
    flushSync(() => root!.render(<AppRoot appState={state} />))
  } finally {
    isDrawing = false
  }
}

/** Draws at once if anything changed. Called by whoever looks up a row. */
function drawNow(): void {
  // Rows are also looked up while the page is being drawn.
  if (isDue && !isDrawing && shouldRenderAppState()) renderApp(getAppState())
}

/**
 * Says that the outline has changed. A command may do so many times: the page is drawn once, when a row is looked up or
 * when the command has ended.
 */
export function rerenderApp(): Promise<void> {
  isDue = true
  turn ??= Promise.resolve().then(() => {
    turn = undefined
    drawNow()
  })
  return turn
}

/** Follows the application state. Changes that may wait are drawn when the page has nothing else to do. */
export function followAppState(): void {
  shell.bind({ rerenderApp, drawNow })
  pageStart.bind({ renderApp })
  subscribeToAppState((_, canWait) => {
    if (!canWait) {
      void rerenderApp()
      return
    }
    deferred ??= requestIdleCallback(
      () => {
        deferred = undefined
        isDue = true
        drawNow()
      },
      { timeout: 500 },
    )
  })
}

function mountPoint(): HTMLElement {
  const element = document.createElement("div")
  element.id = "app"
  document.body.append(element)
  return element
}
