import { useEffect } from "react"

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
  useEffect(() => {
    const hear = ({ detail }: CustomEvent<MfaDemand>) => answer(detail)
    document.addEventListener("mfaDialog", hear)
    return () => document.removeEventListener("mfaDialog", hear)
  })
}
