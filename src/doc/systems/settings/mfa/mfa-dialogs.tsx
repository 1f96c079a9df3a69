import { Fragment, type PropsWithChildren, type ReactNode } from "react"
import { appConfig, ioc } from "../../../../metal/registries"
import { ajax, HTTPError, NetworkError } from "../../../../org/envoy"
import { CornerCloseButton } from "../../../../org/kit/layers/close-button"
import { cssClass } from "../../../../org/kit/style/css-class"
import { useTheme } from "../../../../org/kit/style/theme-context"
import { showErrorOnce } from "../../../../org/messages"
import { platformFlags } from "../../../../org/platform/flags"
import { getAppState } from "../../../../org/state/store"
import { htmlEscapeText } from "../../../text/markup/escape-text"
import { TextLink } from "../../auth/text-link"
import { accepted } from "../../auth/use-secret-field"
import { showSettingsDialog } from "../open-dialog"

declare module "../../../../metal/keys" {
  interface Configuration {
    /** The addresses of the recommended authenticators and password managers, by their names. */
    "two-factor:links": Record<string, string | undefined>
  }
}

/** Fails when the service refuses. */
export async function postMfa<Reply extends { errors?: string[] }>(path: string, fields?: Record<string, string>) {
  return accepted(await ajax<Reply>(path, { method: "POST", body: new URLSearchParams(fields) }))
}

export const clientIdField = () => ({ clientId: getAppState().user.clientId ?? "" })

export function failureText(failure: unknown): string {
  if (failure instanceof NetworkError) return "Please check your connection and try again."
  if (failure instanceof HTTPError && failure.body?.errors?.[0]) return failure.body.errors[0]
  return failure instanceof Error ? failure.message : String(failure)
}

/** Shows a narrow dialog that closes only through its own controls. */
export function showMfaDialog(content: ReactNode): void {
  ioc("dialogs").show(content, { roadblock: true, boxStyles: { width: 325 } })
}

/** Ends a flow: back to the settings if it began there. */
export function leaveMfaDialog(reopen: boolean): void {
  if (reopen) void showSettingsDialog()
  else ioc("dialogs").hide()
}

/** Ends a flow with an error. The banner would lie behind a dialog. */
export function failMfaFlow(message: string): void {
  ioc("dialogs").hide()
  showErrorOnce(htmlEscapeText(message))
}

export function MfaCloseButton({ onClose }: { onClose: () => void }) {
  return <CornerCloseButton handleEsc onClose={onClose} shortcutHint={platformFlags.mobileLayout ? undefined : "esc"} />
}

export function Text({ children }: PropsWithChildren) {
  return <p className={cssClass({ margin: "0 0 16px" })}>{children}</p>
}

export function WarningNote({ children }: PropsWithChildren) {
  const { warningBackground: background, warningText: color } = useTheme()
  const look = {
    margin: "0 0 16px",
    padding: 12,
    borderRadius: 4,
    background,
    color,
    overflowWrap: "anywhere",
  } as const
  return <div className={cssClass(look)}>{children}</div>
}

/** "a, b or c". A name is a link where the configuration has its address. */
export function Recommendations({ names }: { names: string[] }) {
  return names.map((name, place) => {
    const href = appConfig("two-factor:links")?.[name]
    return (
      <Fragment key={name}>
        {place > 0 && (place === names.length - 1 ? " or " : ", ")}
        {href ? (
          <TextLink href={href} target="_blank" rel="noreferrer">
            {name}
          </TextLink>
        ) : (
          name
        )}
      </Fragment>
    )
  })
}

/** A ref for where the keyboard goes when a step shows: the control that led there is gone. */
export function takeFocus(element: HTMLElement | null): void {
  // A turn later: the key that ended the step before must not act on this one.
  setTimeout(() => {
    // The step before may have been left at its end.
    element?.closest(".dialog-box")?.scrollTo({ top: 0 })
    element?.focus({ preventScroll: true })
  })
}
