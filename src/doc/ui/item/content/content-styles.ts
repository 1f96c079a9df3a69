import { hooks } from "../../../../metal/registries"
import { cssClass } from "../../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../../org/kit/style/style-record"
import type { Theme } from "../../../../org/kit/style/theme"
import { platformFlags } from "../../../../org/platform/flags"

const classes = new WeakMap<Theme, string>()

/** The look of editable text, made once for each theme. Features add rules for their formats. */
export function contentClass(theme: Theme): string {
  let name = classes.get(theme)
  if (!name) {
    const rules = baseRules(theme)
    hooks("editor:css", { rules, theme }, undefined)
    name = cssClass(rules)
    classes.set(theme, name)
  }
  return name
}

function baseRules(theme: Theme): StyleRecord {
  return {
    minWidth: 1,
    // Without this the engine stores typed double blanks as other characters, and copied notes lose their lines.
    whiteSpace: "pre-wrap",
    wordBreak: "break-word",
    overflowWrap: "anywhere",
    outline: "none",
    cursor: "text",
    userSelect: "text",
    // A long press picks the item up, and must not select a word as well.
    ...(platformFlags.android && { "&:not([contenteditable])": { userSelect: "none" } }),
    b: { fontWeight: "bold" },
    i: { fontStyle: "italic" },
    u: { textDecoration: "underline" },
    ".contentTag": {
      color: theme.tagColor,
      cursor: "pointer",
      borderRadius: 4,
      "b, i, u": { fontWeight: "inherit", fontStyle: "inherit", textDecoration: "inherit" },
      "&:hover": { backgroundColor: theme.tagBackgroundHover },
      "&.contentTagDeleteHover, &.contentTagDelete:hover": { backgroundColor: "rgba(247, 78, 93, 0.25)" },
      ".project.addedToSelection &:hover": { backgroundColor: "transparent" },
    },
    ".project:not(.addedToSelection) .fullMatch & .contentMatch": { backgroundColor: theme.searchMatchColor },
    ".project.metaMatches:not(.addedToSelection) > .name & .innerContentContainer": {
      backgroundColor: theme.searchMetaMatchColor,
    },
    ".contentCaretContainer": { whiteSpace: "nowrap" },
    ".contentCaret": { display: "inline-block", width: 0 },
    // Blocks that the engine puts in show nothing until the text is drawn again.
    "&:focus div": { opacity: 0, height: 0 },
  }
}

export const placeholderClass = cssClass({
  position: "relative",
  // Names align by their baseline, and this has none.
  alignSelf: "flex-start",
  // As wide as the name, and yet taking no room from its text.
  width: "100%",
  marginInlineEnd: "-100%",
  height: 0,
  "> .contentEditablePlaceholder": {
    position: "absolute",
    top: 0,
    left: 0,
    maxWidth: "100%",
    overflow: "hidden",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    pointerEvents: "none",
    opacity: 0.4,
  },
})
