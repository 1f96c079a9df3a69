/*
 * Shows the log-in step that takes an authenticator code, with a way round it for users who can't
 * get one. The secret field's hook holds the input, the loading state and the submission, and the
 * form and its button are wired to these. A successful code ends the whole sequence through
 * `onSequenceSuccess`.
 */
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { StepForm } from "../../../org/kit/controls/step-form"
import type { StepProps } from "../../../org/kit/controls/step-sequence"
import { TextInput } from "../../../org/kit/controls/text-input"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { ButtonColumn } from "./button-column"
import { explainFailure, submitAuthenticatorCode } from "./mfa-requests"
import { TextLink } from "./text-link"
import { useSecretField } from "./use-secret-field"

/** Asks for the code of the user's authenticator app. `RecoveryCodeStep` must be the step after it. */
export function AuthenticatorCodeStep<S>({ next, prev, onSequenceSuccess }: StepProps<S>) {
  const theme = useTheme()
  const { inputProps, loading, submit } = useSecretField(
    "Please enter the code from your authenticator app.",
    submitAuthenticatorCode,
    onSequenceSuccess,
    explainFailure,
  )
  // The form's `next` is `submit`, not the sequence's `next`: that one belongs to the link, which
  // leads to the recovery code. While a code is being checked the link has no handler, so the step
  // can't change under a running request.
  return (
    <StepForm
      header="Enter login code from your authenticator app"
      showBackButton={prev !== undefined}
      prev={prev}
      next={submit}
    >
      <TextInput {...inputProps} name="authenticatorCode" placeholder="code" />
      <ButtonColumn>
        <Button large type="submit" buttonStyle={ButtonStyle.Primary} loading={loading}>
          Next
        </Button>
        <p className={cssClass({ margin: "24px 0 4px", fontWeight: "bold" })}>Having trouble logging in?</p>
        <p>
          <TextLink style={{ color: theme.gray3, textDecoration: "underline" }} onClick={loading ? undefined : next}>
            Use a recovery code
          </TextLink>
        </p>
      </ButtonColumn>
    </StepForm>
  )
}
