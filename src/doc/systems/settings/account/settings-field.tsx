import { type ReactNode, useEffect, useRef, useState } from "react"
import { ioc } from "../../../../metal/registries"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { TextInput, type TextInputHandle, type TextInputProps } from "../../../../org/kit/controls/text-input"
import { Icon } from "../../../../org/kit/icons/icon"
import { HoverTooltip } from "../../../../org/kit/primitives/hover-tooltip"
import { Spinner } from "../../../../org/kit/primitives/spinner"
import { COLOR_GRAY_1, COLOR_GREEN_DARK, COLOR_RED } from "../../../../org/kit/style/colors"
import { cssClass } from "../../../../org/kit/style/css-class"
import { pageGlobals } from "../../../../org/platform/page-globals"
import { getAppState } from "../../../../org/state/store"

/** How the service answers a change of the account. `__all__` holds the errors that belong to no one field. */
export interface AccountReply {
  success: boolean
  errors?: Record<string, string[] | undefined>
}

/** The room at the right of a field, where it shows how its saving went. */
export const STATUS_WIDTH = 36

interface Props<Reply> extends Omit<TextInputProps, "value" | "defaultValue"> {
  endpoint: string
  name: string
  value?: string
  /** What is saved already: leaving the field with this text sends nothing. */
  defaultValue?: string
  defaultError?: string
  successMessage?: ReactNode
  /** The message stays until the user clicks elsewhere, since there is more in it than a glance takes in. */
  keepsMessage?: boolean
  /** Why the present text can't be saved. */
  externalValidation?: string
  onSuccess(reply: Reply, text: string): void
}

type Status = "idle" | "saving" | "saved" | { error: string }

/** A text field that saves itself when it loses the focus, and on Enter. */
export function SettingsField<Reply extends AccountReply>(props: Props<Reply>) {
  const { endpoint, defaultError, successMessage, keepsMessage, externalValidation, onSuccess, ...inputProps } = props
  const input = useRef<TextInputHandle>(null)
  const row = useRef<HTMLDivElement>(null)
  const { status, clear, save } = useSaving(props)
  const error = typeof status === "object" ? status.error : undefined

  useEffect(() => {
    if (status !== "saved" || keepsMessage) return
    const timer = setTimeout(clear, successMessage ? 6000 : 3000)
    return () => clearTimeout(timer)
  }, [status])

  // Escape takes the field away without a blur. A text that shows elsewhere already must not stay unsaved.
  const unsaved = useRef<string>(undefined)
  useEffect(() => () => void (unsaved.current !== undefined && save(unsaved.current)), [])
  const saveText = () => {
    unsaved.current = undefined
    if (input.current) void save(input.current.getValue())
  }

  return (
    <div ref={row} className={cssClass({ display: "flex", alignItems: "center", flexGrow: 1 })}>
      <TextInput
        {...inputProps}
        ref={input}
        onChange={event => {
          if (props.value !== undefined) unsaved.current = event.target.value
          props.onChange?.(event)
        }}
        onBlur={saveText}
        onKeyDown={event => event.key === "Enter" && !event.nativeEvent.isComposing && saveText()}
      />
      <div className={cssClass({ display: "flex", justifyContent: "center", flex: `0 0 ${STATUS_WIDTH}px` })}>
        {status === "saving" && <Spinner />}
        {status === "saved" && <Icon icon="check" title="Saved" style={{ color: COLOR_GREEN_DARK }} />}
        {error && <Icon icon="times" title="Not saved" style={{ color: COLOR_RED }} />}
      </div>
      <HoverTooltip
        visible={Boolean(error) || status === "saved"}
        content={error ? <span role="alert">{error}</span> : successMessage}
        theme={error ? "error" : "success"}
        placement="bottom-start"
        reference={row}
        style={error ? undefined : { color: COLOR_GRAY_1 }}
        onClickOutside={clear}
      />
    </div>
  )
}

function useSaving<Reply extends AccountReply>(props: Props<Reply>) {
  const [status, setStatus] = useState<Status>("idle")
  const latest = useRef(props)
  latest.current = props
  /** While a request is under way: the text to save after it. */
  const running = useRef<{ next: string }>(undefined)
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])

  const fail = (error: string) => (isShown.current ? setStatus({ error }) : ioc("messages").failure(error))

  async function save(text: string) {
    if (running.current) {
      running.current.next = text
      return
    }
    const { externalValidation, defaultValue } = latest.current
    if (externalValidation) return fail(externalValidation)
    if (text === defaultValue) return setStatus(status => (status === "saved" ? status : "idle"))
    await send(text)
  }

  async function send(text: string): Promise<void> {
    const { endpoint, name, defaultError = problemWith("saving your change") } = latest.current
    const request = { next: text }
    running.current = request
    setStatus("saving")
    const body = new URLSearchParams({ [name]: text, clientId: getAppState().user.clientId ?? "" })
    const reply = await ajax<Reply>(endpoint, { method: "POST", body }).catch(error => void reportLog(error))
    running.current = undefined
    if (reply?.success) {
      setStatus("saved")
      latest.current.onSuccess(reply, text)
    } else fail(reply?.errors?.__all__?.join(" ") || defaultError)

    if (request.next === text) return
    const { externalValidation } = latest.current
    if (externalValidation) fail(externalValidation)
    else await send(request.next)
  }

  return { status, clear: () => setStatus("idle"), save }
}

/** What is said when the service gave no reason. */
export function problemWith(action: string): string {
  const { SUPPORT_EMAIL } = pageGlobals
  return `There was a problem ${action}.${SUPPORT_EMAIL && ` Please email ${SUPPORT_EMAIL}.`}`
}
