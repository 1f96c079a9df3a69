/*
 * Builds the application menu as plain data from the platform, the spellcheck setting and the
 * actions on offer. It shows nothing by itself. The spellcheck label is fixed when the template is
 * built, so a changed setting appears only in a template built afterwards. Entries that don't
 * apply are spread in as empty lists and leave no gap.
 */
import type { MenuEntry, WindowPage } from "./shell"

export interface MenuActions {
  platform: NodeJS.Platform
  spellcheck: boolean
  toggleSpellcheck(): void
  reload(page: WindowPage): void
  /** Absent without a help centre. */
  openHelpCentre?: () => void
  /** Absent without a support page. */
  askForHelp?: () => void
}

/**
 * The same object stands at each separator of the template, so a change to one would change them
 * all.
 */
const separator: MenuEntry = { type: "separator" }
/**
 * Makes entries with a role and nothing else, in the order of the names.
 */
const roles = (...names: string[]): MenuEntry[] => names.map(role => ({ role }))

/** The application menu. The labels of roles are the platform's. */
export function menuTemplate(actions: MenuActions): MenuEntry[] {
  const mac = actions.platform === "darwin"
  // Gives an empty list off macOS, so its result must be spread into a submenu, not placed there
  // as an entry.
  const onMac = (...entries: MenuEntry[]) => (mac ? entries : [])
  // Filled before the template is put together, since an empty list leaves out the whole Help
  // menu.
  const help: MenuEntry[] = []
  if (actions.openHelpCentre) help.push({ label: "Search Knowledge Base", click: actions.openHelpCentre })
  if (actions.askForHelp) help.push({ label: "Ask For Help", click: actions.askForHelp })
  return [
    ...onMac({
      label: "Plorin",
      submenu: [
        ...roles("about"),
        separator,
        ...roles("services"),
        separator,
        ...roles("hide", "hideOthers", "unhide"),
        separator,
        ...roles("quit"),
      ],
    }),
    {
      label: "Edit",
      submenu: [
        ...roles("cut", "copy", "paste", "pasteAndMatchStyle", "delete", "selectAll"),
        separator,
        { label: `Turn spellcheck ${actions.spellcheck ? "off" : "on"}`, click: actions.toggleSpellcheck },
        ...onMac(separator, { label: "Speech", submenu: roles("startSpeaking", "stopSpeaking") }),
      ],
    },
    {
      label: "View",
      submenu: [
        { label: "Reload", accelerator: "CmdOrCtrl+R", click: page => page && actions.reload(page) },
        {
          label: "Toggle Developer Tools",
          accelerator: mac ? "Alt+Command+I" : "Ctrl+Shift+I",
          // A click can come without a page, and then does nothing.
          click: page => page?.toggleDevTools(),
        },
        separator,
        { role: "resetZoom" },
        { role: "zoomIn", accelerator: "CmdOrCtrl+=" },
        { role: "zoomOut" },
        separator,
        { role: "togglefullscreen" },
      ],
    },
    {
      role: "window",
      submenu: mac
        ? [
            { label: "Close", accelerator: "CmdOrCtrl+W", role: "close" },
            { label: "Minimize", accelerator: "CmdOrCtrl+M", role: "minimize" },
            { label: "Zoom", role: "zoom" },
            separator,
            { label: "Bring All to Front", role: "front" },
          ]
        : roles("minimize", "close"),
    },
    ...(help.length ? [{ role: "help", submenu: help }] : []),
  ]
}
