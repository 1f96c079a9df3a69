/*
 * Shows a form of three password fields and posts it to the service. Typed text collects in
 * `values` under the field names, which are also the POST parameters and the keys by which the
 * reply's errors find their fields. A submission ends either in `onClose` or with the errors on
 * show and the focus in a field to mend.
 */
import { type FormEvent, useState } from "react"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { Form } from "../../../../org/kit/controls/form"
import { InputError, TextInput } from "../../../../org/kit/controls/text-input"
import { cssClass } from "../../../../org/kit/style/css-class"
import { pageGlobals } from "../../../../org/platform/page-globals"
import type { AccountReply } from "./settings-field"

/**
 * The order here is the order on screen: the first field takes the focus on opening, and the last
 * one takes it after an error that belongs to no field.
 */
const fields = [
  { name: "new_password1", label: "New password" },
  { name: "new_password2", label: "Confirm new password" },
  { name: "old_password", label: "Current password" },
]

const problem = ({ SUPPORT_EMAIL } = pageGlobals) =>
  "There was a problem changing your password. Please reload the page and try again." +
  (SUPPORT_EMAIL && ` If it still does not work, email ${SUPPORT_EMAIL}.`)

export function ChangePasswordForm({ onClose }: { onClose: () => void }) {
  const [values, setValues] = useState<Record<string, string>>({})
  const [errors, setErrors] = useState<NonNullable<AccountReply["errors"]>>({})
  const [isSubmitting, setSubmitting] = useState(false)

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    if (isSubmitting) return
    setSubmitting(true)
    // Collected before the await, because `currentTarget` is null once the event has been
    // dispatched.
    const inputs = [...event.currentTarget.querySelectorAll("input")]
    for (const input of inputs) input.blur()
    const request = ajax<AccountReply>("/change_password", { method: "POST", body: new URLSearchParams(values) })
    // A failed request is logged and leaves `reply` undefined, which then counts as a refusal
    // without reasons.
    const reply = await request.catch(error => void reportLog(error))
    if (reply?.success) return onClose()
    setSubmitting(false)
    setErrors(reply?.errors ?? { __all__: [problem()] })
    // If the errors name new_password2, that input is found. If they hold only `__all__`, no name
    // matches and the last input, old_password, is taken.
    const toMend = inputs.find(({ name }) => reply?.errors?.[name]) ?? inputs.at(-1)
    toMend?.focus()
    toMend?.select()
  }

  return (
    <Form onSubmit={submit} className={cssClass({ display: "flex", flexDirection: "column", gap: 8 })}>
      {fields.map(({ name, label }, place) => (
        <TextInput
          key={name}
          type="password"
          name={name}
          label={label}
          placeholder={label}
          autoComplete="off"
          autoFocus={place === 0}
          style={{ fontSize: 15, lineHeight: "18px" }}
          value={values[name] ?? ""}
          error={errors[name]?.join(" ")}
          onChange={({ target }) => setValues({ ...values, [name]: target.value })}
        />
      ))}
      {errors.__all__ && <InputError error={errors.__all__.join(" ")} />}
      <div className={cssClass({ display: "flex", gap: 8 })}>
        <Button type="submit" buttonStyle={ButtonStyle.Primary} loading={isSubmitting}>
          Save
        </Button>
        <Button type="button" buttonStyle={ButtonStyle.Secondary} onClick={onClose}>
          Cancel
        </Button>
      </div>
    </Form>
  )
}
