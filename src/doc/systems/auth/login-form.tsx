import { useEffect, useState } from "react"
import { requestPipeline } from "../../../org/envoy"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { InputError, TextInput } from "../../../org/kit/controls/text-input"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { useTheme } from "../../../org/kit/style/theme-context"
import { shortestPassword } from "../../../org/util/shortest-password"
import { FoldingRow, FoldingRows } from "./folding-rows"
import { ForgottenPasswordLink, TextLink } from "./text-link"
import { LoginFormState, useLogin } from "./use-login"

interface Props {
  /** An address to start with. It is looked up at once. */
  email?: string
  /** Only this address will do. */
  isEmailFixed?: boolean
  /** Whether an unknown address may open an account. */
  allowSignup?: boolean
  /** The user has come to open an account, so a password would be a new one. */
  isSignup?: boolean
  onSuccess(sid: string): void
  onEmailChange?(email: string): void
  buttonLabel?: string
  /** Names where the form is shown. */
  beacon?: string
  style?: StyleRecord
}

/** Logs in or signs up by e-mail address. */
export function LoginForm(props: Props) {
  const { email = "", allowSignup = true, isSignup = false, buttonLabel = "Get started" } = props
  const theme = useTheme()
  const form = useLogin(email, props.onSuccess, allowSignup, props.beacon)
  const { formState, refused, emailField } = form
  const asksForCode = formState === LoginFormState.Code
  const asksForPassword = formState === LoginFormState.Password
  // A password that is long enough is refused only when the address has an account already.
  const isNewPassword = isSignup && (refused?.length ?? 0) < shortestPassword
  // The field stays in its row while that folds away.
  const [lastAsked, setLastAsked] = useState(formState)
  if (formState !== LoginFormState.Initial && formState !== lastAsked) setLastAsked(formState)

  useEffect(() => requestPipeline.config.captcha.preload(), [])
  useEffect(() => props.onEmailChange?.(emailField.inputProps.value), [emailField.inputProps.value])

  const note = cssClass({ ...row, color: theme.gray3, lineHeight: "20px" })
  return (
    <form method="post" noValidate onSubmit={form.onSubmit} className={cssClass({ ...look, ...props.style })}>
      <TextInput
        {...emailField.inputProps}
        large
        autoFocus
        readOnly={props.isEmailFixed}
        name="email"
        placeholder="Email"
        inputMode="email"
        autoComplete="email"
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        onKeyDown={form.onEmailKeyDown}
        onChange={form.onEmailChange}
        onBlur={form.onEmailBlur}
      />
      <FoldingRows>
        <FoldingRow open={asksForCode} className={note}>
          We sent a one-time verification code to your email.
          <br />
          Please type or paste the code below.
        </FoldingRow>
        {isSignup && (
          <FoldingRow open={asksForPassword && isNewPassword} className={note}>
            Choose a password of {shortestPassword} or more characters.
          </FoldingRow>
        )}
        <FoldingRow open={asksForCode || asksForPassword} className={cssClass(row)}>
          {lastAsked === LoginFormState.Code && (
            <TextInput
              {...form.codeField.inputProps}
              large
              autoFocus={asksForCode}
              name="code"
              placeholder="Code"
              autoComplete="off"
            />
          )}
          {lastAsked === LoginFormState.Password && (
            <TextInput
              {...form.passwordField.inputProps}
              large
              autoFocus={asksForPassword}
              type="password"
              name="password"
              placeholder="Password"
              autoComplete={isNewPassword ? "new-password" : "current-password"}
            />
          )}
        </FoldingRow>
        <FoldingRow className={cssClass(row)}>
          <Button
            large
            type="submit"
            buttonStyle={ButtonStyle.Primary}
            loading={form.submitting}
            style={{ width: "100%" }}
            // Leaving the address field unfolds a row or an error, which would move the button from under the mouse.
            onMouseDown={keepFocus}
          >
            {buttonLabel}
          </Button>
          {form.formError && <InputError error={form.formError} />}
        </FoldingRow>
        <FoldingRow open={asksForPassword && !isNewPassword} className={cssClass(row)}>
          <ForgottenPasswordLink />
        </FoldingRow>
        <FoldingRow open={asksForCode && refused !== undefined} className={cssClass(row)}>
          <TextLink onClick={form.sendNewCode}>Send a new code</TextLink>
        </FoldingRow>
      </FoldingRows>
    </form>
  )
}

const look = {
  textAlign: "center",
  textWrap: "balance",
  fontFamily: SYSTEM_FONT.fontFamily,
  fontSize: SYSTEM_FONT.uiFontSize,
}
const row = { paddingTop: 12 }
