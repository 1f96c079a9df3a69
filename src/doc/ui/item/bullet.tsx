import { memo } from "react"
import { cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { NAME_LEFT_OVERHANG } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import { clickBullet, pressBullet } from "./bullet-press"
import { firstLineMiddle } from "./first-line-middle"
import { perLook } from "./per-look"
import { highlightRow } from "./row-classes"

const BULLET_SIZE = 18

interface Props {
  item: Item
  version: number
  /** The item hides children. */
  showHalo: boolean
}

// As markup, since there are thousands of them: React would keep records of every element inside.
const dot = {
  __html:
    '<svg class="zoomBulletIcon" viewBox="0 0 18 18" width="18" height="18" aria-hidden="true">' +
    '<circle cx="9" cy="9" r="3.5" fill="currentColor"/></svg>',
}
const diamond = {
  __html:
    '<svg class="mirrorDiamondIcon" viewBox="0 0 16 16" width="18" height="18" aria-hidden="true">' +
    '<path d="M8 4 4 8l4 4 4-4z" fill="currentColor" stroke="currentColor" stroke-linejoin="round"/></svg>',
}

const highlight = highlightRow(true)
const endHighlight = highlightRow(false)

/** The handle of an item: a click zooms into it, a press that moves drags it. */
export const Bullet = memo(function ItemBullet({ item, showHalo }: Props) {
  const theme = useTheme()
  const isMirror = item.isMirror()
  const marks = [
    bulletClass(theme, useFont()),
    isMirror && "diamond",
    showHalo && "keep-bullet",
    (item.sharedInfo || item.isEmbedded()) && sharedClass(theme),
    item.isBacklinkRoot && invisible,
  ]
  return (
    <a
      className={`bullet ${marks.filter(Boolean).join(" ")}`}
      href={platformFlags.packagedApp ? undefined : item.url}
      draggable={false}
      tabIndex={-1}
      aria-label="Zoom in"
      onMouseDown={pressBullet}
      onClick={clickBullet}
      onTouchStart={highlight}
      onTouchEnd={endHighlight}
      onTouchCancel={endHighlight}
      dangerouslySetInnerHTML={isMirror ? diamond : dot}
    />
  )
})

const bulletClass = perLook((theme, font) =>
  cssClass({
    position: "absolute",
    left: NAME_LEFT_OVERHANG + 1,
    top: firstLineMiddle(font) - BULLET_SIZE / 2,
    width: BULLET_SIZE,
    height: BULLET_SIZE,
    borderRadius: "50%",
    color: theme.bulletColor,
    cursor: "pointer",
    userSelect: "none",
    WebkitUserDrag: "none",
    svg: { display: "block" },
    "&.keep-bullet": { backgroundColor: theme.bulletHalo },
    "&.bullet:hover, &.bullet.dragging, .project.highlighted > .name > &": { backgroundColor: theme.bulletHaloHovered },
    ".project.shared > .name > &:hover, .project.addedShared > .name > &:hover": {
      backgroundColor: theme.bulletHaloShared,
    },
    ".project.addedToSelection &": { cursor: "grab" },
    "&.bullet.noHalo": { backgroundColor: "transparent" },
  }),
)

const sharedClass = (theme: Theme) => cssClass({ "&.bullet": { backgroundColor: theme.bulletHaloShared } })
const invisible = cssClass({ "&.bullet": { opacity: 0, backgroundColor: "transparent" } })
