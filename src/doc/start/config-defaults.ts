import type { Configuration } from "../../metal/keys"
import { platformFlags } from "../../org/platform/flags"
import { withoutTokens } from "../../org/util/link-token"

declare module "../../metal/keys" {
  interface Configuration {
    "marketing::default-guide": string
    "mentions:unknown:title": string
    "updates:unread-descendants-count-to-collapse": number
    "left-bar": { sections: string[] }
    location: { autotitle: { on: boolean; noname: string } }
    dashboard: {
      cols: number
      tileSize: { width: number; height: number }
      rowHeight: number
      defaultLayout: unknown[]
    }
    "global-search": { ranking: { criteria: Record<string, number> } }
    "mobile-accessory:controls": string[]
    /** The address of each slide's picture. */
    "intro.images": string[]
    "help.dialog.panes": string[]
    "mobile-more.menu.groups": string[][]
    "layout.mouse.more-menu.groups": string[][]
    "item-type-picker": string[]
    "item-selection-menu": string[]
    item: { shape: [pattern: Record<string, unknown>, patch: Record<string, unknown>][] }
    "item:name:hoverButtons": string[]
    slash: { hint: boolean; menu: { name: string; cmds: string[] }[] }
    templates: { browser: { user: string; prefix: string } }
    "push-messaging": { access: Record<string, string>; messaging: { vapidKey: string } }
  }
}

const under = (prefix: string, ...names: string[]) => names.map(name => prefix + name)
const settings = (...names: string[]) => Object.fromEntries(names.map(name => [name, ""]))

/** The settings that features start with. The user's plug-ins may change them afterwards. */
export async function cnf(): Promise<Record<string, unknown>> {
  return {
    "marketing::default-guide": "onboardingExperiment",
    "mentions:unknown:title": "Unknown",
    "updates:unread-descendants-count-to-collapse": 20,
    "left-bar": { sections: ["calendar:left-bar-section", "starred:left-bar-section", "home:left-bar-section"] },
    location: {
      autotitle: {
        on: !platformFlags.desktopApp,
        noname: platformFlags.mobileLayout ? "Plorin" : "Plorin - Organize your brain.",
      },
    },
    bookkeeper: { shared: { app: "desktop", url: withoutTokens(globalThis.location?.href ?? "") } },
    dashboard: { cols: 24, tileSize: { width: 8, height: 10 }, rowHeight: 20, defaultLayout: [] },
    "global-search": {
      ranking: {
        criteria: {
          name: 1,
          note: 1,
          level: 1,
          position: 1,
          starred: 1,
          completed: 1,
          lastModified: 1,
          childrenCount: 1,
          header: 1,
          tag: 1,
          BIU: 1,
        },
      },
    },
    "product-analytics": {
      throttling: {
        on: true,
        whitelist: {
          "Guides: Started": true,
          "Guides: Finished": true,
          "Guides: Step Taken": true,
          "Template: Browsed": true,
          "Template: Embedded": true,
        },
      },
    },
    "mobile-accessory:controls": [
      "outdent",
      "indent",
      "complete",
      "note",
      "hash-tag",
      "format-bold",
      "format-italic",
      "format-underline",
      "color",
      "at-tag",
      "dates",
      "camera",
      "inline-link",
      "inline-mirror",
      "dismiss-keyboard",
    ],
    "intro.images": under("/media/help/intro-", "focus.gif", "organise.gif", "find.gif"),
    "help.dialog.panes": under("help.dialog.panes:", "features", "examples", "commands", "support"),
    "mobile-more.menu.groups": [
      ["undo-redo"],
      ["type-picker"],
      ["star"],
      ["updates", "mentions"],
      ["share", "export"],
      ["expand-all", "collapse-all"],
      ["delete"],
      ["font-size", "show-complete", "settings", "trash"],
    ],
    "layout.mouse.more-menu.groups": [
      ["more-menu.desktop-new-version"],
      ["more-menu.desktop-pin-as-top-window"],
      ["more-menu.share", "more-menu.use-template"],
      under("more-menu.editing.", "undo", "redo", "save"),
      under("more-menu.view.", "expand-all", "collapse-all", "print", "export-all"),
      under("more-menu.settings.", "show-settings-dialog", "show-help-dialog", "report-problem", "show-trash-dialog"),
      under("more-menu.auth.", "log-out", "sign-up", "log-in"),
    ],
    "item-type-picker": under("item-type-picker:", "board", "dashboard", "bullet", "todo"),
    "item-selection-menu": under("item-selection-menu:", "h1", "h2", "p", "todo", "complete", "mirror", "delete"),
    ui: {
      append: [
        ["app:pieces", ["poppy:container", "dialogs:container"]],
        ["app:mobile:pieces", ["poppy:container", "dialogs:container"]],
      ],
    } as Configuration["ui"],
    item: {
      // What a new item takes from the one before it: the first pattern that fits decides.
      shape: [
        [{ fmt: "h1" }, { layoutMode: "p" }],
        [{ fmt: "h2" }, { layoutMode: "p" }],
        [{ fmt: "p" }, { layoutMode: "p" }],
        [{ layoutMode: "h1" }, { layoutMode: "p" }],
        [{ layoutMode: "h2" }, { layoutMode: "p" }],
        [{ layoutMode: "p" }, { layoutMode: "p" }],
        [{ cmnt: true }, { layoutMode: "p" }],
        [{ layoutMode: "cmnt" }, { layoutMode: "p" }],
        [{ layoutMode: "check" }, { layoutMode: "todo" }],
        [{ layoutMode: "todo" }, { layoutMode: "todo" }],
      ],
    },
    "item:name:hoverButtons": ["comment", "read-state-marker", "mark-sign-item-read", "push-people"],
    slash: {
      hint: true,
      menu: [
        {
          name: "Type",
          cmds: under("slash.commands:", "board", "dashboard", "bullet", "todo", "header1", "header2", "paragraph"),
        },
        {
          name: "Actions",
          cmds: under(
            "slash.commands:",
            "upload-file",
            "complete",
            "comment",
            "add-note",
            "reference.dupe",
            "push-people",
            "move-to",
            "share",
            "mirror",
            "copy-link",
            "delete",
          ),
        },
      ],
    },
    templates: { browser: { user: "pl", prefix: "browser-" } },
    // Empty until a deployment names its push service.
    "push-messaging": {
      access: settings("apiKey", "authDomain", "projectId", "storageBucket", "messagingSenderId", "appId"),
      messaging: { vapidKey: "" },
    },
  } satisfies Partial<Configuration>
}
