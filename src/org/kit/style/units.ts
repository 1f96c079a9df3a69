import { platformFlags } from "../../platform/flags"

/** Spacing is counted in units of 8 px. */
export const units = (n: number) => n * 8

export const SPACING_XSMALL = units(0.5)
export const SPACING_SMALL = units(1)
export const SPACING_MEDIUM = units(2)
export const SPACING_LARGE = units(3)
export const SPACING_XLARGE = units(6)

/**
 * How far the box of an item's name reaches to the left of its text. The page publishes it as "--name-left-overhang",
 * from which rows place bullets, menus and highlights.
 */
export const NAME_LEFT_OVERHANG = 500

export const BOARD_COLUMN_WIDTH = units(40) + (platformFlags.mobileLayout ? 20 : 0)
/** Tells how many board columns to draw outside a search. */
export const BOARD_COLUMN_SLOT_WIDTH = BOARD_COLUMN_WIDTH
export const BOARD_SEARCH_COLUMN_WIDTH = units(28)
export const BOARD_COLUMN_GAP = units(4)

/** A key of style records: its rules hold in windows that have no room for secondary controls. */
export const SMALL_SCREEN = "@media (max-width: 576px)"

/** The bar that covers the top of the window. */
export const HEADER_HEIGHT = 48

/** On touch screens: the bars at the top and at the bottom, and the search box that comes above the upper one. */
export const TOUCH_BAR_HEIGHT = platformFlags.android ? 56 : 49
export const TOUCH_SEARCH_HEIGHT = 44

const sides = ["top", "right", "bottom", "left"] as const

/** A browser keeps the page out of the screen's notch and corners by itself; the iOS app doesn't. */
export const safeInset = (side: (typeof sides)[number]) =>
  platformFlags.nativeIOS ? `env(safe-area-inset-${side})` : "0px"

/** Those of all four sides, in the order of CSS. */
export const safeInsets = () => sides.map(safeInset).join(" ")
