type Listeners = { [Type in keyof WindowEventMap]?: (event: WindowEventMap[Type]) => unknown }

/** Listens for several types of events. Call the answer to stop. */
export function listen(target: EventTarget, listeners: Listeners, options?: AddEventListenerOptions): () => void {
  const all = Object.entries(listeners) as [type: string, listener: EventListener][]
  for (const [type, listener] of all) target.addEventListener(type, listener, options)
  return () => {
    for (const [type, listener] of all) target.removeEventListener(type, listener, options)
  }
}
