import { useState } from "react"
import { Button } from "../../../org/kit/controls/button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { LoginForm } from "../../systems/auth/login-form"
import { MfaDialog } from "../../systems/auth/mfa-dialog"

const logIn = {
  title: "Login to follow",
  text: "To follow this document, you must be logged in.",
  action: "Log in",
  question: "Don't have an account?",
}
const signUp = {
  title: "Signup to follow",
  text: "To follow this document, you must be have an account.",
  action: "Sign up",
  question: "Already have an account?",
}

/** Lets a visitor log in or sign up. It stays open after that: the page is about to be left. */
export function FollowLoginDialog({ onSuccess }: { onSuccess(): void }) {
  const [isSignup, setSignup] = useState(false)
  const [shown, other] = isSignup ? [signUp, logIn] : [logIn, signUp]
  return (
    <>
      <DialogTitle>{shown.title}</DialogTitle>
      <DialogParagraph>{shown.text}</DialogParagraph>
      <LoginForm
        key={shown.action}
        allowSignup={isSignup}
        isSignup={isSignup}
        buttonLabel={shown.action}
        beacon="login-required"
        onSuccess={onSuccess}
      />
      <DialogParagraph style={{ margin: "24px 0 0", textAlign: "center" }}>
        {shown.question}
        <Button
          large
          type="button"
          style={{ marginLeft: 12 }}
          onMouseDown={keepFocus}
          onClick={() => setSignup(!isSignup)}
        >
          {other.action}
        </Button>
      </DialogParagraph>
      {/* Also beside the sign-up form: an address that has an account logs in there. */}
      <MfaDialog />
    </>
  )
}
