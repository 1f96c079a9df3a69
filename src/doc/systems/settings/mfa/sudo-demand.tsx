import type { PropsWithChildren, ReactNode } from "react"
import { HTTPError } from "../../../../org/envoy"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { Form } from "../../../../org/kit/controls/form"
import { TextInput } from "../../../../org/kit/controls/text-input"
import { cssClass } from "../../../../org/kit/style/css-class"
import { ServerUrl } from "../../../../org/util/server-url"
import { ButtonColumn } from "../../auth/button-column"
import { FoldingRow, FoldingRows } from "../../auth/folding-rows"
import { TextLink } from "../../auth/text-link"
import { useSecretField } from "../../auth/use-secret-field"
import { MailWhereabouts } from "../mail-whereabouts"
import { failureText, MfaCloseButton, postMfa, showMfaDialog } from "./mfa-dialogs"

/**
 * When the service failed a request because it first wants the user to confirm access, asks for that and then runs
 * `retry`. Any other failure is left to the caller: the answer is false.
 */
export function handleSudoDemand(failure: unknown, retry: () => void, onClose: () => void): boolean {
  const authType = failure instanceof HTTPError ? failure.body?.authType : undefined
  if (authType !== "code" && authType !== "password") return false
  showMfaDialog(
    <>
      {authType === "code" ? <CodeStep onSuccess={retry} /> : <PasswordStep onSuccess={retry} />}
      <MfaCloseButton onClose={onClose} />
    </>,
  )
  return true
}

function CodeStep({ onSuccess }: { onSuccess: () => void }) {
  const send = (code: string) => postMfa("/api/auth/sudo/", { code })
  const field = useSecretField("Please enter the code.", send, onSuccess, failureText)
  return (
    <ConfirmAccess
      {...field}
      buttonText="Confirm code"
      text={
        <>
          We sent a one-time verification code to your email.
          <br />
          Please type or paste the code below.
          <MailWhereabouts />
        </>
      }
    >
      <TextInput {...field.inputProps} name="code" placeholder="Code" inputMode="numeric" />
    </ConfirmAccess>
  )
}

function PasswordStep({ onSuccess }: { onSuccess: () => void }) {
  const send = (password: string) => postMfa("/api/auth/sudo/", { password })
  const field = useSecretField("Please enter your password.", send, onSuccess, failureText)
  return (
    <ConfirmAccess
      {...field}
      buttonText="Confirm password"
      text="Please enter your password"
      footer={
        <TextLink
          href={ServerUrl.expand("/accounts/password_reset/")}
          target="_blank"
          rel="noopener"
          style={{ marginTop: 16 }}
        >
          Forgot your password?
        </TextLink>
      }
    >
      <TextInput
        {...field.inputProps}
        type="password"
        name="password"
        placeholder="Password"
        autoComplete="current-password"
      />
    </ConfirmAccess>
  )
}

interface Props {
  text: ReactNode
  buttonText: string
  footer?: ReactNode
  loading: boolean
  submit(): void
}

function ConfirmAccess({ text, buttonText, footer, loading, submit, children }: PropsWithChildren<Props>) {
  return (
    <Form
      className={cssClass({ textAlign: "center", fontSize: 15, lineHeight: "20px" })}
      onSubmit={event => {
        event.preventDefault()
        submit()
      }}
    >
      <h1 className={cssClass({ margin: "0 0 32px", fontSize: 20 })}>Confirm Access</h1>
      <FoldingRows>
        <FoldingRow className={cssClass({ marginBottom: 16 })}>{text}</FoldingRow>
        <FoldingRow>{children}</FoldingRow>
        <FoldingRow>
          <ButtonColumn>
            <Button large type="submit" buttonStyle={ButtonStyle.Primary} loading={loading}>
              {buttonText}
            </Button>
            {footer}
          </ButtonColumn>
        </FoldingRow>
      </FoldingRows>
    </Form>
  )
}
