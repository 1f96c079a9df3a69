import { useState } from "react"
import { createStepSequence } from "../../../org/kit/controls/step-sequence"
import { Modal } from "../../../org/kit/layers/modal"
import { type MfaDemand, useMfaDemand } from "./mfa-demand"
import { AuthenticatorCodeStep, RecoveryCodeStep } from "./mfa-steps"

const MfaStepSequence = createStepSequence([AuthenticatorCodeStep, RecoveryCodeStep])

/** Stands beside a log-in form and asks for the second factor. After a success, its screen takes it away. */
export function MfaDialog() {
  const [demand, setDemand] = useState<MfaDemand>()
  // Opened again while it still fades out, it must begin at the first step all the same.
  const [closings, setClosings] = useState(0)
  useMfaDemand(setDemand)
  const close = () => {
    setDemand(undefined)
    setClosings(closings + 1)
  }
  return (
    <Modal open={demand !== undefined} onClose={close} dialogBoxStyles={{ width: 325 }}>
      <MfaStepSequence key={closings} onSuccess={() => demand?.onSuccess(demand.sid)} />
    </Modal>
  )
}
