/*
 * Provides the two steps of the second-factor dialog: the authenticator code first, a recovery
 * code as the way round it. Both hand a prompt, a request, the sequence's success callback and an
 * explanation of failures to the same field hook, and give the form the `submit` they get back.
 * Success in either step completes the whole sequence, so the second step is reached only through
 * the link in the first.
 */
import { HTTPError } from "../../../org/envoy"
import { StepForm } from "../../../org/kit/controls/step-form"
import type { StepProps } from "../../../org/kit/controls/step-sequence"
import { TextInput } from "../../../org/kit/controls/text-input"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { ButtonColumn, MainButton } from "./button-column"
import { setNewRecoveryCodes } from "./new-recovery-codes"
import { postLoginForm, TRY_LATER } from "./post-login-form"
import { TextLink } from "./text-link"
import { accepted, useSecretField } from "./use-secret-field"

/** Asks for the code of the user's authenticator app. `RecoveryCodeStep` must be the step after it. */
export function AuthenticatorCodeStep<S>({ next, prev, onSequenceSuccess }: StepProps<S>) {
  const theme = useTheme()
  const { inputProps, loading, submit } = useSecretField(
    "Please enter the code from your authenticator app.",
    submitAuthenticatorCode,
    onSequenceSuccess,
    explainFailure,
  )
  // The form's `next` is `submit`, while the sequence's own `next` belongs to the link. The link
  // does nothing while a code is being checked, so the step can't change under a running request.
  return (
    <StepForm
      header="Enter login code from your authenticator app"
      showBackButton={prev !== undefined}
      prev={prev}
      next={submit}
    >
      <TextInput {...inputProps} name="authenticatorCode" placeholder="code" />
      <ButtonColumn>
        <MainButton loading={loading}>Next</MainButton>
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

/** Asks for one of the codes that the user got for the day when the authenticator app is lost. */
export function RecoveryCodeStep<S>({ prev, onSequenceSuccess }: StepProps<S>) {
  const { inputProps, loading, submit } = useSecretField(
    "Please enter a recovery code.",
    submitRecoveryCode,
    onSequenceSuccess,
    explainFailure,
  )
  // The input's name is the same in both steps; the name of the posted field is set by the submit
  // functions below.
  return (
    <StepForm header="Enter recovery code" prev={prev} next={submit}>
      <p className={cssClass({ marginBottom: 20 })}>
        Please enter one of the recovery codes we showed you when you first set up MFA. You may have printed them out or
        saved them in a file.
      </p>
      <TextInput {...inputProps} name="authenticatorCode" placeholder="recovery code" />
      <ButtonColumn>
        <MainButton loading={loading}>Next</MainButton>
      </ButtonColumn>
    </StepForm>
  )
}

interface Reply {
  errors?: string[]
  /** A new list, when the code was the last one. */
  recovery_codes?: string[]
}

/**
 * The parameter's name is also the name of the posted field, so renaming it would change the
 * request.
 */
const submitAuthenticatorCode = async (mfa_code: string) =>
  accepted(await postLoginForm<Reply>("/api/auth/mfa/", { mfa_code }))

async function submitRecoveryCode(recovery_code: string) {
  const reply = accepted(await postLoginForm<Reply>("/api/auth/mfa/recovery-code/", { recovery_code }))
  // Stored before the promise resolves, so whoever awaits it finds the new codes in place. A reply
  // without a list leaves the stored ones alone.
  if (reply.recovery_codes) setNewRecoveryCodes(reply.recovery_codes)
}

/** The first step counts for some minutes only. No code helps after that. */
function explainFailure(failure: unknown): string {
  // The type is checked first, since other failures needn't have a status. A 401 means starting
  // over; a 500 or a lost connection gets the general text.
  const isTooLate = failure instanceof HTTPError && failure.status === 401
  return isTooLate ? "This took too long. Please start logging in again." : TRY_LATER
}
