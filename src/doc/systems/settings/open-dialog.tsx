import { type FunctionComponent, isValidElement } from "react"
import { ioc } from "../../../metal/registries"
import { tellNotLoaded } from "../../../org/messages/tell-not-loaded"

type SettingsDialog = FunctionComponent<{ highlight?: string }>

declare module "../../../metal/keys" {
  interface Services {
    /** Fetches the dialog's code. By a key, since flows inside the dialog open it again. */
    "settings:dialog:load": () => Promise<SettingsDialog>
  }
}

let SettingsDialog: SettingsDialog | undefined

/** Opens the settings. The section whose title is `highlight` is scrolled to and blinks. */
export async function showSettingsDialog(highlight?: string): Promise<void> {
  try {
    SettingsDialog ??= await ioc("settings:dialog:load")()
  } catch (error) {
    return tellNotLoaded("The settings", error)
  }
  // With room beside the text for the close button, which stays while that scrolls.
  ioc("dialogs").show(<SettingsDialog highlight={highlight} />, { boxStyles: { maxWidth: 608 } })
}

export function isSettingsDialogOpen(): boolean {
  const content = ioc("dialogs").current?.content
  return isValidElement(content) && content.type === SettingsDialog
}
