/*
 * Gets a refused request through by asking for one more proof of who is at the keyboard. The kind
 * of proof named in the failure picks an entry of `proofs`, which holds the wording and field
 * props for the one form that both kinds share. What is typed goes to the sudo address, and
 * `onSuccess` carries the caller's `retry` from there.
 */
import type { ReactNode } from "react"
import { HTTPError } from "../../../../org/envoy"
import { Form } from "../../../../org/kit/controls/form"
import { TextInput, type TextInputProps } from "../../../../org/kit/controls/text-input"
import { cssClass } from "../../../../org/kit/style/css-class"
import { ButtonColumn, MainButton } from "../../auth/button-column"
import { FoldingRow, FoldingRows } from "../../auth/folding-rows"
import { ForgottenPasswordLink } from "../../auth/text-link"
import type { AuthType } from "../../auth/use-login"
import { useSecretField } from "../../auth/use-secret-field"
import { MailWhereabouts } from "../mail-whereabouts"
import { failureText, MfaCloseButton, postMfa, showMfaDialog } from "./mfa-dialogs"

/**
 * When the service failed a request because it first wants the user to confirm access, asks for that and then runs
 * `retry`. Any other failure is left to the caller: the answer is false.
 */
export function handleSudoDemand(failure: unknown, retry: () => void, onClose: () => void): boolean {
  const authType: AuthType | undefined = failure instanceof HTTPError ? failure.body?.authType : undefined
  // The type annotation above checks nothing at run time. A kind other than these two has no entry
  // in `proofs`, so it must be turned away here.
  if (authType !== "code" && authType !== "password") return false
  showMfaDialog(
    <>
      <ConfirmAccess name={authType} {...proofs[authType]} onSuccess={retry} />
      <MfaCloseButton onClose={onClose} />
    </>,
  )
  // True says only that the dialog has taken over. It is returned before the user has typed, and
  // `retry` may never run if the dialog is closed.
  return true
}

interface Proof {
  text: ReactNode
  whenEmpty: string
  field: TextInputProps
  footer?: ReactNode
}

const proofs: Record<AuthType, Proof> = {
  code: {
    text: (
      <>
        We sent a one-time verification code to your email.
        <br />
        Please type or paste the code below.
        <MailWhereabouts />
      </>
    ),
    whenEmpty: "Please enter the code.",
    field: { placeholder: "Code", inputMode: "numeric" },
  },
  password: {
    text: "Please enter your password",
    whenEmpty: "Please enter your password.",
    field: { placeholder: "Password", type: "password", autoComplete: "current-password" },
    footer: <ForgottenPasswordLink style={{ marginTop: 16 }} />,
  },
}

function ConfirmAccess({
  name,
  text,
  whenEmpty,
  field,
  footer,
  onSuccess,
}: Proof & { name: string; onSuccess(): void }) {
  // The kind doubles as the key of the body: `{ code: … }` or `{ password: … }`. Renaming a key of
  // `proofs` would change the request.
  const send = (secret: string) => postMfa("/api/auth/sudo/", { [name]: secret })
  const { inputProps, loading, submit } = useSecretField(whenEmpty, send, onSuccess, failureText)
  return (
    <Form
      className={cssClass({ textAlign: "center", fontSize: 15, lineHeight: "20px" })}
      onSubmit={event => {
        // Otherwise the browser submits the form itself and leaves the page, and the dialog with
        // it.
        event.preventDefault()
        submit()
      }}
    >
      <h1 className={cssClass({ margin: "0 0 32px", fontSize: 20 })}>Confirm Access</h1>
      <FoldingRows>
        <FoldingRow className={cssClass({ marginBottom: 16 })}>{text}</FoldingRow>
        <FoldingRow>
          <TextInput {...inputProps} {...field} name={name} />
        </FoldingRow>
        <FoldingRow>
          <ButtonColumn>
            <MainButton loading={loading}>{`Confirm ${name}`}</MainButton>
            {footer}
          </ButtonColumn>
        </FoldingRow>
      </FoldingRows>
    </Form>
  )
}
