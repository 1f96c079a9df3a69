/*
 * The few base colours from which the theme builders derive a theme's many named ones. Across the
 * greys, gray1 is the text end and gray8 the page end, whether the look is light or dark.
 */
import {
  COLOR_ACCENT,
  COLOR_GRAY_1,
  COLOR_GRAY_2,
  COLOR_GRAY_3,
  COLOR_GRAY_4,
  COLOR_GRAY_5,
  COLOR_GRAY_6,
  COLOR_GRAY_7,
  COLOR_GRAY_8,
  COLOR_SELECTION,
} from "./colors"

export interface Palette {
  /** The strongest text colour. */
  gray1: string
  gray2: string
  gray3: string
  gray4: string
  gray5: string
  gray6: string
  gray7: string
  /** The page ground. */
  gray8: string
  /** Marks of shared things. */
  sharing: string
  accent: string
  /** The ground of floating surfaces: dialogs, menus, header, inputs. */
  overlay: string
}

export const LIGHT_PALETTE: Palette = {
  gray1: COLOR_GRAY_1,
  gray2: COLOR_GRAY_2,
  gray3: COLOR_GRAY_3,
  gray4: COLOR_GRAY_4,
  gray5: COLOR_GRAY_5,
  gray6: COLOR_GRAY_6,
  gray7: COLOR_GRAY_7,
  gray8: COLOR_GRAY_8,
  sharing: COLOR_SELECTION,
  accent: COLOR_ACCENT,
  overlay: COLOR_GRAY_8,
}

/**
 * buildDarkTheme compares its palette with this very object, so a copy with equal colours would
 * get its gray1 as headerButtonColorOn, not "#4BADDF".
 */
export const DARK_PALETTE: Palette = {
  gray1: "#ffffff",
  gray2: "#d9dbdb",
  gray3: "#9ea1a2",
  gray4: "#7c7f81",
  gray5: "#5c6062",
  gray6: "#42484b",
  gray7: "#353c3f",
  gray8: "#2a3135",
  sharing: "#367",
  accent: "#367",
  overlay: "#2a3135",
}

/**
 * Green takes the place of grey, so text built from gray1 is "#0f0".
 */
export const HACKER_PALETTE: Palette = {
  gray1: "#0f0",
  gray2: "#0e0",
  gray3: "#090",
  gray4: "#060",
  gray5: "#050",
  gray6: "#030",
  gray7: "#020",
  gray8: "#000",
  sharing: "#060",
  accent: "#090",
  overlay: "#000",
}
