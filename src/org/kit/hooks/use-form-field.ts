import { type ChangeEvent, useRef, useState } from "react"
import type { TextInputHandle } from "../controls/text-input"

interface FormFieldOptions {
  initialValue?: string
  /** The error to show, or nothing when the value will do. */
  validate?: (value: string) => string | null | undefined
  onChange?: (value: string) => void
}

/** A form field's value and error, with the properties for its input. */
export function useFormField({ initialValue = "", validate, onChange }: FormFieldOptions = {}) {
  const [value, showValue] = useState(initialValue)
  const [error, setError] = useState<string | null>(null)
  const ref = useRef(initialValue)
  const input = useRef<TextInputHandle>(null)

  const setValue = (value: string) => {
    ref.current = value
    showValue(value)
  }
  const isValid = () => {
    const problem = validate?.(ref.current) || null
    setError(problem)
    if (problem) input.current?.focus()
    return !problem
  }
  const onInputChange = (event: ChangeEvent<HTMLInputElement>) => {
    setValue(event.target.value)
    setError(null)
    onChange?.(event.target.value)
  }
  return { setValue, setError, isValid, ref, inputProps: { value, ref: input, onChange: onInputChange, error } }
}
