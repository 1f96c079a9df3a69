import { important } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { Theme } from "../../../org/kit/style/theme"
import { DEFAULT_THEME } from "../../../org/kit/style/themes"
import { HEADER_HEIGHT, NAME_LEFT_OVERHANG } from "../../../org/kit/style/units"
import { putRowStyles } from "../../ui/item/row-styles"
import { putSharedStyles } from "./shared-styles"

/** The rules of the whole page in a theme and a font. */
export function applyGlobalStyles(theme: Theme, font: FontMetrics): void {
  putGlobalStyle(":root", {
    "--sat": "env(safe-area-inset-top)",
    "--sar": "env(safe-area-inset-right)",
    "--sab": "env(safe-area-inset-bottom)",
    "--sal": "env(safe-area-inset-left)",
    "--name-left-overhang": `${NAME_LEFT_OVERHANG}px`,
    WebkitTapHighlightColor: "transparent",
    // The caret stops below the header, and a little above the window's edge.
    scrollPadding: `${HEADER_HEIGHT + 20}px 0 40px`,
  })
  putGlobalStyle("a", {
    color: "inherit",
    textDecoration: "none",
    cursor: "pointer",
    "&:hover": { textDecoration: "underline" },
  })
  putGlobalStyle("body", {
    minHeight: "100%",
    margin: 0,
    "@media screen": { paddingRight: "calc(var(--scroll-bar-room, 0px) + var(--right-bar-width, 0px))" },
    textSizeAdjust: "100%",
    background: theme.background,
    color: theme.defaultFontColor,
    fontFamily: font.fontFamily,
    fontSize: font.defaultFontSize,
    fontWeight: font.fontWeight,
    userSelect: "none",
    "@media print": { background: DEFAULT_THEME.background, color: DEFAULT_THEME.defaultFontColor },
  })
  // Not for "*::before" as well: the browser would work out a look for two more parts of every element it draws.
  putGlobalStyle("@media (prefers-reduced-motion: reduce)", { "*": { transition: "none !important" } })
  // High contrast leaves backgrounds out, and with them what nothing else shows.
  putGlobalStyle("@media (forced-colors: active)", {
    ".addedToSelection::before, .menuItem.active, [aria-selected=true], [aria-current=date], .contentMatch": {
      outline: important("2px solid Highlight"),
      outlineOffset: -2,
    },
    ".item-checkbox, .dropLine": { forcedColorAdjust: "none" },
  })
  // Not "clip": the browser must be able to scroll sideways to a caret in a deep row.
  putGlobalStyle("#app", { overflow: "hidden", "@media print": { overflow: "visible" } })
  putGlobalStyle(".project.animatingShowChildren .noted > .notes > .content", { WebkitLineClamp: "inherit" })
  putGlobalStyle("#cutAndCopyDetectionContainer", {
    position: "absolute",
    left: -9999,
    height: 10,
    opacity: 0,
    display: "none",
    userSelect: "text",
  })
  putSharedStyles(theme)
  putGlobalStyle("::-webkit-scrollbar", theme.webkitScrollbar)
  putGlobalStyle("::-webkit-scrollbar-track", theme.webkitScrollbarTrack ?? {})
  putGlobalStyle("::-webkit-scrollbar-thumb", theme.webkitScrollbarThumb)
  putGlobalStyle("::-webkit-scrollbar-thumb:hover", theme.webkitScrollbarThumbHover ?? {})
  putRowStyles(theme)
}
