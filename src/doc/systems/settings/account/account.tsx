import { type PropsWithChildren, useRef, useState } from "react"
import { hooks } from "../../../../metal/registries"
import { reportLog } from "../../../../org/errors/report"
import { Button, ButtonStyle } from "../../../../org/kit/controls/button"
import { TextInput } from "../../../../org/kit/controls/text-input"
import { SettingsSection } from "../../../../org/kit/layers/settings-section"
import { cssClass } from "../../../../org/kit/style/css-class"
import { platformFlags } from "../../../../org/platform/flags"
import type { UserRecord } from "../../../../org/state/app-state"
import { useAppState } from "../../../../org/state/react-bindings"
import { getAppState, updateState } from "../../../../org/state/store"
import { isValidEmail } from "../../../../org/util/is-valid-email"
import { ServerUrl } from "../../../../org/util/server-url"
import { logoutUser } from "../../../commands/page/log-out"
import { changeSettings } from "../../../settings/change-settings"
import { invalidateInitializationData } from "../../../sync/offline-snapshot"
import { MailWhereabouts } from "../mail-whereabouts"
import { MFA } from "../mfa/mfa-row"
import { ChangePasswordForm } from "./change-password-form"
import { type AccountReply, problemWith, SettingsField, STATUS_WIDTH } from "./settings-field"

declare module "../../../../metal/keys" {
  interface HookValues {
    /** The user's first name, followed directly by the last name. */
    "user:name-changed": string
  }
}

export function Account() {
  return (
    <SettingsSection title="Account">
      <Credentials />
      {platformFlags.mobileLayout && <LogOut />}
      <MFA />
    </SettingsSection>
  )
}

function Credentials() {
  return (
    <>
      <NameRow />
      <EmailRow />
      <PasswordRow />
    </>
  )
}

function LogOut() {
  return (
    <Button buttonStyle={ButtonStyle.Primary} style={{ marginTop: 12 }} onClick={() => logoutUser()}>
      Log out
    </Button>
  )
}

function NameRow() {
  const { user } = useAppState()
  // Kept here until it is saved: in the user's record, a change of the account on another device would replace it.
  const [typed, setTyped] = useState<string>()
  // Runs after the server has accepted the name. The two parts come from its reply, while `text`
  // is the full name as it was submitted.
  const saved = (reply: AccountReply & Pick<UserRecord, "firstName" | "lastName">, text: string) => {
    const { firstName, lastName } = reply
    // Must be read before `changeUser`, or the comparison below would set the new name against
    // itself and the hook would not fire.
    const before = getAppState().user
    changeUser({ firstName, lastName, fullName: text })
    // Drops the draft only if it is still what was saved. Whoever typed "Max" and went on to
    // "Maxi" while the request ran keeps "Maxi"; otherwise the field goes back to showing the
    // record.
    setTyped(now => (now === text ? undefined : now))
    // A save that leaves both parts as they were doesn't call the hook.
    if (firstName !== before.firstName || lastName !== before.lastName) {
      hooks("user:name-changed", firstName + lastName, undefined)
    }
    // Not awaited: the name is already saved, so a failure here is only reported and undoes
    // nothing.
    invalidateInitializationData().catch(reportLog)
  }
  return (
    <Row label="Name">
      <SettingsField
        {...fieldProps}
        endpoint="/change_name"
        name="name"
        label="Name"
        className="inputName"
        value={typed ?? user.fullName ?? ""}
        defaultError={problemWith("changing your name")}
        onChange={({ target }) => setTyped(target.value)}
        onSuccess={saved}
      />
    </Row>
  )
}

function EmailRow() {
  // The user's record follows a change on another device; the setting `email` of this machine doesn't.
  const { email } = useAppState().user
  // A copy for validation only. The field itself starts from `defaultValue` and isn't controlled
  // by this state. Spaces around the address are ignored when it is checked.
  const [typed, setTyped] = useState(email)
  const saved = (_: AccountReply, email: string) => {
    // The address is held in two places, the setting and the user's record, and both have to
    // change; this row reads the record.
    changeSettings({ email })
    changeUser({ email })
    invalidateInitializationData().catch(reportLog)
  }
  return (
    <Row label="Email">
      <SettingsField
        {...fieldProps}
        endpoint="/api/change_email"
        name="email"
        label="Email"
        className="inputEmail"
        defaultValue={email}
        externalValidation={isValidEmail(typed.trim()) ? undefined : "Please include a valid email address"}
        defaultError={problemWith("changing your email")}
        successMessage={
          <div className={cssClass({ padding: 8 })}>
            We’ve sent an email to this address. Please check your email to confirm.
            <MailWhereabouts />
          </div>
        }
        onChange={({ target }) => setTyped(target.value)}
        onSuccess={saved}
      />
    </Row>
  )
}

/**
 * The closed row is a read-only field with a fixed run of 26 characters, which says nothing about
 * the real password or its length. Focus alone opens the form, so the keyboard reaches it as well
 * as a click.
 */
function PasswordRow() {
  const { user } = useAppState()
  const [isOpen, setOpen] = useState(false)
  const rowEnd = useRef<HTMLDivElement>(null)
  // Compared with `false` on purpose: while `hasPassword` is undefined, the usual row is shown.
  // The hooks above must stay before this return.
  if (user.hasPassword === false) {
    return (
      <div className={cssClass({ display: "flex", alignItems: "center", gap: 12, marginTop: 12, fontSize: 15 })}>
        Want a password?
        <Button href={ServerUrl.expand("/accounts/password_reset")} target="_blank" rel="noopener">
          Set Password
        </Button>
      </div>
    )
  }
  // The form is about to be unmounted, and the focus would be lost with it. The empty element at
  // the row's end takes it instead; its `tabIndex` of -1 allows focus from code but keeps it out
  // of the tab order.
  const close = () => {
    setOpen(false)
    // The keyboard stays in the dialog, but not on the field that opens the form: it would do so again.
    rowEnd.current?.focus()
  }
  return (
    <Row label="Password">
      <div className={cssClass({ flexGrow: 1, marginRight: STATUS_WIDTH })}>
        {isOpen ? (
          <ChangePasswordForm onClose={close} />
        ) : (
          <TextInput
            {...fieldProps}
            readOnly
            type="password"
            label="Password"
            value={"x".repeat(26)}
            onFocus={() => setOpen(true)}
          />
        )}
        <div ref={rowEnd} tabIndex={-1} className={cssClass({ outline: "none" })} />
      </div>
    </Row>
  )
}

/**
 * Spread first in each field, so a row's own props win over these.
 */
const fieldProps = {
  autoSelect: true,
  autoComplete: "off",
  spellCheck: false,
  style: { fontSize: 15, lineHeight: "18px" },
}

/**
 * The label stands above the field in the mobile layout and beside it elsewhere, where its minimum
 * width of 96px lines up the fields.
 */
function Row({ label, children }: PropsWithChildren<{ label: string }>) {
  const flexDirection = platformFlags.mobileLayout ? "column" : "row"
  return (
    <div className={cssClass({ display: "flex", flexDirection, marginTop: 12 })}>
      <div className={cssClass({ minWidth: 96, fontSize: 15, lineHeight: "36px" })}>{label}</div>
      {children}
    </div>
  )
}

/**
 * Merges into the state as it is now, not as it was when a row rendered, because a reply may
 * arrive long after. The merge is shallow: a field that isn't named stays, and one that is named
 * is replaced whole.
 */
function changeUser(change: Partial<UserRecord>) {
  updateState({ user: { ...getAppState().user, ...change } })
}
