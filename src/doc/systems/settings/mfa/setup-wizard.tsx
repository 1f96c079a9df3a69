/*
 * Leads through setting up an authenticator app, from fetching a new secret to confirming it with
 * a code. `startMfaSetup` gets the recovery codes, the address for the QR code and the secret in
 * one reply, and `showWizard` makes them the state that the steps share. `EnterCodeStep` is the
 * turning point: its request switches MFA on at the service, while the steps before it change
 * nothing there. Each way out runs through the one `close` function, which calls `onDone` if the
 * last step was reached and then leaves the dialog.
 */
import qrcode from "qrcode-generator"
import { type PropsWithChildren, useEffect, useRef, useState } from "react"
import { ajax } from "../../../../org/envoy"
import { reportLog } from "../../../../org/errors/report"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { StepForm } from "../../../../org/kit/controls/step-form"
import { createStepSequence, type StepProps } from "../../../../org/kit/controls/step-sequence"
import { TextInput } from "../../../../org/kit/controls/text-input"
import { cssClass } from "../../../../org/kit/style/css-class"
import { pageGlobals } from "../../../../org/platform/page-globals"
import { fetchSettings } from "../../../settings/settings-requests"
import { ButtonColumn, MainButton } from "../../auth/button-column"
import { TextLink } from "../../auth/text-link"
import { useSecretField } from "../../auth/use-secret-field"
import { isSettingsDialogOpen } from "../open-dialog"
import {
  clientIdField,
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
import { RecoveryCodesView } from "./recovery-codes"
import { handleSudoDemand } from "./sudo-demand"

interface Setup {
  recoveryCodes: string[]
  /** What the QR code says. */
  url: string
  secret: string
}

/**
 * The reply as it arrives: the codes have another name there than in `Setup`, and `errors` may
 * stand beside them.
 */
type InitReply = Omit<Setup, "recoveryCodes"> & { recovery_codes: string[]; errors?: string[] }

/**
 * The last place has a meaning: of these five steps, closing at index 4 counts as success. A step
 * added after `DoneStep` would take over that role.
 */
const steps = [IntroductionStep, SaveCodesStep, ScanStep, EnterCodeStep, DoneStep]
const Wizard = createStepSequence<Setup>(steps)

/**
 * Shared by all callers, so a second click anywhere is ignored until the first start has ended.
 */
let isStarting = false

/** Leads the user through switching the second factor on. `onDone` runs when that has succeeded. */
export async function startMfaSetup(onDone: () => void, reopen = false): Promise<void> {
  // Each start makes a new secret, and only the last one counts.
  if (isStarting) return
  isStarting = true
  // Noted before the request, because a confirmation may later take the place of the settings. The
  // retry passes the noted value as `reopen`, so the way back isn't forgotten.
  const returns = reopen || isSettingsDialogOpen()
  try {
    const { errors, recovery_codes, url, secret } = await ajax<InitReply>("/api/mfa/init/")
    // A refusal can come as an ordinary reply with `errors`, so it is checked here and not in the
    // catch block.
    if (errors?.length) failMfaFlow(`An error occurred while trying to start the MFA setup: ${errors[0]}`)
    else showWizard({ recoveryCodes: recovery_codes, url, secret }, onDone, returns)
  } catch (failure) {
    const retry = () => startMfaSetup(onDone, returns)
    if (handleSudoDemand(failure, retry, () => leaveMfaDialog(returns))) return
    reportLog(failure)
    const { SUPPORT_EMAIL } = pageGlobals
    failMfaFlow(
      "An unexpected error occurred while trying to start the MFA setup, please try again" +
        (SUPPORT_EMAIL && `, if error persists contact us at ${SUPPORT_EMAIL}`),
    )
  } finally {
    // Lowered on every way out, early returns included; otherwise neither a retry nor a later
    // click could start the setup.
    isStarting = false
  }
}

function showWizard(setup: Setup, onDone: () => void, reopen: boolean) {
  let isClosed = false
  // Takes the index of the step that was on screen. The flag lets the first call alone count: a
  // second one could run `onDone` twice or hide a dialog that was opened since.
  const close = (step: number) => {
    if (isClosed) return
    isClosed = true
    if (step === steps.length - 1) onDone()
    leaveMfaDialog(reopen)
  }
  showMfaDialog(
    <Wizard initialState={setup} close={close}>
      {step => <MfaCloseButton onClose={() => close(step)} />}
    </Wizard>,
  )
}

function IntroductionStep({ next, close }: StepProps<Setup>) {
  return (
    <StepForm header="Setup Multi Factor Authentication (MFA)?" showBackButton={false} next={next}>
      <Text>Multi Factor Authentication (MFA) helps make sure no one else can get access to your Plorin account.</Text>
      <WarningNote>
        This is an advanced feature and misusing it might make you lose access to your account. Please make sure you
        understand what MFA is before proceeding further.
      </WarningNote>
      <ButtonColumn style={{ gap: 8 }}>
        <MainButton ref={takeFocus}>Setup MFA</MainButton>
        <Button large type="button" buttonStyle={ButtonStyle.Secondary} onClick={close}>
          Cancel
        </Button>
      </ButtonColumn>
    </StepForm>
  )
}

/**
 * The same view as for existing codes, but with a way back to the introduction and with the
 * wizard's own buttons.
 */
function SaveCodesStep({ state, next, prev, close }: StepProps<Setup>) {
  return (
    <RecoveryCodesView codes={state.recoveryCodes} next={next} prev={prev}>
      <MainButton>Next</MainButton>
      <CancelLine close={close} />
    </RecoveryCodesView>
  )
}

function ScanStep({ state, next, prev, close }: StepProps<Setup>) {
  const [showsSecret, setShowsSecret] = useState(false)
  const nextButton = useRef<HTMLElement>(null)
  // Runs on showing the step and after each switch of panel. The link that was clicked then lies
  // in the closed panel, where it can't hold the focus, so the focus moves to the Next button.
  useEffect(() => takeFocus(nextButton.current), [showsSecret])
  return (
    <StepForm header="Scan the following QR code with your authenticator app" prev={prev} next={next}>
      <Text>
        If you don't have an authenticator app, we recommend a cloud based service such as{" "}
        <Recommendations names={["Authy", "1Password", "LastPass Authenticator"]} />.
      </Text>
      <Panel open={!showsSecret}>
        <Text>
          Scan the image below with the two-factor authentication app on your phone. If you can’t use a barcode,{" "}
          <TextLink onClick={() => setShowsSecret(true)}>enter this code</TextLink> instead.
        </Text>
        <QrCode text={state.url} />
      </Panel>
      <Panel open={showsSecret}>
        <Text>
          Enter the above setup code in the two-factor authentication app on your phone. You can also{" "}
          <TextLink onClick={() => setShowsSecret(false)}>scan a barcode</TextLink>.
        </Text>
        <WarningNote>
          <span translate="no">{state.secret}</span>
        </WarningNote>
      </Panel>
      <ButtonColumn>
        <MainButton ref={nextButton}>Next</MainButton>
        <CancelLine close={close} />
      </ButtonColumn>
    </StepForm>
  )
}

function EnterCodeStep({ next, prev }: StepProps<Setup>) {
  // The client id goes along with the code, as it does when MFA is disabled.
  const enable = (mfa_code: string) => postMfa("/api/mfa/enable/", { mfa_code, ...clientIdField() })
  const goOn = () => {
    // It is on from now on, even if the wizard was closed meanwhile or never reaches its end.
    void fetchSettings()
    next()
  }
  const { inputProps, loading, submit } = useSecretField("Please enter the code.", enable, goOn, failureText)
  // While the code is being checked there is no way back: the answer calls `next`, which should
  // start from this step.
  return (
    <StepForm header="Enter a code from the app" prev={loading ? undefined : prev} next={submit}>
      <Text>Open your authenticator app and enter the code it tells you.</Text>
      <TextInput {...inputProps} name="code" placeholder="Enter code" />
      <ButtonColumn>
        <MainButton loading={loading}>Next</MainButton>
      </ButtonColumn>
    </StepForm>
  )
}

/**
 * The button and the corner cross both close at the last index, so either one triggers `onDone`.
 */
function DoneStep({ close }: StepProps<Setup>) {
  return (
    <StepForm header="Hooray! MFA is set up!" showBackButton={false} next={close}>
      <Text>You can change it, or disable it in your settings.</Text>
      <ButtonColumn>
        <MainButton ref={takeFocus}>Close</MainButton>
      </ButtonColumn>
    </StepForm>
  )
}

function CancelLine({ close }: { close: () => void }) {
  return (
    <p className={cssClass({ margin: "16px 0 0" })}>
      Is this feeling too complicated? <TextLink onClick={close}>Cancel&nbsp;MFA&nbsp;setup</TextLink>
    </p>
  )
}

/**
 * A closed panel stays mounted, so the QR code needn't be drawn again when the user returns to it.
 * `inert` keeps the keyboard and screen readers out of the hidden content, which zero height alone
 * wouldn't do.
 */
function Panel({ open, children }: PropsWithChildren<{ open: boolean }>) {
  return (
    <div inert={!open} style={open ? undefined : { height: 0, overflow: "hidden" }}>
      {children}
    </div>
  )
}

/** Pixels per module, and the modules of white around the code without which scanners miss it on a dark ground. */
const MODULE = 4
const QUIET_ZONE = 4

/** Drawn here: the text holds the secret, which must reach no other service. */
function QrCode({ text }: { text: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Drawn in an effect because the canvas doesn't exist during rendering. An error is caught here,
  // since one that escapes an effect would tear down the React tree; the user can still enter the
  // secret by hand.
  useEffect(() => {
    try {
      drawQrCode(canvas.current!, text)
    } catch (error) {
      reportLog(error)
    }
  }, [text])
  const look = { display: "block", margin: "0 auto", maxWidth: "100%", imageRendering: "pixelated" } as const
  return <canvas ref={canvas} role="img" aria-label="QR code" className={cssClass(look)} />
}

function drawQrCode(canvas: HTMLCanvasElement, text: string) {
  // Type 0 lets the library pick the smallest code that holds the text, and "M" is the medium
  // level of error correction. The size is therefore known only after `make`.
  const code = qrcode(0, "M")
  code.addData(text)
  code.make()
  // A code of 29 modules gives (29 + 2 * 4) * 4 = 148 pixels a side. Setting the size also resets
  // the context, so the shift below doesn't add up when the text changes.
  canvas.width = canvas.height = (code.getModuleCount() + 2 * QUIET_ZONE) * MODULE
  const context = canvas.getContext("2d")!
  // A canvas starts out transparent, so the white margin has to be painted, and before the code,
  // which it would otherwise cover.
  context.fillStyle = "#fff"
  context.fillRect(0, 0, canvas.width, canvas.height)
  // Moves the origin by 4 * 4 = 16 pixels both ways, because the library draws from the origin and
  // knows nothing of the margin.
  context.translate(QUIET_ZONE * MODULE, QUIET_ZONE * MODULE)
  code.renderTo2dContext(context, MODULE)
}
