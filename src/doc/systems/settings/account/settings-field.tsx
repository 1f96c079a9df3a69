import { type ReactNode, useEffect, useRef, useState } from "react"
import { ioc } from "../../../../metal/registries"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { TextInput, type TextInputHandle, type TextInputProps } from "../../../../org/kit/controls/text-input"
import { Icon } from "../../../../org/kit/icons/icon"
import { Spinner } from "../../../../org/kit/primitives/spinner"
import { COLOR_GREEN_DARK, COLOR_RED } from "../../../../org/kit/style/colors"
import { cssClass } from "../../../../org/kit/style/css-class"
import { isForInputMethod } from "../../../../org/platform/input-method"
import { pageGlobals } from "../../../../org/platform/page-globals"
import { getAppState } from "../../../../org/state/store"
import { handleSudoDemand } from "../mfa/sudo-demand"
import { showSettingsDialog } from "../open-dialog"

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
  /** Stands below the field until the text is changed. */
  successMessage?: ReactNode
  /** Why the present text can't be saved. */
  externalValidation?: string
  onSuccess(reply: Reply, text: string): void
}

type Status = "idle" | "saving" | "saved" | { error: string }

/** A text field that saves itself on Enter, and what was typed into it also when it loses the focus. */
export function SettingsField<Reply extends AccountReply>(props: Props<Reply>) {
  const { endpoint, defaultError, successMessage, externalValidation, onSuccess, ...inputProps } = props
  const input = useRef<TextInputHandle>(null)
  const { status, clear, save } = useSaving(props)
  const error = typeof status === "object" ? status.error : undefined

  useEffect(() => {
    if (status !== "saved" || successMessage) return
    const timer = setTimeout(clear, 3000)
    return () => clearTimeout(timer)
  }, [status])

  // Escape removes the field without a blur event. Its text may show elsewhere already, so it is saved here.
  const unsaved = useRef<string>(undefined)
  // Password managers fill fields unasked, and nobody would notice what that changes.
  const isTyped = useRef(false)
  useEffect(() => () => void (isTyped.current && unsaved.current !== undefined && save(unsaved.current)), [])
  const saveText = () => {
    unsaved.current = undefined
    if (input.current) void save(input.current.getValue())
  }

  return (
    <div className={cssClass({ flexGrow: 1 })}>
      <div className={cssClass({ display: "flex" })}>
        <TextInput
          {...inputProps}
          ref={input}
          error={error}
          onChange={event => {
            clear()
            isTyped.current ||= event.isTrusted
            if (props.value !== undefined) unsaved.current = event.target.value
            props.onChange?.(event)
          }}
          onBlur={() => isTyped.current && saveText()}
          onKeyDown={event => event.key === "Enter" && !isForInputMethod(event.nativeEvent) && saveText()}
        />
        <div className={cssClass(statusLook)}>
          {status === "saving" && <Spinner />}
          {status === "saved" && <Icon icon="check" title="Saved" style={{ color: COLOR_GREEN_DARK }} />}
          {error && <Icon icon="times" title="Not saved" style={{ color: COLOR_RED }} />}
        </div>
      </div>
      <div role="status" className={cssClass({ marginRight: STATUS_WIDTH, fontSize: 12, lineHeight: 1.4 })}>
        {status === "saved" && successMessage}
      </div>
    </div>
  )
}

/** As high as the field. */
const statusLook = {
  display: "flex",
  flex: `0 0 ${STATUS_WIDTH}px`,
  justifyContent: "center",
  alignItems: "center",
  height: 36,
}

/** The field that was saved while a confirmation had taken the settings' place. It says so when they are back. */
let savedMeanwhile: string | undefined

function useSaving<Reply extends AccountReply>(props: Props<Reply>) {
  const [status, setStatus] = useState<Status>("idle")
  const latest = useRef(props)
  latest.current = props
  /** While a request is under way: the text to save after it. */
  const running = useRef<{ next: string }>(undefined)
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    if (savedMeanwhile === props.name) {
      savedMeanwhile = undefined
      setStatus("saved")
    }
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

  async function send(text: string, isConfirmed = false): Promise<void> {
    const { endpoint, name, defaultError = problemWith("saving your change") } = latest.current
    const request = { next: text }
    running.current = request
    setStatus("saving")
    const body = new URLSearchParams({ [name]: text, clientId: getAppState().user.clientId ?? "" })
    const reply = await ajax<Reply>(endpoint, { method: "POST", body }).catch((error: unknown) => {
      const goBack = () => void showSettingsDialog()
      const retry = () => void send(text, true).then(goBack)
      // A user who has left the settings may be writing by now, and gets no dialog.
      if (isShown.current && handleSudoDemand(error, retry, goBack)) return "confirm first"
      reportLog(error)
    })
    running.current = undefined
    if (reply === "confirm first") return setStatus("idle")
    if (reply?.success) {
      setStatus("saved")
      if (isConfirmed) savedMeanwhile = name
      latest.current.onSuccess(reply, text)
    } else fail(reply?.errors?.__all__?.join(" ") || defaultError)

    if (request.next === text) return
    const { externalValidation } = latest.current
    if (externalValidation) fail(externalValidation)
    else await send(request.next)
  }

  return { status, clear: () => setStatus(status => (status === "saving" ? status : "idle")), save }
}

/** What is said when the service gave no reason. */
export function problemWith(action: string): string {
  const { SUPPORT_EMAIL } = pageGlobals
  return `There was a problem ${action}.${SUPPORT_EMAIL && ` Please email ${SUPPORT_EMAIL}.`}`
}
