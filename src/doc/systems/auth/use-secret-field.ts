import { useState } from "react"
import { reportLog } from "../../../org/errors/report"
import type { TextInputProps } from "../../../org/kit/controls/text-input"
import { useFormField } from "../../../org/kit/hooks/use-form-field"

/** The service doesn't take what was typed. The message is its own, written for the user. */
class RefusedError extends Error {}

/** Passes on an answer about the second factor, unless it is a refusal. */
export function accepted<Reply extends { errors?: string[] }>(reply: Reply): Reply {
  if (reply.errors?.length) throw new RefusedError(reply.errors[0])
  return reply
}

/** The one field of a step, for a code or a password, and its sending. Why that fails shows under the field. */
export function useSecretField(
  whenEmpty: string,
  send: (text: string) => Promise<unknown>,
  onSuccess: () => void,
  explain: (failure: unknown) => string,
) {
  const field = useFormField({ validate: text => (text ? null : whenEmpty) })
  const [loading, setLoading] = useState(false)

  const submit = async () => {
    if (loading || !field.isValid()) return
    setLoading(true)
    try {
      await send(field.ref.current)
    } catch (failure) {
      if (!(failure instanceof RefusedError)) reportLog(failure)
      setLoading(false)
      field.setError(failure instanceof RefusedError ? failure.message : explain(failure))
      field.inputProps.ref.current?.select()
      return
    }
    setLoading(false)
    field.setValue("")
    onSuccess()
  }

  const inputProps: TextInputProps = {
    ...field.inputProps,
    large: true,
    autoFocus: true,
    autoComplete: "off",
    autoCorrect: "off",
    autoCapitalize: "off",
    spellCheck: false,
  }
  return { inputProps, loading, submit }
}
