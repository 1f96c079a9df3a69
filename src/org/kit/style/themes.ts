/*
 * Builds the themes once, when the module loads, and finds the one for a setting. A theme is a
 * palette run through buildTheme or buildDarkTheme with overrides spread over the result; the
 * later entry wins, so the order inside each object matters. THEMES calls buildWoodTheme and
 * picture above the place where they stand, which works because they are function declarations;
 * the constants it uses must come before it. Callers get the shared objects themselves and must
 * not change them.
 */
import { platformFlags } from "../../platform/flags"
import { pageGlobals } from "../../platform/page-globals"
import { COLOR_GRAY_8 } from "./colors"
import { DARK_PALETTE, HACKER_PALETTE, LIGHT_PALETTE, type Palette } from "./palettes"
import { buildDarkTheme, buildTheme, type Theme } from "./theme"

/**
 * Unknown names and "default" both give this same object, so a switch between them is no change
 * for the readers of the theme context.
 */
export const DEFAULT_THEME: Theme = buildTheme(LIGHT_PALETTE)

/** For light themes with a dark header and dark menus. */
const darkMenus = (palette: Palette) => ({
  headerTextColor: palette.gray4,
  menuBackground: palette.gray1,
  menuBorder: DARK_PALETTE.gray5,
  menuLightTextColor: DARK_PALETTE.gray2,
  menuSeparator: DARK_PALETTE.gray6,
  menuTextColor: DARK_PALETTE.gray2,
  searchHelperText: palette.gray5,
  searchHelperBackground: palette.gray2,
  searchMenuSubText: palette.gray4,
})

/**
 * Steel starts from the whole wood theme and replaces only the ground, picture and shadow, so a
 * change to wood's header or menus shows in steel too. Hacker sets its flyout text colours again
 * because buildDarkTheme takes those from DARK_PALETTE whatever palette it is given.
 */
export const THEMES: Record<string, Theme> = {
  default: DEFAULT_THEME,
  vintage: {
    ...buildTheme(LIGHT_PALETTE),
    ...darkMenus(LIGHT_PALETTE),
    background: LIGHT_PALETTE.gray6,
    headerBackground: LIGHT_PALETTE.gray1,
    searchMenuBackground: LIGHT_PALETTE.gray1,
    headerBorder: `1px solid ${DARK_PALETTE.gray6}`,
    headerBreadcrumbCurrentColor: DARK_PALETTE.gray2,
    headerBreadcrumbHoverColor: DARK_PALETTE.gray1,
    headerButtonBackgroundActive: DARK_PALETTE.gray5,
    headerButtonBackgroundHover: DARK_PALETTE.gray6,
    headerDarkTextColor: DARK_PALETTE.gray2,
    headerLightTextColor: DARK_PALETTE.gray4,
    headerSearchBoxBorder: DARK_PALETTE.gray5,
    searchMenuSelectedBackground: DARK_PALETTE.sharing,
    searchMenuText: LIGHT_PALETTE.gray5,
    webkitScrollbarThumb: { backgroundColor: LIGHT_PALETTE.gray1, borderRadius: 4 },
  },
  wood: buildWoodTheme(),
  dark: buildDarkTheme(),
  steel: { ...buildWoodTheme(), background: "#ccc", ...picture("steel"), pageBoxShadow: "0 0 10px #555" },
  space: { ...buildDarkTheme(), background: "#727489", ...picture("space"), pageBoxShadow: "0 0 20px #fff" },
  hacker: {
    ...buildDarkTheme(HACKER_PALETTE),
    headerFlyoutPopupTextColor: HACKER_PALETTE.gray2,
    headerFlyoutPopupTextHoverColor: HACKER_PALETTE.gray1,
    headerTextColor: HACKER_PALETTE.gray2,
    searchMatchColor: HACKER_PALETTE.gray5,
    searchMetaMatchColor: HACKER_PALETTE.gray6,
    selectionColor: "rgba(0, 102, 0, 0.9)",
    selectionNoteColor: "rgba(0, 102, 0, 0.9)",
    selectionNoteBackground: "rgba(193, 225, 242, 0.7)",
    selectionColorBlurred: "rgba(0, 102, 0, 0.5)",
    searchMenuSelectedText: HACKER_PALETTE.gray1,
  },
}

export interface ThemeOption {
  /**
   * What getTheme is asked for. "embed" has no entry in THEMES and so gives the default theme.
   */
  name: string
  prettyName: string
  /** Offered on the mobile layout too. */
  isMobile: boolean
  /**
   * Set by hand, not derived from the builder: a new theme made with buildDarkTheme needs it here
   * as well.
   */
  isDark: boolean
}

/** What the appearance settings offer, in this order. */
export const THEME_OPTIONS: ThemeOption[] = platformFlags.embedMode
  ? [{ name: "embed", prettyName: "Embed", isMobile: false, isDark: false }]
  : [
      { name: "default", prettyName: "Default", isMobile: true, isDark: false },
      { name: "vintage", prettyName: "Vintage", isMobile: false, isDark: false },
      { name: "dark", prettyName: "Dark", isMobile: true, isDark: true },
      { name: "wood", prettyName: "Wood", isMobile: false, isDark: false },
      { name: "steel", prettyName: "Steel", isMobile: false, isDark: false },
      { name: "space", prettyName: "Space", isMobile: false, isDark: true },
      { name: "hacker", prettyName: "Hacker", isMobile: false, isDark: true },
    ]

/** The theme of the setting `theme`. The mobile layout knows the dark and the default theme only. */
export function getTheme(name?: string | null): Theme {
  // Own keys only, since an inherited name such as "toString" would give a function in place of a
  // theme.
  if (!name || !Object.hasOwn(THEMES, name)) return DEFAULT_THEME
  // The isMobile marks in THEME_OPTIONS state the same limit separately, so another theme for the
  // mobile layout needs a change in both places.
  return platformFlags.mobileLayout && name !== "dark" ? DEFAULT_THEME : THEMES[name]!
}

/**
 * Three layers, the later over the earlier: headerTextColor is gray3 from buildTheme, then gray4
 * from darkMenus, while headerBackground goes from the palette's overlay to the half-clear black
 * named here.
 */
function buildWoodTheme(palette: Palette = LIGHT_PALETTE): Theme {
  return {
    ...buildTheme(palette),
    ...darkMenus(palette),
    background: "#f1e2d2",
    ...picture("wood"),
    headerBackground: "rgba(0, 0, 0, 0.7)",
    headerBorder: "none",
    headerBreadcrumbCurrentColor: palette.gray8,
    headerBreadcrumbHoverColor: palette.gray8,
    headerButtonBackgroundActive: "rgba(0, 0, 0, 0.6)",
    headerButtonBackgroundHover: "rgba(0, 0, 0, 0.3)",
    headerDarkTextColor: COLOR_GRAY_8,
    headerLightTextColor: "rgba(255, 255, 255, 0.3)",
    headerSearchBoxBorder: "rgba(255, 255, 255, 0.3)",
    pageBoxShadow: "0 0 10px #831",
    searchMenuBackground: "rgba(0, 0, 0, 0.7)",
    searchMenuText: DARK_PALETTE.gray1,
    webkitScrollbarThumb: { backgroundColor: "rgba(0, 0, 0, 0.7)", borderRadius: 4 },
  }
}

/**
 * Each picture needs two files, the plain one for 1440 px and "_big" for 2560 px. The single
 * address names the big one.
 */
function picture(name: string) {
  // Nothing is put between the two parts, so MEDIA_URL has to end in a slash: "media/" and "steel"
  // give "media/i/themes/steel".
  const address = `${pageGlobals.MEDIA_URL}i/themes/${name}`
  return {
    backgroundImage: `${address}_big.jpg`,
    backgroundImageSet: `${address}.jpg 1440w, ${address}_big.jpg 2560w`,
  }
}
