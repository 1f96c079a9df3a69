import { type FormEvent, useEffect, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { ajax } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { clearCaches } from "../../../org/host/clear-caches"
import { useFormField } from "../../../org/kit/hooks/use-form-field"
import { isValidEmail } from "../../../org/util/is-valid-email"

export const LoginFormState = { Initial: 0, Password: 1, Code: 2 } as const
export type LoginFormState = (typeof LoginFormState)[keyof typeof LoginFormState]

/** How an address logs in: the service tells. */
type AuthType = "code" | "password"

interface Reply {
  authType?: AuthType
  errors?: Partial<Record<"email" | "password" | "code" | "__all__", string[]>>
  is_mfa_required?: boolean
  logged_out?: boolean
  sid?: string
}

const TRY_LATER = "There was a problem logging in, please try again later."
const states: Record<AuthType, LoginFormState> = { password: LoginFormState.Password, code: LoginFormState.Code }

const ask = (fields: Record<string, string>, beacon?: string) =>
  ajax<Reply>("/api/auth?client_version=23", {
    method: "POST",
    body: new URLSearchParams({ ...fields, castle_client_id: "APP_ID_NOT_SET" }),
    beacon,
  })

/** First the address, then what this address logs in with. */
export function useLogin(email: string, onSuccess: (sid: string) => void, allowSignup = true, beacon?: string) {
  const [formState, setFormState] = useState<LoginFormState>(LoginFormState.Initial)
  const [submitting, setSubmitting] = useState(false)
  const [formError, setFormError] = useState<string | null>(null)
  const answers = useRef(new Map<string, AuthType | "loading">())
  const hasSubmitted = useRef(false)

  const emailField = useFormField({
    initialValue: email,
    validate: value =>
      !value ? "Please enter your email." : isValidEmail(value) ? null : "Please enter a valid email.",
    onChange: () => setFormState(LoginFormState.Initial),
  })
  const passwordField = useFormField({ validate: value => (value ? null : "Please enter your password.") })
  const codeField = useFormField({ validate: value => (value ? null : "Please enter the verification code.") })

  const showErrors = (errors: Reply["errors"] = {}) => {
    emailField.setError(errors.email?.[0] ?? null)
    passwordField.setError(errors.password?.[0] ?? null)
    codeField.setError(errors.code?.[0] ?? null)
    setFormError(errors.__all__?.[0] ?? null)
  }
  const track = (event: string) => ioc.maybe("org:event-bus")?.track(event, { beacon })

  const lookUp = async () => {
    if (!emailField.isValid()) return
    const address = emailField.ref.current
    const known = answers.current.get(address)
    if (known === "loading") return
    if (known) {
      setFormState(states[known])
      return
    }
    if (hasSubmitted.current) setSubmitting(true)
    answers.current.set(address, "loading")
    showErrors()
    codeField.setValue("")
    const fail = (reason: unknown) => {
      reportLog(reason)
      setFormError(TRY_LATER)
      answers.current.delete(address)
    }
    try {
      const { errors, authType } = await ask({ email: address, allowSignup: String(allowSignup) }, beacon)
      // The user may have changed the address meanwhile.
      const isCurrent = emailField.ref.current === address
      if (errors) {
        answers.current.delete(address)
        if (isCurrent) showErrors(errors)
      } else if (authType && authType in states) {
        answers.current.set(address, authType)
        if (isCurrent) setFormState(states[authType])
      } else {
        fail(authType ? `Unsupported auth type ${authType}` : "Missing auth type in /auth response")
      }
    } catch (error) {
      fail(error)
    }
    if (hasSubmitted.current) setSubmitting(false)
  }

  // A given address is looked up once.
  useEffect(() => {
    hasSubmitted.current = false
    if (email) void lookUp()
  }, [email])

  const logIn = async () => {
    const next = getNextRedirect()
    const withCode = formState === LoginFormState.Code
    setSubmitting(true)
    track(`client.auth.login-attempt.${withCode ? "code" : "password"}`)
    try {
      const reply = await ask(
        {
          email: emailField.ref.current,
          code: withCode ? codeField.ref.current : "",
          password: withCode ? "" : passwordField.ref.current,
          ...(next && { next }),
        },
        beacon,
      )
      if (reply.is_mfa_required) {
        document.dispatchEvent(new CustomEvent("mfaDialog", { detail: { onSuccess, sid: reply.sid } }))
      } else if (reply.logged_out) {
        showErrors({ email: ["You’ve used a different email. Please log out and back in again."] })
      } else if (reply.errors) {
        showErrors(reply.errors)
      } else {
        track("client.auth.login-success-response")
        await clearCaches()
        // The button goes on spinning: whoever shows the form puts something else in its place.
        onSuccess(reply.sid ?? "")
        return
      }
    } catch (error) {
      reportLog(error)
      setFormError(TRY_LATER)
    }
    setSubmitting(false)
  }

  const onSubmit = (event: FormEvent) => {
    event.preventDefault()
    hasSubmitted.current = true
    setFormError(null)
    if (formState === LoginFormState.Initial) {
      track("client.auth.login-attempt.initial")
      void lookUp()
      return
    }
    const second = formState === LoginFormState.Code ? codeField : passwordField
    if (emailField.isValid() && second.isValid()) void logIn()
  }
  const onEmailBlur = () => {
    if (emailField.ref.current) void lookUp()
    else emailField.setError(null)
  }
  return { emailField, passwordField, codeField, submitting, formState, formError, onEmailBlur, onSubmit }
}

/** Where a link that needed a log-in wanted to go. */
export function getNextRedirect(): string | undefined {
  const fromAddress = new URLSearchParams(window.location.search).get("next")
  const fromCookie = /(?:^|;\s*)next_redirect=([^;]*)/.exec(document.cookie)?.[1]?.replaceAll('"', "")
  return fromAddress || fromCookie || undefined
}
