import { type PropsWithChildren, useEffect } from "react"
import { ErrorBoundary } from "../../errors/error-boundary"

const keys = new WeakMap<object, number>()
let lastKey = 0

interface Props {
  /** The dialog, popup or message that is drawn inside. */
  record: object
  /** Takes the record off the screen once it has failed. */
  withdraw?: () => void
}

/** An error boundary of its own for each record: one that fails must not keep the next from showing. */
export function RecordBoundary({ record, withdraw, children }: PropsWithChildren<Props>) {
  if (!keys.has(record)) keys.set(record, ++lastKey)
  return (
    <ErrorBoundary key={keys.get(record)} fallback={() => <Failed withdraw={withdraw} />}>
      {children}
    </ErrorBoundary>
  )
}

function Failed({ withdraw }: { withdraw?: () => void }) {
  useEffect(() => withdraw?.(), [])
  return null
}
