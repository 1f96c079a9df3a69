/*
 * Holds the state of a form step with a single code field: its text, its error and whether a
 * request is running. `submit` validates, awaits `send` and then calls `onSuccess`; a throw from
 * either ends in `explain`, whose text goes under the field. What was typed stays there after a
 * failure, and the focus returns for another try.
 */
import { useState } from "react"
import { HTTPError } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import type { TextInputProps } from "../../../org/kit/controls/text-input"
import { useFormField } from "../../../org/kit/hooks/use-form-field"
import { CodeRefusedError } from "./mfa-requests"
import { TRY_LATER } from "./post-login-form"

/** The one field of a second-factor step, and its sending. `send` fails when the code isn't accepted. */
export function useCodeStep(whenEmpty: string, send: (code: string) => Promise<unknown>, onSuccess: () => void) {
  const field = useFormField({ validate: code => (code ? null : whenEmpty) })
  const [loading, setLoading] = useState(false)

  const submit = async () => {
    if (loading || !field.isValid()) return
    setLoading(true)
    try {
      await send(field.ref.current)
      onSuccess()
      field.setValue("")
    } catch (error) {
      field.setError(explain(error))
      field.inputProps.ref.current?.focus()
    }
    setLoading(false)
  }

  const inputProps: TextInputProps = {
    ...field.inputProps,
    name: "authenticatorCode",
    large: true,
    autoFocus: true,
    autoComplete: "off",
    autoCorrect: "off",
    autoCapitalize: "off",
    spellCheck: false,
  }
  return { inputProps, loading, submit }
}

/**
 * A refusal shows its own message and isn't logged. Anything else is logged first: a status of 401
 * reads as too late, a 500 as `TRY_LATER`.
 */
function explain(error: unknown): string {
  if (error instanceof CodeRefusedError) return error.message
  reportLog(error)
  // The first step counts for some minutes only. No code helps after that.
  const isTooLate = error instanceof HTTPError && error.status === 401
  return isTooLate ? "This took too long. Please start logging in again." : TRY_LATER
}
