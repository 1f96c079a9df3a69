/*
 * A log-in step that takes a recovery code where the authenticator's code would go. Submitting the
 * form runs `send` through `useSecretField`, which shows a failure under the field and calls
 * `onSequenceSuccess` only after `send` has resolved. A list of codes in the reply is therefore
 * already in `newRecoveryCodes` when the sequence ends.
 */
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { StepForm } from "../../../org/kit/controls/step-form"
import type { StepProps } from "../../../org/kit/controls/step-sequence"
import { TextInput } from "../../../org/kit/controls/text-input"
import { cssClass } from "../../../org/kit/style/css-class"
import { ButtonColumn } from "./button-column"
import { explainFailure, submitRecoveryCode } from "./mfa-requests"
import { setNewRecoveryCodes } from "./new-recovery-codes"
import { useSecretField } from "./use-secret-field"

/** Asks for one of the codes that the user got for the day when the authenticator app is lost. */
export function RecoveryCodeStep<S>({ prev, onSequenceSuccess }: StepProps<S>) {
  const { inputProps, loading, submit } = useSecretField(
    "Please enter a recovery code.",
    send,
    onSequenceSuccess,
    explainFailure,
  )
  return (
    <StepForm header="Enter recovery code" prev={prev} next={submit}>
      <p className={cssClass({ marginBottom: 20 })}>
        Please enter one of the recovery codes we showed you when you first set up MFA. You may have printed them out or
        saved them in a file.
      </p>
      <TextInput {...inputProps} name="authenticatorCode" placeholder="recovery code" />
      <ButtonColumn>
        <Button large type="submit" buttonStyle={ButtonStyle.Primary} loading={loading}>
          Next
        </Button>
      </ButtonColumn>
    </StepForm>
  )
}

/**
 * A failed request rejects before anything is stored. A reply without a list leaves the stored
 * codes alone, while an empty list would still replace them, as an empty array is truthy.
 */
async function send(code: string) {
  const { recovery_codes } = await submitRecoveryCode(code)
  if (recovery_codes) setNewRecoveryCodes(recovery_codes)
}
