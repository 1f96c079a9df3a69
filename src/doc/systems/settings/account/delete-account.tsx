/*
 * Offers a button that asks the service for a deletion mail and tells beside the button how that
 * went. One `result` state drives the tooltip's visibility, colours and text, so setting it shows
 * an answer and clearing it hides the tooltip. The section supplies the success text, while the
 * error text comes from the reply or from `problemWith`.
 */
import { type ReactNode, useRef, useState } from "react"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { DialogParagraph } from "../../../../org/kit/layers/dialog-text"
import { SettingsSection } from "../../../../org/kit/layers/settings-section"
import { HoverTooltip } from "../../../../org/kit/primitives/hover-tooltip"
import { COLOR_GRAY_1, COLOR_RED, COLOR_RED_DARK } from "../../../../org/kit/style/colors"
import { platformFlags } from "../../../../org/platform/flags"
import { MailWhereabouts } from "../mail-whereabouts"
import { type AccountReply, problemWith } from "./settings-field"

export function DeleteAccountSection() {
  return (
    <SettingsSection title="Delete my account" dangerous>
      <DialogParagraph>Deleting your account is permanent. Please be careful.</DialogParagraph>
      <DeleteAccountButton
        successMessage={
          <>
            We’ve sent you instructions. Please check your email to proceed.
            <MailWhereabouts />
          </>
        }
      />
    </SettingsSection>
  )
}

/** It asks nothing: only the link in the mail deletes. */
function DeleteAccountButton({ successMessage }: { successMessage: ReactNode }) {
  const button = useRef<HTMLElement>(null)
  const [isBusy, setBusy] = useState(false)
  // Undefined means that there is nothing to say: the tooltip is hidden before the first request,
  // during a request and after a click outside.
  const [result, setResult] = useState<{ theme: "error" | "success"; message: ReactNode }>()

  const ask = async () => {
    setBusy(true)
    // Takes away the answer to an earlier try, which would otherwise stand beside the spinning
    // button.
    setResult(undefined)
    const request = ajax<AccountReply>("/api/delete_account", { method: "POST" })
    // A failed request is logged and becomes an undefined reply, so it ends in the error branch
    // like a refusal.
    const reply = await request.catch(error => void reportLog(error))
    setBusy(false)
    if (reply?.success) setResult({ theme: "success", message: successMessage })
    else
      setResult({ theme: "error", message: reply?.errors?.__all__?.join(" ") || problemWith("deleting your account") })
  }

  // The red look is left out while busy, so that the button's own loading look isn't painted over.
  return (
    <>
      <Button
        ref={button}
        buttonStyle={ButtonStyle.Primary}
        loading={isBusy}
        onClick={ask}
        {...(!isBusy && { style: { background: COLOR_RED }, hoverStyle: { background: COLOR_RED_DARK } })}
      >
        Delete my account and all my data
      </Button>
      <HoverTooltip
        visible={result !== undefined}
        content={<div role="alert">{result?.message}</div>}
        theme={result?.theme}
        placement={platformFlags.mobileLayout ? "top-start" : "right-start"}
        reference={button}
        style={{ maxWidth: 280, ...(result?.theme === "success" && { color: COLOR_GRAY_1 }) }}
        onClickOutside={() => setResult(undefined)}
      />
    </>
  )
}
