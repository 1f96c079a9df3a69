import {
  type ChangeEvent,
  type FocusEvent,
  type FormEvent,
  type KeyboardEvent,
  useEffect,
  useRef,
  useState,
} from "react"
import { ioc } from "../../../metal/registries"
import { explainWrongAddress, setSessionToken } from "../../../org/envoy"
import { reportLog, reportWarn } from "../../../org/errors/report"
import { clearCaches } from "../../../org/host/clear-caches"
import { useFormField } from "../../../org/kit/hooks/use-form-field"
import { platformFlags } from "../../../org/platform/flags"
import { isValidEmail } from "../../../org/util/is-valid-email"
import { checkLogin } from "./login-checks"
import { demandSecondFactor } from "./mfa-demand"
import { postLoginForm, TRY_LATER } from "./post-login-form"

export const LoginFormState = { Initial: 0, Password: 1, Code: 2 } as const
export type LoginFormState = (typeof LoginFormState)[keyof typeof LoginFormState]

/** How an address logs in: the service tells. */
export type AuthType = "code" | "password"

type Errors = Partial<Record<"email" | "password" | "code" | "__all__", string[]>>

interface Reply {
  authType?: string
  errors?: Errors
  is_mfa_required?: boolean
  logged_out?: boolean
  sid?: string
}

/** First the address, then what this address logs in with. */
export function useLogin(email: string, onSuccess: (sid: string) => void, allowSignup = true, beacon?: string) {
  const [formState, setFormState] = useState<LoginFormState>(LoginFormState.Initial)
  const [isLookingUp, setLookingUp] = useState(false)
  const [isLoggingIn, setLoggingIn] = useState(false)
  const [formError, setFormError] = useState<string | null>(null)
  /** The password or code that the service last turned down for this address. */
  const [refused, setRefused] = useState<string>()
  const answers = useRef(new Map<string, AuthType | "loading">())
  const hasSubmitted = useRef(false)
  /** The beginning of a password that was typed on behind the address, before there was a field for it. */
  const typedAhead = useRef("")
  const setTypedAhead = (text: string) => {
    if (text || typedAhead.current) passwordField.setValue(text)
    typedAhead.current = text
  }

  const startOver = () => {
    setTypedAhead("")
    setFormState(LoginFormState.Initial)
    setLookingUp(false)
    setRefused(undefined)
  }
  const emailField = useFormField({ initialValue: email, validate: faultOfEmail, onChange: startOver })
  const passwordField = useFormField({ validate: value => (value ? null : "Please enter your password.") })
  const codeField = useFormField({ validate: value => (value ? null : "Please enter the verification code.") })
  const secretField = formState === LoginFormState.Code ? codeField : passwordField

  const showErrors = (errors: Errors = {}) => {
    emailField.setError(errors.email?.[0] ?? null)
    passwordField.setError(errors.password?.[0] ?? null)
    codeField.setError(errors.code?.[0] ?? null)
    setFormError(errors.__all__?.[0] ?? null)
  }
  const track = (event: string) => ioc.maybe("org:event-bus")?.track(event, { beacon })
  const ask = async (fields: Record<string, string>): Promise<Reply> => {
    const form = { ...fields, castle_client_id: "APP_ID_NOT_SET" }
    try {
      return await postLoginForm("/api/auth?client_version=23", form, beacon)
    } catch (error) {
      reportLog(error)
      return { errors: { __all__: [explainWrongAddress(error) ?? TRY_LATER] } }
    }
  }

  const askHowToLogIn = async (address: string): Promise<AuthType | Errors> => {
    const { errors, authType } = await ask({ email: address, allowSignup: String(allowSignup) })
    if (errors) return errors
    if (authType === "code" || authType === "password") return authType
    reportLog(authType ? `Unsupported auth type ${authType}` : "Missing auth type in /auth response")
    reportWarn("There was a problem logging in, please try again later")
    return { __all__: [TRY_LATER] }
  }

  const lookUp = async () => {
    const address = emailField.ref.current
    let answer: AuthType | "loading" | Errors | undefined = answers.current.get(address)
    // Also when the request is under way already: a press of the button must show.
    setLookingUp(hasSubmitted.current)
    if (answer === "loading") return
    if (!answer) {
      answers.current.set(address, "loading")
      showErrors()
      codeField.setValue("")
      setTypedAhead("")
      answer = await askHowToLogIn(address)
      if (typeof answer === "string") answers.current.set(address, answer)
      else answers.current.delete(address)
      if (emailField.ref.current !== address) return
    }
    setLookingUp(false)
    if (typeof answer === "string") setFormState(answer === "code" ? LoginFormState.Code : LoginFormState.Password)
    else showErrors(answer)
  }

  useEffect(() => {
    if (!email) return
    hasSubmitted.current = false
    emailField.setValue(email)
    startOver()
    if (emailField.isValid()) void lookUp()
  }, [email])

  const logIn = async () => {
    const address = emailField.ref.current
    const secret = secretField.ref.current
    const kind: AuthType = formState === LoginFormState.Code ? "code" : "password"
    const next = getNextRedirect()
    setLoggingIn(true)
    track(`client.auth.login-attempt.${kind}`)
    const reply = await ask({ email: address, code: "", password: "", [kind]: secret, ...(next && { next }) })
    const { sid = "", errors } = reply
    if (reply.is_mfa_required) {
      if (sid && (platformFlags.nativeIOS || platformFlags.nativeAndroid)) setSessionToken(sid)
      // The dialog for the second factor gives the focus back to what has it now.
      secretField.inputProps.ref.current?.focus()
      demandSecondFactor({ onSuccess, sid })
    } else if (reply.logged_out) {
      showErrors({ email: ["You’ve used a different email. Please log out and back in again."] })
    } else if (!errors) {
      await checkLogin(address, sid)
      track("client.auth.login-success-response")
      await clearCaches().catch(reportLog)
      // The button goes on spinning: whoever shows the form puts something else in its place.
      onSuccess(sid)
      return
    } else if (emailField.ref.current === address) {
      showErrors(errors)
      if (errors[kind]) setRefused(secret)
      secretField.inputProps.ref.current?.select()
    }
    setLoggingIn(false)
  }

  const onSubmit = (event: FormEvent) => {
    event.preventDefault()
    hasSubmitted.current = true
    setFormError(null)
    if (formState === LoginFormState.Initial) {
      track("client.auth.login-attempt.initial")
      if (emailField.isValid()) void lookUp()
    } else if (emailField.isValid() && secretField.isValid()) {
      void logIn()
    }
  }

  const onEmailBlur = ({ target }: FocusEvent) => {
    // Only the window has lost the focus. An unfinished address may be that of somebody else, who would get a code.
    if (document.activeElement === target) return
    const address = emailField.ref.current
    // Not `isValid`: it takes the focus back, and the keyboard could never leave the field.
    const fault = address ? faultOfEmail(address) : null
    if (fault || !address) emailField.setError(fault)
    else if (formState === LoginFormState.Initial && !emailField.inputProps.error) void lookUp()
  }

  /** Tab waits for the next field as Enter does: the button would lose the first letters of the password. */
  const onEmailKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== "Tab" || event.shiftKey || formState !== LoginFormState.Initial) return
    if (formError || emailField.inputProps.error || faultOfEmail(emailField.ref.current)) return
    event.preventDefault()
    event.currentTarget.form?.requestSubmit()
  }

  /** Whoever types on behind the address, without looking, means the password. It would be readable here. */
  const onEmailChange = (event: ChangeEvent<HTMLInputElement>) => {
    const { value } = event.target
    const address = emailField.ref.current
    if (isLookingUp && value.startsWith(address)) setTypedAhead(typedAhead.current + value.slice(address.length))
    else emailField.inputProps.onChange(event)
  }

  /** A code works once and for some minutes. Without this, the remembered answer would never let another be sent. */
  const sendNewCode = () => {
    answers.current.delete(emailField.ref.current)
    setRefused(undefined)
    codeField.inputProps.ref.current?.focus()
    void lookUp()
  }

  return {
    emailField,
    passwordField,
    codeField,
    submitting: isLookingUp || isLoggingIn,
    formState,
    formError,
    refused,
    onEmailKeyDown,
    onEmailChange,
    onEmailBlur,
    onSubmit,
    sendNewCode,
  }
}

function faultOfEmail(address: string): string | null {
  if (!address) return "Please enter your email."
  return isValidEmail(address) ? null : "Please enter a valid email."
}

/** Where a link that needed a log-in wanted to go. */
function getNextRedirect(): string | undefined {
  const fromAddress = new URLSearchParams(window.location.search).get("next")
  const fromCookie = /(?:^|;\s*)next_redirect=([^;]*)/.exec(document.cookie)?.[1]?.replaceAll('"', "")
  return fromAddress || fromCookie || undefined
}
