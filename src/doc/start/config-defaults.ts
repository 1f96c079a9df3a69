/*
 * Builds the settings that features start from. The values that depend on nothing but the platform
 * flags stand in one function, and the `Configuration` type takes its members from what that
 * function returns, so a value and its type can't drift apart. The exported function spreads those
 * values into a new object and adds the ones that need the page's address or belong to several
 * features. Nothing is kept between calls: each one builds all objects and lists anew, so a change
 * to one result doesn't reach the next.
 */
import type { Configuration } from "../../metal/keys"
import { platformFlags } from "../../org/platform/flags"
import { withoutTokens } from "../../org/util/link-token"

const under = (prefix: string, ...names: string[]) => names.map(name => prefix + name)

/** What no feature has declared: each key has the type of its value. */
const defaults = () => ({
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
    access: { apiKey: "", authDomain: "", projectId: "", storageBucket: "", messagingSenderId: "", appId: "" },
    messaging: { vapidKey: "" },
  },
})

/**
 * Read off the returned object, so a key added there is declared at once. Literals widen on the
 * way: `cols: 24` becomes a number and the names in `sections` become plain strings, which lets
 * other values of the same type take their place.
 */
type Defaults = ReturnType<typeof defaults>

/**
 * Merges into the interface that the import at the top names. The path has to lead to that same
 * module, or the keys would be declared where nobody looks them up.
 */
declare module "../../metal/keys" {
  // The body stays empty because the members come from `Defaults`. A feature that declares one of
  // these keys itself, with a type that doesn't fit, gets a compile error here.
  interface Configuration extends Defaults {}
}

/** The settings that features start with. The user's plug-ins may change them afterwards. */
export async function cnf(): Promise<Record<string, unknown>> {
  // The spread comes first and is shallow: a key repeated below it replaces the whole default. A
  // `slash` entry with only a `menu`, for instance, would lose `hint`. The flags and the address
  // are read during the call, so the flags must be set by then; without a `location` the address
  // is empty. `satisfies` checks the entries against `Configuration`, though callers receive them
  // as unknown values.
  return {
    ...defaults(),
    bookkeeper: { shared: { app: "desktop", url: withoutTokens(globalThis.location?.href ?? "") } },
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
  } satisfies Partial<Configuration>
}
