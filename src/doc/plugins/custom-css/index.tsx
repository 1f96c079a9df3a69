/*
 * Wires the user's style sheets into the app and draws the dialog that edits them. At the start
 * the manager is armed and puts the stored sheets on the page; the dialog edits the manager's
 * first sheet, or a blank one while there is none. A save goes through the storage, which tells
 * its watchers, so the manager takes new sheets and the dialog goes on with the saved text.
 */
import { observer } from "mobx-react-lite"
import { useEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { CustomCss, CustomCssManager, CustomCssStorage, type StoredSheet } from "./custom-css"

declare module "../../../metal/keys" {
  interface Services {
    "custom-css:css-manager": CustomCssManager
    "custom-css:css-storage": CustomCssStorage
  }
  interface SlotProps {
    "dialogs:custom-css": Record<never, never>
  }
}

declare module "../../classes/item" {
  interface Metadata {
    customCss?: { all: StoredSheet[] }
  }
}

/** The user's own style sheets. No menu opens their editor: `ioc("dialogs").show("dialogs:custom-css")` does. */
const customCssProvider: Provider = {
  register(app) {
    app.resolver("custom-css:css-manager", () => new CustomCssManager())
    // Watchers are kept on the storage instance, so the manager's `watch` and a sheet's `put` must
    // get the same one, or a save would not reach the page.
    app.resolver("custom-css:css-storage", () => new CustomCssStorage())
    uiDecorators.decorate("dialogs:custom-css", () => (
      <CustomCssDialog manager={app.resolve("custom-css:css-manager")} />
    ))
    hooks.before("app:init", () => app.resolve("custom-css:css-manager").arm())
  },
}

export default customCssProvider

const CustomCssDialog = observer(function CustomCssDialogView({ manager }: { manager: CustomCssManager }) {
  const theme = useTheme()
  // Kept in state so that typed text outlives a new rendering while the manager has no sheet yet.
  const [newSheet] = useState(() => CustomCss.empty("default"))
  const sheet = manager.all[0] ?? newSheet

  // A broken sheet may hide this very dialog, so the sheets rest from its opening until the next save.
  useEffect(() => {
    manager.ejectAll()
    return () => {
      // Built from the stored text, because `inject` writes the current one: closing with unsaved
      // edits brings the saved sheet back and leaves the typing off the page.
      for (const { _id, text } of manager.all) CustomCss.fromObj({ _id, text: text.stored }).inject()
    }
  }, [manager])

  const areaLook = {
    boxSizing: "border-box",
    width: "100%",
    margin: "20px 0 12px",
    padding: 8,
    border: `1px solid ${theme.inputBorder}`,
    borderRadius: 4,
    outline: "none",
    background: theme.inputBackground,
    color: theme.inputTextColor,
    font: "13px/18px monospace",
    resize: "vertical",
    "&:focus": { borderColor: theme.inputBorderFocused },
  } as const
  // Emptying the field can't remove a sheet, since an empty edit counts as none and the stored
  // text shows again. So Remove passes an empty text itself, and appears only while something is
  // stored.
  return (
    <>
      <DialogTitle>Custom CSS</DialogTitle>
      <textarea
        aria-label="Custom CSS"
        data-autofocus
        rows={15}
        spellCheck={false}
        className={cssClass(areaLook)}
        value={sheet.text.current}
        onChange={({ target }) => sheet.text.update(target.value)}
      />
      <div className={cssClass({ display: "flex", alignItems: "center", gap: 8 })}>
        <div role="status" className={cssClass({ flexGrow: 1, fontSize: 14 })}>
          {statusOf(sheet)}
        </div>
        {sheet.text.stored && (
          <Button large buttonStyle={ButtonStyle.Secondary} onClick={() => sheet.persist("")}>
            Remove
          </Button>
        )}
        <Button large buttonStyle={ButtonStyle.Primary} disabled={sheet.text.same} onClick={() => sheet.persist()}>
          Save
        </Button>
      </div>
    </>
  )
})

/**
 * The last attempt is asked before the text: a failure stays in view while the user types on,
 * until another save starts.
 */
function statusOf({ persisting: { status }, text }: CustomCss): string {
  if (status.name === "RUNNING") return "💾 Saving..."
  if (status.name === "FAILED") return `🐞 Error: ${status.error}`
  return text.same ? "✅ CSS is saved" : "✏\ufe0fCSS has changes"
}
