/*
 * Lets the user describe a problem and posts the text to the help desk. The draft lives in a
 * module variable beside the form's own state, so it outlasts the form and is cleared after a
 * successful post. Opening the form and submitting it also each send an entry to the error
 * reporter, with the sync data in flight. Since the user can move on while the request runs, the
 * outcome replaces the form if it is still the current dialog; otherwise a failure becomes a
 * message and a success stays silent.
 */
import { type SubmitEvent, useState } from "react"
import { saveEditingContent } from "../../editor/content"
import { ioc } from "../../metal/registries"
import { reportLog, reportWithExtras } from "../../org/errors/report"
import { Button, ButtonStyle } from "../../org/kit/controls/button"
import { DialogParagraph, DialogTitle } from "../../org/kit/layers/dialog-text"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { pageGlobals } from "../../org/platform/page-globals"
import { getAppState } from "../../org/state/store"
import { ServerUrl } from "../../org/util/server-url"
import { getPushPollDataForAllTrees } from "../sync/exchange/all-trees"

const HELP_DESK_PATH = "/api/v2/requests.json"
/**
 * In milliseconds, so 30 seconds. After that the fetch is aborted and rejects, which takes the
 * same path as a lost connection.
 */
const PATIENCE = 30_000

/** What was written and not sent: the form may be closed by mistake, or by another dialog. The next one starts with it. */
let unsent = ""

/**
 * Content still being edited is saved first, before the reporter collects the pending sync data.
 * The failure dialog calls this again to return to the form, which makes another reporter entry.
 */
export function showReportProblemDialog(): void {
  saveEditingContent()
  tellErrorReporter("Bug report dialog shown")
  ioc("dialogs").show(<ReportForm />)
}

function ReportForm() {
  const theme = useTheme()
  // The draft is read as the initial value when the form mounts. Later changes to the variable
  // alone would not redraw the field.
  const [text, setText] = useState(unsent)
  const [isSending, setIsSending] = useState(false)

  // Sending is not switched back off here: if the form is still open when the request ends,
  // another dialog takes its place. Until then the text is read-only.
  const submit = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault()
    setIsSending(true)
    void sendReport(text)
  }

  return (
    <form onSubmit={submit}>
      <DialogTitle>Report a problem</DialogTitle>
      <DialogParagraph>
        If something is not working as expected, please describe the problem below and we’ll do our best to help:
      </DialogParagraph>
      <textarea
        data-autofocus
        aria-label="The problem"
        placeholder="Please describe the problem"
        value={text}
        readOnly={isSending}
        onChange={event => {
          // Both are needed: the variable keeps the draft after the form is gone, the state
          // redraws the controlled field.
          unsent = event.target.value
          setText(unsent)
        }}
        className={cssClass({
          display: "block",
          boxSizing: "border-box",
          width: "100%",
          height: 180,
          marginBottom: 16,
          padding: 12,
          border: `1px solid ${theme.inputBorder}`,
          borderRadius: 4,
          outline: "none",
          resize: "none",
          fontFamily: "inherit",
          fontSize: 14,
          lineHeight: "20px",
          background: theme.inputBackground,
          color: theme.inputTextColor,
          "&::placeholder": { color: theme.inputPlaceholderColor },
          "&:focus": { borderColor: theme.inputBorderFocused },
        })}
      />
      <Button large type="submit" buttonStyle={ButtonStyle.Primary} loading={isSending}>
        Send
      </Button>
    </form>
  )
}

async function sendReport(text: string): Promise<void> {
  const dialogs = ioc("dialogs")
  // Taken before the first await, while the submitted form is still the current dialog. Comparing
  // with it afterwards tells whether the user has moved on.
  const form = dialogs.current
  tellErrorReporter("Bug report submitted", { "Bug Description": text })
  try {
    await postToHelpDesk(text)
    // Cleared after the post has succeeded. If it throws, this line is skipped and the next form
    // starts with the draft.
    unsent = ""
    if (dialogs.current === form) dialogs.showAlert(<WhatFollows />, "Thank you!")
  } catch (error) {
    reportLog(error)
    // The user may have closed the form meanwhile, and be in another dialog.
    if (dialogs.current === form) dialogs.show(<NotSent text={text} />)
    else ioc("messages").failure("Your report couldn't be sent. Choose “Report a problem” to try again.")
  }
}

/** Without a mail server nobody hears of the report: whoever runs the service has to look for it. */
function WhatFollows() {
  const outbox = pageGlobals.MAIL_OUTBOX
  if (!outbox) return "We’ll be in touch as soon as possible."
  return (
    <span style={{ overflowWrap: "anywhere" }}>
      This Plorin has no mail server: your report is a file in{" "}
      <span className={cssClass({ userSelect: "all" })}>{outbox}</span>
    </span>
  )
}

async function postToHelpDesk(text: string): Promise<void> {
  const { firstName = "", lastName = "", email = "" } = getAppState().user
  // The trim covers missing names: “Ann” without a last name gives “Ann ” and then “Ann”. With
  // both missing a single space is left, which trims to nothing and becomes “Anonymous”.
  const requester = { name: `${firstName} ${lastName}`.trim() || "Anonymous", email }
  const response = await fetch(ServerUrl.expand(HELP_DESK_PATH), {
    method: "POST",
    headers: { "Content-Type": "application/json; charset=UTF-8", "X-Requested-With": "XMLHttpRequest" },
    body: JSON.stringify({ request: { requester, subject: "Bug report", comment: { body: text } } }),
    signal: AbortSignal.timeout(PATIENCE),
  })
  // Fetch resolves for answers such as 404 or 500 too. Throwing sends them down the failure path,
  // so the draft is kept.
  if (!response.ok) throw new Error(`The help desk answered ${response.status}`)
}

/** With the sync data in flight, so that support can match the report with the state of the outline. */
function tellErrorReporter(message: string, extras?: Record<string, unknown>): void {
  // An empty list leaves the message as it is but is still attached. The extras are spread last,
  // so one with the same key would replace the sync data.
  const inFlight = getPushPollDataForAllTrees()
  const text = inFlight.length ? `${message} with pending operations` : message
  reportWithExtras(text, { "Push Poll Data": inFlight, ...extras })
}

/** A mail can take the report where the operator has named an address to write to. */
function NotSent({ text }: { text: string }) {
  const { SUPPORT_EMAIL } = pageGlobals
  const subject = encodeURIComponent("Plorin bug report")
  // Encoding keeps characters of the report from ending the body early: “a & b” becomes
  // “a%20%26%20b”, where a bare ampersand would start another mail field.
  const body = encodeURIComponent(`Please describe the problem you are experiencing:\n  ${text}`)
  const mail = `mailto:${SUPPORT_EMAIL}?subject=${subject}&body=${body}`
  const look = { large: true, buttonStyle: ButtonStyle.Primary, style: { marginTop: 12 } }
  return (
    <>
      <DialogTitle>Something went wrong</DialogTitle>
      <DialogParagraph>
        We seem to be having trouble connecting to the Internet to send this message.
        {SUPPORT_EMAIL && " Please email us instead:"}
      </DialogParagraph>
      {SUPPORT_EMAIL ? (
        <Button {...look} href={mail} target="_blank" rel="noopener">
          Email {SUPPORT_EMAIL}
        </Button>
      ) : (
        <Button {...look} onClick={showReportProblemDialog}>
          Back to your report
        </Button>
      )}
    </>
  )
}
