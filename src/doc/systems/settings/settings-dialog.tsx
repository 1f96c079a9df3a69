/*
 * Draws the settings as a column of sections whose controls read the app's state and write back to
 * it through `changeSettings` or the handlers of `useSettingToggle`. Between the built-in sections
 * stand those collected by firing the `Settings` `register` event, so other parts of the app can
 * add their own. Some entries are drawn only on certain platforms, as `platformFlags` tells.
 * Connecting and restoring backups happens on pages of the server, outside the dialog, which is
 * why the settings are fetched again after the user returns from connecting.
 */
import { type MouseEvent, useEffect, useState } from "react"
import { ioc, reactor, uiDecorators } from "../../../metal/registries"
import { ajax } from "../../../org/envoy"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { reportLog } from "../../../org/errors/report"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { Dropdown, DropdownOption } from "../../../org/kit/controls/dropdown"
import { ToggleRow } from "../../../org/kit/controls/toggle-row"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { highlightSettingsSection, SettingsRow, SettingsSection } from "../../../org/kit/layers/settings-section"
import { COLOR_BLUE, COLOR_GRAY_3 } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { supplyFonts } from "../../../org/kit/style/font-faces"
import { FONT_OPTIONS, getFont } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { THEME_OPTIONS } from "../../../org/kit/style/themes"
import { platformFlags } from "../../../org/platform/flags"
import { Platform } from "../../../org/platform/ports"
import { useAppState } from "../../../org/state/react-bindings"
import { BUILD_VERSION } from "../../../org/util/build"
import { copyTextToClipboard } from "../../../org/util/clipboard"
import { ServerUrl } from "../../../org/util/server-url"
import { Feature } from "../../features/feature"
import { changeSettings } from "../../settings/change-settings"
import { fetchSettings } from "../../settings/settings-requests"
import { useSettingToggle } from "../../settings/use-setting-toggle"
import { showReportProblemDialog } from "../../shell/report-problem"
import { Account } from "./account/account"
import { DeleteAccountSection } from "./account/delete-account"
import { MailWhereabouts } from "./mail-whereabouts"

/** Every setting of the user, in one column of sections. It keeps no state of its own. */
export function SettingsDialog({ highlight }: { highlight?: string }) {
  // Whether a feature has a section depends on the state, such as on its switch.
  useAppState()
  // Fired at each render with a new empty list, so sections don't pile up from one render to the
  // next. The titles serve as React keys below and so must differ from each other. Each section
  // has its own error boundary, so one that throws while rendering leaves the others standing.
  const { sections } = reactor.fire("Settings", "register", { sections: [] })
  // An effect, because the section can only be found once the column is in the document. It runs
  // again only when `highlight` changes, so other renders don't scroll the user back.
  useEffect(() => {
    if (highlight) highlightSettingsSection(highlight)
  }, [highlight])
  return (
    <div style={{ marginRight: 32 }}>
      <DialogTitle>
        Settings <VersionBadge />
      </DialogTitle>
      <Account />
      <AppearanceSection />
      <BackupSection />
      {sections.map(({ title, Options }) => (
        <ErrorBoundary key={title}>
          <SettingsSection title={title}>
            <Options />
          </SettingsSection>
        </ErrorBoundary>
      ))}
      <OtherSection />
      <ExperimentalFeaturesSection />
      {platformFlags.mobileLayout && (
        <Button buttonStyle={ButtonStyle.Secondary} style={{ marginTop: 32 }} onClick={() => showReportProblemDialog()}>
          Report a problem
        </Button>
      )}
      <DeleteAccountSection />
    </div>
  )
}

function VersionBadge() {
  const theme = useTheme()
  const [isCopied, setCopied] = useState(false)
  // Takes the "copied!" note away after 1.2 seconds. Another successful click within that time
  // sets true over true, which is no change, so the effect doesn't run again and the first timer
  // still counts. The cleanup stops the timer if the dialog closes earlier.
  useEffect(() => {
    if (!isCopied) return
    // The last argument is handed on by `setTimeout`, so this calls `setCopied(false)`.
    const timer = setTimeout(setCopied, 1200, false)
    return () => clearTimeout(timer)
  }, [isCopied])
  // Strips the browser's button look so that the version reads as small text beside the title,
  // while it stays reachable by keyboard. `focusRing` comes last, so its properties win over those
  // above.
  const look = {
    padding: 0,
    border: "none",
    background: "none",
    color: theme.gray3,
    fontFamily: "inherit",
    fontSize: 10,
    cursor: isCopied ? "default" : "pointer",
    ...focusRing,
  }
  // The result of the copying becomes the state, so the note doesn't appear when the text could
  // not be copied.
  const copy = () => setCopied(copyTextToClipboard(BUILD_VERSION.formatted))
  return (
    <button type="button" title="Copy the version" className={cssClass(look)} onClick={copy}>
      {BUILD_VERSION.formatted}
      {isCopied && <span className={cssClass({ color: theme.noticeMessageBackground })}> copied!</span>}
    </button>
  )
}

/** These options are drawn in their own font. */
const previewedFonts = ["system", "helvetica", "times", "courier", "openDyslexic"]

function AppearanceSection() {
  const { settings } = useAppState()
  // The setting asks whether links have the same color as text, so on means "Gray" and off means
  // "Blue" in the dropdown below.
  const grayLinks = useSettingToggle("same_color_for_links")
  // Requested once when the section mounts, and not when the dropdown opens, so that the fonts
  // have a head start before their options are seen. Nothing waits for them.
  useEffect(() => {
    for (const name of previewedFonts) void supplyFonts(getFont(name).fontFamily)
  }, [])
  return (
    <SettingsSection title="Appearance">
      <SettingsRow label="Theme">
        <Dropdown large label="Theme">
          {THEME_OPTIONS.filter(({ isMobile }) => isMobile || !platformFlags.mobileLayout).map(option => (
            <DropdownOption
              key={option.name}
              label={option.prettyName}
              isSelected={settings.theme === option.name}
              onSelect={() => changeSettings({ theme: option.name })}
            />
          ))}
        </Dropdown>
      </SettingsRow>
      <SettingsRow label="Font">
        <Dropdown large label="Font" className="dropdownFont">
          {FONT_OPTIONS.map(({ name, prettyName }) => (
            <DropdownOption
              key={name}
              label={prettyName}
              isSelected={settings.font === name}
              onSelect={() => changeSettings({ font: name })}
              {...(previewedFonts.includes(name) && {
                className: `fontOption ${name}`,
                style: { fontFamily: getFont(name).fontFamily },
              })}
            />
          ))}
        </Dropdown>
      </SettingsRow>
      <SettingsRow label="External link style">
        <Dropdown large label="External link style">
          <DropdownOption label="Blue" isSelected={!grayLinks.on} onSelect={grayLinks.turnOff} />
          <DropdownOption label="Gray" isSelected={grayLinks.on} onSelect={grayLinks.turnOn} />
        </Dropdown>
      </SettingsRow>
      {uiDecorators.render("settings:appearance", drawPieces, { pieces: [] })}
    </SettingsSection>
  )
}

function BackupSection() {
  const backup = useSettingToggle("backup_to_dropbox")
  // Switching on also needs the user's consent at Dropbox, which is given on a page of the server;
  // switching off needs nothing more.
  const toggle = () => {
    backup.toggle()
    // `backup.on` is still the value of the render that this handler belongs to, from before the
    // toggle. If it is true, the click has just switched the backup off, and no page is opened.
    if (backup.on) return
    // The visit may change the setting on the server, so it is fetched anew once the page is
    // closed.
    Platform.browser.open(ServerUrl.expand("/authorize_dropbox"), { onClose: fetchSettings })
    // The system's browser never tells that it was closed.
    if (platformFlags.desktopApp) addEventListener("focus", fetchSettings, { once: true })
  }
  return (
    <SettingsSection title="Backup">
      {!platformFlags.nativeIOS && (
        <ToggleRow on={backup.on} onClick={toggle}>
          Auto-backup my Plorin to Dropbox
        </ToggleRow>
      )}
      <Button
        href={ServerUrl.expand("/accounts/restore_from_backup")}
        target="_blank"
        rel="noopener"
        onClick={platformFlags.packagedApp ? openBackupsOutside : undefined}
      >
        Restore from a Dropbox backup
      </Button>
    </SettingsSection>
  )
}

/** The system's browser has no session, so it is sent to an address that proves who asks. */
async function openBackupsOutside(event: MouseEvent) {
  // The button is a link that would open its `href` as well. This has to come before the first
  // `await`, since the browser decides about its default action as soon as the handler returns.
  event.preventDefault()
  try {
    // The answer is a path on the server, which is expanded to a full address before it is handed
    // to the browser.
    const { path } = await ajax<{ path: string }>("/api/backups/link", { method: "POST" })
    Platform.browser.open(ServerUrl.expand(path))
  } catch (error) {
    // Caught here because nobody awaits a click handler: the rejection would otherwise go
    // unhandled and the user would see nothing happen.
    reportLog(error)
    ioc("messages").failure("Your backups could not be opened. Please check your connection and try again.")
  }
}

const SUMMARY_NOTE =
  "Note: enabling this option means all content you add to Plorin will be emailed to you. You'll receive a breakdown " +
  "of the number of additions, edits, moves, completions, uncompletions and deletions made the previous day – both in " +
  "private and shared lists. If collaborators in shared lists have made any changes, the summary will indicate who " +
  "has done what."

function OtherSection() {
  const shortcuts = useSettingToggle("show_keyboard_shortcuts")
  // The setting is stored the other way round from how the switch reads. With the setting off, the
  // switch is on and the mails are sent; a click turns the setting on and the switch off. That is
  // why `on` is negated below while `toggle` is passed as it is.
  const noSummary = useSettingToggle("unsubscribe_from_summary_emails")
  return (
    <SettingsSection title="Other">
      {!platformFlags.mobileLayout && (
        <ToggleRow className="showKeyboardShortcuts" on={shortcuts.on} onClick={shortcuts.toggle}>
          Help me learn the keyboard shortcuts
        </ToggleRow>
      )}
      <ToggleRow
        on={!noSummary.on}
        onClick={noSummary.toggle}
        secondaryText={
          <>
            {SUMMARY_NOTE}
            {!noSummary.on && <MailWhereabouts />}
          </>
        }
      >
        Send daily email summaries of changes to my account
      </ToggleRow>
    </SettingsSection>
  )
}

function ExperimentalFeaturesSection() {
  // Passing the state from `useAppState` also subscribes this section to it, so the switches are
  // drawn again after a feature is toggled.
  const features = Feature.visible(useAppState())
  // Without this, the title would stand above an empty section.
  if (!features.length) return null
  return (
    <SettingsSection title="Experimental features">
      {features.map(feature => (
        <ToggleRow
          key={feature.codename}
          className={feature.codename}
          on={feature.on}
          onClick={() => feature.toggle()}
          secondaryText={feature.info?.desc}
        >
          {feature.info?.name}
          <FeatureBadge label={feature.info?.label} />
        </ToggleRow>
      ))}
    </SettingsSection>
  )
}

function FeatureBadge({ label }: { label?: string }) {
  // Other labels, and a feature without `info`, get no badge. This also narrows the label to two
  // values, so whatever isn't "LABS" below is "DEV".
  if (label !== "DEV" && label !== "LABS") return null
  const background = label === "LABS" ? COLOR_BLUE : COLOR_GRAY_3
  const look = { marginLeft: 6, padding: "2px 4px", borderRadius: 3, background, color: "#fff", fontSize: 10 }
  return <span className={cssClass({ ...look, verticalAlign: 1 })}>{label}</span>
}
