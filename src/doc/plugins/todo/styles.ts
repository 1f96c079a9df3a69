import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import { OVERHANG } from "../../ui/item/row-styles"

export function putTodoStyles(theme: Theme): void {
  const { mobileLayout } = platformFlags
  const colors = (ground: string, color: string): StyleRecord => ({
    color,
    "> .item-checkbox-ground": { backgroundColor: ground },
  })

  // The parts lie on each other in one grid cell: positioned, each would be a layer that makes typing dearer.
  putGlobalStyle(".item-checkbox", {
    display: "grid",
    placeItems: "center",
    gridTemplate: "100% / 100%",
    width: "1em",
    height: "100%",
    fontSize: mobileLayout ? "1em" : 14,
    marginRight: mobileLayout ? "0.5em" : 7,
    // By name: a rule for "*" is tried on every element of the page.
    "> span, > svg, > input": { gridArea: "1 / 1" },
    "> .item-checkbox-ground": { width: "1em", height: "1em", borderRadius: 2 },
    // The icon's square takes three quarters of it, and has to end where the ground does.
    "> .icon": { fontSize: "calc(4em / 3)" },
    "> .item-checkbox-ground, > .icon": { pointerEvents: "none" },
    "> input": { appearance: "none", width: "100%", height: "100%", margin: 0, cursor: "pointer" },
    "> input:disabled": { cursor: "default" },
  })
  putGlobalStyle(".item-checkbox", colors(theme.checkBoxBg, theme.checkBoxColor))
  if (!mobileLayout) putGlobalStyle(".item-checkbox:hover", colors(theme.checkBoxBgHover, theme.checkBoxColorHover))
  putGlobalStyle(".item-checkbox.checked", colors(theme.checkBoxBgCompete, theme.checkBoxColorCompete))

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
