/*
 * Shows recovery codes in a dialog of steps, renews them, and lets the user copy, print or
 * download them. A list comes from the caller or through `showRequested`, which awaits a request
 * and hands the codes to `show` as the first state of a step sequence. `CodesStep` leads to
 * `RenewStep`, which puts a new list into the shared state and steps back, so that the same view
 * then shows the new codes. `reopen` travels in that state and decides whether closing leads back
 * to the settings. `RecoveryCodesView` also serves as a step of the MFA setup.
 */
import { type PropsWithChildren, useState } from "react"
import { ioc } from "../../../../metal/registries"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { Button } from "../../../../org/kit/controls/button"
import { ConfirmBox } from "../../../../org/kit/controls/confirm-box"
import { StepForm } from "../../../../org/kit/controls/step-form"
import { createStepSequence, type StepProps } from "../../../../org/kit/controls/step-sequence"
import { InputError } from "../../../../org/kit/controls/text-input"
import { Icon, type IconName } from "../../../../org/kit/icons/icon"
import { cssClass } from "../../../../org/kit/style/css-class"
import { useTheme } from "../../../../org/kit/style/theme-context"
import { showNotice } from "../../../../org/messages"
import { platformFlags } from "../../../../org/platform/flags"
import { Platform } from "../../../../org/platform/ports"
import { copyTextToClipboard } from "../../../../org/util/clipboard"
import { ButtonColumn, MainButton } from "../../auth/button-column"
import { accepted } from "../../auth/use-secret-field"
import { isSettingsDialogOpen } from "../open-dialog"
import {
  failMfaFlow,
  failureText,
  leaveMfaDialog,
  MfaCloseButton,
  postMfa,
  Recommendations,
  showMfaDialog,
  Text,
  takeFocus,
  WarningNote,
} from "./mfa-dialogs"
import { handleSudoDemand } from "./sudo-demand"

interface CodesReply {
  errors?: string[]
  recovery_codes: string[]
}

interface CodesState {
  recoveryCodes: string[]
  /** Whether the settings come back at the end. */
  reopen: boolean
}

/** Shows the codes that are in force. */
export function showRecoveryCodes(reopen = isSettingsDialogOpen()): Promise<void> {
  // The default for `reopen` is worked out at the call, while the settings dialog can still be
  // open; the codes dialog shows later, after the request.
  return showRequested(fetchCodes, CodesSequence, reopen)
}

/** After a log-in with the last code: tells the user that a new list was made, and shows it. */
export function showNewRecoveryCodes(recoveryCodes: string[]): void {
  show(NewCodesSequence, { recoveryCodes, reopen: false })
}

/** The same when the log-in happened on another page, which kept the list. */
export function fetchNewRecoveryCodes(): Promise<void> {
  return showRequested(fetchCodes, NewCodesSequence, false)
}

/**
 * `accepted` turns a refusal into an exception, so callers of either request get a list or land in
 * their catch block.
 */
const fetchCodes = async () => accepted(await ajax<CodesReply>("/api/mfa/recovery-codes/")).recovery_codes
const generateCodes = async () => (await postMfa<CodesReply>("/api/mfa/recovery-codes/generate/new/")).recovery_codes

/**
 * `CodesStep` comes right before `RenewStep` in both sequences. `RenewStep` relies on this: its
 * `prev` must lead to the step that shows the codes.
 */
const CodesSequence = createStepSequence<CodesState>([CodesStep, RenewStep])
const NewCodesSequence = createStepSequence<CodesState>([LastCodeStep, CodesStep, RenewStep])

async function showRequested(request: () => Promise<string[]>, Sequence: typeof CodesSequence, reopen: boolean) {
  try {
    // The request is awaited before `show` is called, so a failure opens no empty codes dialog.
    show(Sequence, { recoveryCodes: await request(), reopen })
  } catch (failure) {
    // Repeats the same request with the same `reopen`. Asking `isSettingsDialogOpen` again could
    // give another answer once a confirmation has been on screen.
    const retry = () => showRequested(request, Sequence, reopen)
    if (handleSudoDemand(failure, retry, () => leaveMfaDialog(reopen))) return
    failMfaFlow(`An error occurred while trying to show recovery codes: ${failureText(failure)}`)
    reportLog(failure)
  }
}

function show(Sequence: typeof CodesSequence, state: CodesState) {
  showMfaDialog(
    <>
      <Sequence initialState={state} />
      <MfaCloseButton onClose={() => leaveMfaDialog(state.reopen)} />
    </>,
  )
}

/**
 * It has neither a way back nor a use for the state: the codes wait there for the next step.
 */
function LastCodeStep({ next }: StepProps<CodesState>) {
  return (
    <StepForm header="Recovery Codes" showBackButton={false} next={next}>
      <Text>You've used your last recovery code, we generated a new list for you.</Text>
      <ButtonColumn>
        <MainButton ref={takeFocus}>Show recovery codes</MainButton>
      </ButtonColumn>
    </StepForm>
  )
}

/**
 * `prev` isn't passed on, so the view has no back button, even where `LastCodeStep` came before.
 */
function CodesStep({ state, next }: StepProps<CodesState>) {
  return (
    <RecoveryCodesView codes={state.recoveryCodes} next={next}>
      <Button large type="submit">
        Get new codes
      </Button>
    </RecoveryCodesView>
  )
}

function RenewStep({ state, setState, prev }: StepProps<CodesState>) {
  const [isRenewing, setRenewing] = useState(false)
  const [error, setError] = useState<string>()
  const renew = async () => {
    // Of two lists made at once, the one that shows might not be the one in force.
    if (isRenewing) return
    setRenewing(true)
    try {
      // The state is replaced before stepping back, so the codes step shows the new list and not
      // the one that has just lost its force.
      setState({ ...state, recoveryCodes: await generateCodes() })
      prev?.()
    } catch (failure) {
      setRenewing(false)
      // The retry can't count on this step still being there after a confirmation, so it opens a
      // fresh sequence with the newly made codes. Giving up the confirmation shows the old list
      // again, from the state kept here.
      const retry = () => showRequested(generateCodes, CodesSequence, state.reopen)
      if (handleSudoDemand(failure, retry, () => show(CodesSequence, state))) return
      reportLog(failure)
      setError(failureText(failure))
    }
  }
  return (
    <div ref={takeFocus} tabIndex={-1} className={cssClass({ outline: "none" })}>
      <ConfirmBox
        title="Get new codes?"
        bodyText="If you get a new set of backup codes, none of your current codes will work."
        confirmButtonText="Ok"
        onConfirm={renew}
        onClose={() => !isRenewing && prev?.()}
      />
      {error && <InputError error={error} />}
    </div>
  )
}

interface ViewProps {
  codes: string[]
  next(): void
  /** Without it there is no way back. */
  prev?(): void
}

/** The codes with the means to keep them. The children are the buttons at its foot. */
export function RecoveryCodesView({ codes, next, prev, children }: PropsWithChildren<ViewProps>) {
  const theme = useTheme()
  // One code per line, for the clipboard and the file: the codes "ab" and "cd" become "ab", a line
  // break and "cd".
  const text = codes.join("\n")
  const boxLook = {
    margin: "0 0 16px",
    padding: 12,
    border: `1px solid ${theme.inputBorder}`,
    borderRadius: 4,
    fontFamily: "monospace",
    textAlign: "center",
    outline: "none",
  } as const
  // Without `prev` the back button is hidden as well, so the two can't disagree.
  return (
    <StepForm header="Plorin recovery codes" showBackButton={prev !== undefined} prev={prev} next={next}>
      <WarningNote>
        Note: If you can't access your MFA codes, you'll need these recovery codes to get back into your account. So
        make sure you save them.
      </WarningNote>
      {codes.length > 0 && (
        <div id="recovery-codes" ref={takeFocus} tabIndex={-1} translate="no" className={cssClass(boxLook)}>
          {codes.map(code => (
            <div key={code} className="code">
              {code}
            </div>
          ))}
        </div>
      )}
      <Text>
        Treat these codes with the same level of care that you would a password. We recommend a cloud based service such
        as <Recommendations names={["Lastpass", "1Password", "Keeper"]} />.
      </Text>
      <div className={cssClass({ display: "flex", justifyContent: "center", gap: 4, whiteSpace: "nowrap" })}>
        <KeepButton icon="copy" label="Copy" action={() => copyCodes(text)} />
        {!platformFlags.mobileLayout && <KeepButton icon="print" label="Print" action={() => printCodes(codes)} />}
        <KeepButton icon="arrow-down" label="Download" action={() => downloadCodes(text)} />
      </div>
      <ButtonColumn>{children}</ButtonColumn>
    </StepForm>
  )
}

/**
 * The type is set because a plain button inside a form submits it, which here would lead on to the
 * next step.
 */
function KeepButton({ icon, label, action }: { icon: IconName; label: string; action(): void }) {
  return (
    <Button type="button" onClick={action}>
      <Icon icon={icon} /> {label}
    </Button>
  )
}

function copyCodes(text: string) {
  // The outcome is told either way: a user who wrongly believes the codes are kept could lose
  // access to the account.
  if (copyTextToClipboard(text)) showNotice("The recovery codes are copied.", null, 1000)
  else ioc("messages").failure("The recovery codes could not be copied.")
}

function downloadCodes(text: string) {
  try {
    Platform.files.saveText(text, "plorin-recovery-codes.txt")
  } catch (error) {
    reportLog(error)
    ioc("messages").failure("The recovery codes could not be saved.")
  }
}

/** Prints from a frame of their own: the page would print the outline. */
function printCodes(codes: string[]) {
  const frame = document.createElement("iframe")
  frame.style.cssText = "position: fixed; width: 0; height: 0; border: 0; visibility: hidden"
  document.body.append(frame)
  // A frame has its window once it is in the document; before the append this would be null.
  const printed = frame.contentWindow!
  printed.document.title = "Plorin recovery codes"
  for (const code of codes) {
    const line = printed.document.createElement("div")
    line.style.cssText = "margin-bottom: 16px; font: 32px monospace"
    // Set as text, so that no character of a code is read as markup.
    line.textContent = code
    printed.document.body.append(line)
  }
  // Registered before `print`, which may block until the print dialog closes. The frame is removed
  // a turn later, so that it doesn't vanish during its own event.
  printed.addEventListener("afterprint", () => setTimeout(() => frame.remove()))
  printed.print()
}
