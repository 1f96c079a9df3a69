import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { DEFAULT_THEME } from "../../../org/kit/style/themes"
import { pageGlobals } from "../../../org/platform/page-globals"
import { getAppState } from "../../../org/state/store"

/** The rules of editable text are made once for each theme, and the setting may change at any time. */
const OUTSIDE_COLOR = "--outside-link-color"

export function putOutsideLinkColor(theme: Theme): void {
  const isQuiet = getAppState().settings.same_color_for_links
  putGlobalStyle(":root", { [OUTSIDE_COLOR]: isQuiet ? theme.linkColor : theme.buttonHoverColorPrimary })
}

/** Adds the look of links to that of editable text. Links to our own pages are quieter than those that lead away. */
export function addLinkStyles(rules: StyleRecord, theme: Theme): void {
  const own = [...new Set(["/", location.origin, pageGlobals.PUBLIC_URL])].filter(Boolean)
  rules[".contentLink"] = {
    color: `var(${OUTSIDE_COLOR})`,
    cursor: "pointer",
    textDecoration: "underline",
    "b, i": { fontWeight: "inherit", fontStyle: "inherit" },
    u: { textDecoration: "none" },
    "@media print": { color: DEFAULT_THEME.linkColor },
  }
  rules[own.map(origin => `.contentLink[href^="${origin}"]`).join(", ")] = { color: theme.linkColor }
}
