/*
 * Shows a dialog that lists, browser by browser, the manual steps for deleting this site's data.
 * The lists are constants built once when the module loads. On drawing, the component joins each
 * of them with the shared closing steps and puts a warning on top if there are unsent changes.
 */
import { ioc } from "../../metal/registries"
import { DialogParagraph, DialogTitle } from "../../org/kit/layers/dialog-text"
import { cssClass } from "../../org/kit/style/css-class"
import { hasUnsentData } from "../commands/page/log-out"

/** Without the service a browser's session cannot be ended from the page: the user has to remove its data himself. */
export function showOfflineLogoutDialog(): void {
  ioc("dialogs").show(<OfflineLogout />)
}

/**
 * Hostname leaves out the port: on localhost:3000 the step asks to search for “localhost”.
 */
const search = `Search for “${globalThis.location?.hostname}”`

/**
 * The keys serve as headings and as React keys, and their order here is the order in the dialog.
 */
const stepsByBrowser = {
  Chrome: [
    "Open a new tab and go to chrome://settings/content/all",
    search,
    "Delete the data of all sites that are found",
  ],
  Safari: ["Open a new tab, then Settings, Privacy, “Manage Website Data”", search, "Click “Remove All”"],
  Firefox: [
    "Open a new tab, go to about:preferences#privacy and click “Manage Data”",
    search,
    "Click “Remove All Shown”, then “Save Changes”",
  ],
  "MS Edge": [
    "Open a new tab and go to edge://settings/clearBrowserData",
    "Clear cookies, saved website data and cached files",
  ],
}
/**
 * Appended to each list above. The step's text is its React key, so no text may occur twice in a
 * joined list.
 */
const lastSteps = ["Reload this tab", "It should fail to load. If you see this notice, please try it again."]

function OfflineLogout() {
  return (
    <>
      <DialogTitle>Logging out while offline</DialogTitle>
      <DialogParagraph>
        Because you are currently offline, you must follow the following steps to logout out manually in your browser:
      </DialogParagraph>
      {hasUnsentData() && (
        <DialogParagraph>
          <b>Some changes aren't saved yet. They exist only on this device, and these steps would delete them, too.</b>
        </DialogParagraph>
      )}
      {Object.entries(stepsByBrowser).map(([browser, steps]) => (
        <DialogParagraph key={browser}>
          <b>{browser}</b>
          {[...steps, ...lastSteps].map(step => (
            <span key={step} className={cssClass({ display: "list-item", marginLeft: 16 })}>
              {step}
            </span>
          ))}
        </DialogParagraph>
      ))}
    </>
  )
}
