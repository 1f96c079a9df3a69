import { cssClass } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import { clickBullet, pressBullet } from "./bullet-press"
import { perLook } from "./per-look"
import { highlightRow } from "./row-classes"
import { besideName, placedBesideName, WHEN_PLACED } from "./row-styles"

const BULLET_SIZE = 18
const DOT_RADIUS = 3.5
const PLACE = { left: 1, size: BULLET_SIZE }

const diamond = (
  <svg className="mirrorDiamondIcon" viewBox="0 0 16 16" width={BULLET_SIZE} height={BULLET_SIZE} aria-hidden>
    <path d="M8 4 4 8l4 4 4-4z" fill="currentColor" stroke="currentColor" strokeLinejoin="round" />
  </svg>
)

const dotIcon = (
  <svg className="zoomBulletIcon" viewBox="0 0 18 18" width={BULLET_SIZE} height={BULLET_SIZE} aria-hidden>
    <circle cx="9" cy="9" r={DOT_RADIUS} fill="currentColor" />
  </svg>
)

const chevron = (
  <svg className="zoomChevronIcon" viewBox="0 0 24 24" width={BULLET_SIZE} height={BULLET_SIZE} aria-hidden>
    <path d="m9 6 6 6-6 6" fill="none" stroke="currentColor" strokeWidth="2" />
  </svg>
)

const highlight = highlightRow(true)
const endHighlight = highlightRow(false)

const isLink = !platformFlags.packagedApp && !platformFlags.mobileLayout

/**
 * The handle of an item: a click zooms into it, a press that moves drags it. A halo says that the item hides children.
 */
export function drawBullet(item: Item, showHalo: boolean, isPlaced: boolean, theme: Theme, font: FontMetrics) {
  const isMirror = item.isMirror()
  let className = `bullet ${bulletClass(theme, font)}${isMirror ? " diamond" : isPlaced ? "" : " dot"}`
  if (showHalo) className += " keep-bullet"
  if (item.sharedInfo || item.isEmbedded()) className += " sharedHalo"
  if (item.isBacklinkRoot) className += " unseen"
  const icon = isMirror ? diamond : isPlaced ? dotIcon : null
  return (
    <a
      className={className}
      href={isLink ? item.url : undefined}
      role={isLink ? undefined : "button"}
      tabIndex={-1}
      aria-label="Zoom in"
      onMouseDown={pressBullet}
      onClick={clickBullet}
      onTouchStart={highlight}
      onTouchEnd={endHighlight}
      onTouchCancel={endHighlight}
    >
      {isPlaced && platformFlags.mobileLayout ? (
        <>
          {icon}
          {chevron}
        </>
      ) : (
        icon
      )}
    </a>
  )
}

/** A background, since a picture in each of thousands of rows costs as much as their texts. Its edge is one pixel wide. */
const dot = (pixel: number, font: FontMetrics) => {
  const radius = (DOT_RADIUS * sizeFor(font)) / BULLET_SIZE
  return {
    backgroundImage: `radial-gradient(circle, currentColor ${radius - pixel / 2}px, transparent ${radius + pixel / 2}px)`,
  }
}

/** For a finger it grows with the text. */
const sizeFor = (font: FontMetrics) =>
  platformFlags.mobileLayout ? Math.round((25 * Number.parseInt(font.defaultFontSize, 10)) / 18) : BULLET_SIZE

/** An invisible margin, since the bullet is smaller than a fingertip. The rows above and below begin behind it. */
const FINGER_ROOM = 5

/** It grows around its middle, so the rules that place a bullet of the usual size hold for this one too. */
const forFinger = (theme: Theme, font: FontMetrics) => ({
  ...placedBesideName(font, { left: 2, size: BULLET_SIZE }),
  width: sizeFor(font),
  height: sizeFor(font),
  margin: (BULLET_SIZE - sizeFor(font)) / 2 - FINGER_ROOM,
  border: `${FINGER_ROOM}px solid transparent`,
  backgroundClip: "padding-box",
  color: `color-mix(in srgb, ${theme.bulletColor} 55%, transparent)`,
  "> svg": { width: "100%", height: "100%" },
})

const bulletClass = perLook((theme, font) =>
  cssClass({
    color: theme.bulletColor,
    ...(platformFlags.mobileLayout
      ? forFinger(theme, font)
      : { ...besideName(font, PLACE), [WHEN_PLACED]: placedBesideName(font, PLACE) }),
    borderRadius: "50%",
    WebkitUserDrag: "none",
    "&.dot": {
      ...dot(1, font),
      "@media (min-resolution: 1.5dppx)": dot(0.5, font),
      // Printers and high contrast leave backgrounds out.
      printColorAdjust: "exact",
      "@media (forced-colors: active)": { forcedColorAdjust: "none", color: "CanvasText" },
    },
    "> .mirrorDiamondIcon, > .zoomBulletIcon": { display: "block" },
    "> .zoomChevronIcon": { display: "none", position: "absolute", top: 0 },
    "&.sharedHalo > .zoomChevronIcon": { color: theme.accent },
    "&.keep-bullet": { backgroundColor: theme.bulletHalo },
    "&.sharedHalo": { backgroundColor: theme.bulletHaloShared },
    [`${platformFlags.mobileLayout ? "" : "&.bullet:hover, "}&.bullet.dragging, .project.highlighted > .name > &`]: {
      backgroundColor: theme.bulletHaloHovered,
    },
    ".project.shared > .name > &:hover, .project.addedShared > .name > &:hover": {
      backgroundColor: theme.bulletHaloShared,
    },
    ".project.addedToSelection &": { cursor: "grab" },
    "&.unseen": { opacity: 0 },
  }),
)
