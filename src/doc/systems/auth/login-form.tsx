import { useEffect } from "react"
import { requestPipeline } from "../../../org/envoy"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { TextInput } from "../../../org/kit/controls/text-input"
import { COLOR_RED_DARK } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { useTheme } from "../../../org/kit/style/theme-context"
import { ServerUrl } from "../../../org/util/server-url"
import { LoginFormState, useLogin } from "./use-login"

interface Props {
  email?: string
  /** Whether an unknown address may open an account. */
  allowSignup?: boolean
  /** The password is a new one. */
  isSignup?: boolean
  onSuccess(sid: string): void
  buttonLabel?: string
  /** Names where the form is shown. */
  beacon?: string
  style?: StyleRecord
}

/** Logs in or signs up by e-mail address. */
export function LoginForm(props: Props) {
  const {
    email = "",
    allowSignup = true,
    isSignup = false,
    onSuccess,
    buttonLabel = "Get started",
    beacon,
    style,
  } = props
  const theme = useTheme()
  const form = useLogin(email, onSuccess, allowSignup, beacon)
  const { formState } = form
  useEffect(() => requestPipeline.config.captcha.preload(), [])
  return (
    <form
      noValidate
      onSubmit={form.onSubmit}
      className={cssClass({
        display: "flex",
        flexDirection: "column",
        gap: 12,
        textAlign: "center",
        fontFamily: SYSTEM_FONT.fontFamily,
        fontSize: SYSTEM_FONT.uiFontSize,
        ...style,
      })}
    >
      <TextInput
        {...form.emailField.inputProps}
        large
        autoFocus
        type="text"
        name="email"
        placeholder="Email"
        inputMode="email"
        autoComplete="email"
        autoCorrect="off"
        autoCapitalize="off"
        onBlur={form.onEmailBlur}
      />
      {formState === LoginFormState.Code && (
        <>
          <div className={cssClass({ color: theme.gray3, lineHeight: "20px" })}>
            We sent a one-time verification code to your email.
            <br />
            Please type or paste the code below.
          </div>
          <TextInput {...form.codeField.inputProps} large autoFocus name="code" placeholder="Code" autoComplete="off" />
        </>
      )}
      {formState === LoginFormState.Password && (
        <TextInput
          {...form.passwordField.inputProps}
          large
          autoFocus
          type="password"
          name="password"
          placeholder="Password"
          autoComplete={isSignup ? "new-password" : "current-password"}
        />
      )}
      <Button
        large
        type="submit"
        buttonStyle={ButtonStyle.Primary}
        loading={form.submitting}
        disabled={form.submitting}
      >
        {buttonLabel}
      </Button>
      {form.formError && (
        <div role="alert" className={cssClass({ color: COLOR_RED_DARK })}>
          {form.formError}
        </div>
      )}
      {formState === LoginFormState.Password && !isSignup && (
        <a
          className={cssClass({ color: theme.accent, cursor: "pointer", textDecoration: "none" })}
          href={ServerUrl.expand("/accounts/password_reset/")}
          target="_blank"
          rel="noopener"
        >
          Forgot your password?
        </a>
      )}
    </form>
  )
}
