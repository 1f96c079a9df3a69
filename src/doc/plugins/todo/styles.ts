import { iconShapes } from "../../../org/kit/icons/icon-shapes"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import { OVERHANG } from "../../ui/item/row-styles"

export function putTodoStyles(theme: Theme): void {
  const { mobileLayout } = platformFlags
  putGlobalStyle(".item-checkbox", {
    appearance: "none",
    display: "block",
    width: "1em",
    height: "100%",
    margin: 0,
    marginRight: mobileLayout ? "0.5em" : 7,
    fontSize: mobileLayout ? "1em" : 14,
    cursor: "pointer",
    background: "center / 1em no-repeat",
    printColorAdjust: "exact",
    "&:disabled": { cursor: "default" },
  })
  putGlobalStyle(".item-checkbox", picture("square", theme.checkBoxBg, theme.checkBoxColor))
  if (!mobileLayout)
    putGlobalStyle(".item-checkbox:hover", picture("square", theme.checkBoxBgHover, theme.checkBoxColorHover))
  putGlobalStyle(".item-checkbox:checked", picture("check-square", theme.checkBoxBgCompete, theme.checkBoxColorCompete))

  // The note's own box has the padding of its place: a title's, a card's.
  const besideBox = (width: number, noteIndent: number | string = width): StyleRecord => ({
    "> .name > .belowName": { boxSizing: "border-box", paddingLeft: width },
    "> .notes > .content": { marginLeft: noteIndent },
  })
  putGlobalStyle(".project.checkmark", {
    // One line high, so that the box stands at the first line's middle in every font, also beside a picture.
    "> .name > .prefix": { flex: "none", alignSelf: "flex-start", height: "1lh" },
    // On touch screens the box grows with the name, whose letters a note's are 0.78 of.
    ...(mobileLayout ? besideBox(32, `${1.5 / 0.78}em`) : besideBox(21)),
    "&.root, &.boardColumn": {
      "> .name > .prefix > .item-checkbox": { fontSize: 22 },
      ...besideBox(mobileLayout ? 33 : 29),
    },
  })
  putGlobalStyle(".project.keeps-bullet:not(.boardColumn, .boardCard) > .name > .expand:not(:hover)", {
    color: theme.arrowColor,
    "> svg": { display: "block" },
  })
  if (mobileLayout) return
  // The box takes the bullet's place, and the bullet shows to its left while the pointer is in the line.
  putGlobalStyle(".project.checkmark:not(.keeps-bullet, .root, .boardColumn, .boardCard, .dashboard-card)", {
    "> .name": { marginLeft: `calc(-21px - ${OVERHANG})`, "&:not(:hover) > .bullet:not(.diamond)": { opacity: 0 } },
    "> .notes > .content": { marginLeft: 0 },
  })
}

/** One background, since a page can have hundreds of boxes: five elements each made scrolling dearer. */
function picture(icon: "square" | "check-square", ground: string, color: string): StyleRecord {
  const svg = iconShapes[icon][0]
    // Without the margin around the icon's square.
    .replace('viewBox="0 0 256 256"', `viewBox="32 32 192 192" color="${color}"`)
    .replace("<path", `<rect x="32" y="32" width="192" height="192" rx="27" fill="${ground}"/><path`)
  return { backgroundImage: `url("data:image/svg+xml,${encodeURIComponent(svg)}")` }
}
