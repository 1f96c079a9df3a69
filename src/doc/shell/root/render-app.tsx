import { flushSync } from "react-dom"
import { createRoot, type Root } from "react-dom/client"
import { pageStart } from "../../../org/ports/page"
import { shell } from "../../../org/ports/shell"
import type { AppState } from "../../../org/state/app-state"
import { getAppState, shouldRenderAppState, subscribeToAppState } from "../../../org/state/store"
import type { ContentElement } from "../../screen/rows"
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
  root ??= createQuietRoot(mountPoint())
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

/** Events of a typed letter that no component listens to. */
const UNHEARD = /^(keypress|composition|textInput|selectionchange)/
const TYPING = /^(key|input)/
/** The pointer passes from one element to the next, as it also does when the page scrolls under it. */
const CROSSING = /^(mouse|pointer)(over|out)$/

/**
 * React listens on its container for every kind of event, and on the document for changes of the selection. Each one
 * makes it walk from the element up to the page. A letter fires ten, and names and notes hear those by themselves. So
 * React gets them from other fields only. What the pointer enters and leaves, React reads from the bubbling "out" events,
 * and from "over" only where the pointer comes from outside.
 */
function createQuietRoot(container: HTMLElement): Root {
  listenQuietly(container)
  listenQuietly(document)
  try {
    return createRoot(container)
  } finally {
    Reflect.deleteProperty(document, "addEventListener")
  }
}

function listenQuietly(target: HTMLElement | Document): void {
  const listen = target.addEventListener.bind(target)
  target.addEventListener = (type: string, listener: any, options?: any) => {
    if (UNHEARD.test(type)) return
    if (TYPING.test(type)) listen(type, skippingTexts(listener), options)
    else if (!CROSSING.test(type)) listen(type, listener, options)
    else if (options !== true) listen(type, type.endsWith("out") ? listener : fromOutside(target, listener))
  }
}

const skippingTexts = (listener: (event: Event) => void) => (event: Event) => {
  if (!(event.target as ContentElement).editor) listener(event)
}

const fromOutside = (container: Node, listener: (event: Event) => void) => (event: Event) => {
  if (!container.contains((event as MouseEvent).relatedTarget as Node | null)) listener(event)
}

function mountPoint(): HTMLElement {
  const element = document.createElement("div")
  element.id = "app"
  document.body.append(element)
  return element
}
