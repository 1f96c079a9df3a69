import type { PropsWithChildren, ReactNode } from "react"
import { ErrorBoundary } from "../../errors/error-boundary"

const keys = new WeakMap<object, number>()
let lastKey = 0

interface Props {
  /** The dialog or popup that is drawn inside. */
  record: object
  fallback?: () => ReactNode
}

/** An error boundary of its own for each record: one that fails must not keep the next from showing. */
export function RecordBoundary({ record, fallback, children }: PropsWithChildren<Props>) {
  if (!keys.has(record)) keys.set(record, ++lastKey)
  return (
    <ErrorBoundary key={keys.get(record)} fallback={fallback}>
      {children}
    </ErrorBoundary>
  )
}
