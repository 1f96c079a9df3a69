import type { ReactNode } from "react"
import { flushSync } from "react-dom"
import { createRoot } from "react-dom/client"
import { onTestFinished } from "vitest"

/** Puts components into the page for the time of one test. */
export function render(content: ReactNode) {
  const container = document.createElement("div")
  document.body.append(container)
  const root = createRoot(container)
  const show = (content: ReactNode) => flushSync(() => root.render(content))
  onTestFinished(() => {
    flushSync(() => root.unmount())
    container.remove()
  })
  show(content)
  return { container, show }
}

/** Resolves after so many milliseconds. */
export const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))
