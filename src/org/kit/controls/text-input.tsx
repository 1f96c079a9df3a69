/*
 * Wraps an input with its look, its error message and a handle for owners that don't keep the text
 * in state. It works with `value` or with `defaultValue`, as both go straight to the input. The
 * text itself lives in the DOM element, which the handle reads and writes through one ref. Two
 * effects follow mounting: the focus is set first, and then text that is already there is reported
 * to `onChange`.
 */
import {
  type ChangeEvent,
  type FocusEventHandler,
  type InputHTMLAttributes,
  type KeyboardEventHandler,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react"
import { platformFlags } from "../../platform/flags"
import { COLOR_RED, COLOR_RED_DARK } from "../style/colors"
import { cssClass } from "../style/css-class"
import type { Style, StyleRecord } from "../style/style-record"
import type { Theme } from "../style/theme"
import { useTheme } from "../style/theme-context"

export interface TextInputHandle {
  getValue(): string
  setValue(text: string): void
  focus(): void
  /** Takes the focus, too. The next letter replaces the text. */
  select(): void
}

type Attributes = Pick<
  InputHTMLAttributes<HTMLInputElement>,
  | "type"
  | "placeholder"
  | "name"
  | "value"
  | "defaultValue"
  | "readOnly"
  | "maxLength"
  | "autoComplete"
  | "autoCorrect"
  | "autoCapitalize"
  | "inputMode"
  | "spellCheck"
>

/**
 * `onKeyDown` and `onBlur` reach the input untouched with the other attributes; `onFocus` is
 * wrapped.
 */
export interface TextInputProps extends Attributes {
  /** Every focus selects the whole text. */
  autoSelect?: boolean
  autoFocus?: boolean
  className?: string
  onChange?: (event: ChangeEvent<HTMLInputElement>) => void
  onKeyDown?: KeyboardEventHandler<HTMLInputElement>
  onFocus?: FocusEventHandler<HTMLInputElement>
  onBlur?: FocusEventHandler<HTMLInputElement>
  /** Shown below the field, which turns red. */
  error?: string | null
  style?: Style
  large?: boolean
  /** What a screen reader says, where the placeholder doesn't say it. */
  label?: string
  ref?: Ref<TextInputHandle>
}

/** A field for one line of text. */
export function TextInput(props: TextInputProps) {
  const {
    autoSelect,
    autoFocus,
    className = "",
    onChange,
    onFocus,
    error,
    style,
    large,
    label,
    ref,
    ...attributes
  } = props
  // The component needs this ref itself, so the owner's `ref` gets the handle and not the element.
  const field = useRef<HTMLInputElement>(null)
  const errorId = useId()
  const theme = useTheme()

  useImperativeHandle(ref, () => ({
    getValue: () => field.current?.value ?? "",
    // Writes to the element directly, which fires no change event: `onChange` isn't called.
    setValue(text) {
      if (field.current) field.current.value = text
    },
    focus: () => field.current?.focus(),
    select() {
      field.current?.focus()
      field.current?.select()
    },
  }))

  // The browser may have filled the field in before the page program ran: the owner's state learns of it here.
  useEffect(() => {
    const element = field.current
    // An empty field is never reported, nor one whose text equals `value`. Without `value`, a
    // default text counts as news and is reported once.
    if (element?.value && element.value !== props.value) {
      // Only these two properties exist on this event, so an `onChange` handler must not call
      // methods such as `preventDefault` on it.
      onChange?.({ target: element, currentTarget: element } as ChangeEvent<HTMLInputElement>)
    }
  }, [])

  // Before the browser handles the next key, which is meant for this field.
  useLayoutEffect(() => {
    // Runs again when `autoFocus` turns true later, not just on mounting.
    if (autoFocus) field.current?.focus()
  }, [autoFocus])

  return (
    <div className={cssClass({ display: "flex", flexDirection: "column", width: "100%" })}>
      <input
        type="text"
        {...attributes}
        ref={field}
        aria-label={label}
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        className={`${className} ${cssClass(lookOf(theme, Boolean(error), large, style))}`}
        onChange={onChange}
        onFocus={event => {
          // Selects before the owner's handler runs, so that the handler can still change the
          // selection.
          if (autoSelect) event.currentTarget.select()
          onFocus?.(event)
        }}
      />
      {error && <InputError id={errorId} error={error} />}
    </div>
  )
}

/**
 * `role="alert"` makes a screen reader announce the message when it appears. The `id` lets a field
 * point to it by `aria-describedby`.
 */
export function InputError({ error, id }: { error: string; id?: string }) {
  return (
    <div
      id={id}
      role="alert"
      className={cssClass({
        padding: 8,
        fontSize: 12,
        color: COLOR_RED_DARK,
        whiteSpace: "pre-wrap",
        overflowWrap: "anywhere",
      })}
    >
      {error}
    </div>
  )
}

/**
 * `style` is spread last, so the owner can override anything here. The mobile padding comes before
 * `large`: a large field gets 9 there, not 12.5. A failed field keeps its red border while it has
 * the focus.
 */
function lookOf(theme: Theme, failed: boolean, large: boolean | undefined, style: Style | undefined): StyleRecord {
  // Browsers paint their own background on autofilled fields, which `background` can't replace.
  // The huge inset shadow covers it.
  const autofilled = { borderColor: theme.inputBorderFocused, boxShadow: "#e4f5ff 0 0 0 1000px inset !important" }
  return {
    display: "block",
    width: "100%",
    boxSizing: "border-box",
    appearance: "none",
    margin: 0,
    padding: platformFlags.mobileLayout ? 9 : large ? 12.5 : 8,
    fontFamily: "inherit",
    fontSize: large ? 15 : 12,
    lineHeight: large ? "18px" : "15px",
    border: `1px solid ${failed ? COLOR_RED : theme.inputBorder}`,
    borderRadius: "4px",
    outline: "none",
    background: theme.inputBackground,
    color: theme.inputTextColor,
    WebkitTapHighlightColor: "transparent",
    "&::placeholder": { color: theme.inputPlaceholderColor, opacity: 1 },
    "&:focus::placeholder": { color: theme.inputPlaceholderColorFocused },
    "&:focus": { borderColor: failed ? COLOR_RED : theme.inputBorderFocused },
    "&::selection": { background: theme.selectionColor },
    "&:-webkit-autofill": autofilled,
    "&:-webkit-autofill:hover": autofilled,
    "&:-webkit-autofill:focus": autofilled,
    ...(style as StyleRecord),
  }
}
