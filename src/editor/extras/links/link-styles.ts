import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { DEFAULT_THEME } from "../../../org/kit/style/themes"
import { pageGlobals } from "../../../org/platform/page-globals"
import { getAppState } from "../../../org/state/store"

/** Adds the look of links to that of editable text. Links to our own pages are quieter than those that lead away. */
export function addLinkStyles(rules: StyleRecord, theme: Theme): void {
  const own = [...new Set([location.origin, pageGlobals.PUBLIC_URL])].filter(Boolean)
  rules[".contentLink"] = {
    color: getAppState().settings.same_color_for_links ? theme.linkColor : theme.buttonHoverColorPrimary,
    cursor: "pointer",
    textDecoration: "underline",
    "b, i": { fontWeight: "inherit", fontStyle: "inherit" },
    u: { textDecoration: "none" },
    "@media print": { color: DEFAULT_THEME.linkColor },
  }
  if (own.length) rules[own.map(origin => `.contentLink[href^="${origin}"]`).join(", ")] = { color: theme.linkColor }
}
