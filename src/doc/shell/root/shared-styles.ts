/*
 * Turns a theme into a table of selectors and styles and puts each of them into the page as a
 * global style. The elements are drawn elsewhere and get these looks by carrying the class names,
 * so renaming a selector here needs the same change there.
 */
import { COLOR_GREEN_DARK, COLOR_RED } from "../../../org/kit/style/colors"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"

/** The looks that several features give their elements by class name. */
export function putSharedStyles(theme: Theme): void {
  // `Object.entries` gives the selectors in the order in which they are written below.
  for (const [selector, record] of Object.entries(sharedStyles(theme))) putGlobalStyle(selector, record)
}

/**
 * A function, because many colours come from the theme: the table has to be built again for
 * another one. In a nested key, `&` stands for the selector around it. The primary button names
 * two classes, so it outweighs the plain `.fancyButton` by more than its place in the table.
 * `.contentPreviewScroller` is positioned because the backdrop is: a positioned element is painted
 * over its unpositioned siblings.
 */
const sharedStyles = (theme: Theme): Record<string, StyleRecord> => ({
  ".closeExpandedNote": { fontSize: 11, fontWeight: "bold", cursor: "pointer", color: theme.gray4 },
  ".closeNoteChrevron": { width: 10, fill: "currentColor", verticalAlign: "middle" },
  ".controls > a": { marginLeft: 10 },
  ".fancyButton, input[type=submit].submit.fancyButton": {
    display: "inline-block",
    border: 0,
    borderRadius: 12,
    padding: "5px 12px",
    fontWeight: "bold",
    cursor: "pointer",
    backgroundColor: theme.gray5,
    color: theme.gray1,
    "&:hover": { backgroundColor: theme.gray4, textDecoration: "none" },
    "&:active": { opacity: 0.8 },
    "&.big": { padding: "10px 20px" },
    "&.small": { padding: "3px 5px", fontSize: 11 },
  },
  ".fancyButton.fancyButton--primary": {
    backgroundColor: theme.accent,
    color: "#fff",
    "&:hover": { backgroundColor: theme.buttonHoverColorPrimary },
  },
  ".border": { border: "1px solid" },
  ".notice": {
    padding: "8px 12px",
    border: "1px solid #eedc94",
    borderRadius: 6,
    color: "#333",
    background: "#fffbe0",
  },
  ".tooltip--success": { background: COLOR_GREEN_DARK },
  ".tooltip--error": { background: COLOR_RED },
  ".contentLinkImage": {
    position: "relative",
    "&:hover": { zIndex: 1 },
    "&::after": {
      content: "''",
      position: "absolute",
      top: 4,
      left: 4,
      width: 6,
      height: 6,
      backgroundColor: theme.gray4,
    },
  },
  ".contentPreviewPane": {
    position: "fixed",
    inset: 0,
    zIndex: 100,
    textAlign: "center",
    color: "#eee",
    ...(platformFlags.mobileLayout && { overflowY: "auto" }),
  },
  ".contentPreviewPane__bg": { position: "absolute", inset: 0, backgroundColor: "#000", opacity: 0.7 },
  ".contentPreviewScroller": { position: "relative", height: "100%", overflow: "auto", padding: "3em 0 20em" },
  ".contentPreviewImageContainer": {
    display: "inline-block",
    minWidth: 24,
    minHeight: 24,
    border: "10px solid #fff",
    backgroundColor: "#fff",
  },
  ".contentPreview": { display: "block", maxWidth: "100%" },
  ".contentPreviewSourceLink": {
    display: "inline-block",
    maxWidth: 300,
    overflow: "hidden",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
  },
})
