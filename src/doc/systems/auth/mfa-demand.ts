import { useEffect, useRef } from "react"

/** A log-in that is right so far and waits for its second factor. */
export interface MfaDemand {
  /** Finishes the log-in. */
  onSuccess(sid: string): void
  /** The pending session. */
  sid: string
}

declare global {
  interface DocumentEventMap {
    mfaDialog: CustomEvent<MfaDemand>
  }
}

export function demandSecondFactor(detail: MfaDemand): void {
  document.dispatchEvent(new CustomEvent("mfaDialog", { detail }))
}

/** Hears every demand while the component is shown. */
export function useMfaDemand(answer: (demand: MfaDemand) => void): void {
  const latest = useRef(answer)
  latest.current = answer
  useEffect(() => {
    const hear = ({ detail }: CustomEvent<MfaDemand>) => latest.current(detail)
    document.addEventListener("mfaDialog", hear)
    return () => document.removeEventListener("mfaDialog", hear)
  }, [])
}
