import { platformFlags } from "../../platform/flags"
import { fontSizes } from "./font-sizes"

/**
 * A font set: the family with the sizes from which rows, notes, titles and controls are laid out.
 *
 * Texts carry their unit. Numbers are pixels; as a line height they need "px" added, since a plain number is a factor.
 */
export interface FontMetrics {
  fontFamily: string
  fontWeight: string | number
  /** Body text, and item names below the zoomed item. */
  defaultFontSize: string
  /** Rows centre their bullet, menu button and expand arrow on it. */
  defaultLineHeight: number
  minHeight: number
  /** Above the name of each row below the zoomed item. */
  descendantPaddingTop: number
  /** The zoomed item's name: the page title. */
  selectedNameFontSize: number
  selectedNameLineHeight: number
  descendantNoteFontSize: string
  /** Menus, dialogs, header, tooltips, dropdowns. */
  uiFontSize: string
  helpTextFontSize: string
  checkBoxTopPosition: number
  /** For rows whose name shows an image or an embedded post. */
  checkBoxEmbedTopPosition: number
  slashInputLineHeight: number
  rootSlashInputLineHeight: number
}

const { macOS, mobileLayout } = platformFlags

const helvetica: FontMetrics = {
  fontFamily: "'Helvetica Neue', Arial, Sans-serif",
  fontWeight: "normal",
  defaultFontSize: "16px",
  defaultLineHeight: 20,
  minHeight: 20,
  descendantPaddingTop: 4,
  selectedNameFontSize: fontSizes.xl2,
  selectedNameLineHeight: 34,
  descendantNoteFontSize: "13px",
  uiFontSize: "13px",
  helpTextFontSize: "12px",
  checkBoxTopPosition: mobileLayout ? 4 : 2,
  checkBoxEmbedTopPosition: 4,
  slashInputLineHeight: 16,
  rootSlashInputLineHeight: 27,
}

const courier: FontMetrics = {
  ...helvetica,
  fontFamily: "Courier, monospace",
  defaultFontSize: "14px",
  defaultLineHeight: 19,
  minHeight: 19,
  descendantPaddingTop: 5,
  selectedNameLineHeight: 30,
  descendantNoteFontSize: "12px",
  checkBoxTopPosition: 4,
  checkBoxEmbedTopPosition: mobileLayout ? 6 : 2,
  slashInputLineHeight: 15,
  rootSlashInputLineHeight: 25,
}

/** The fallback set. */
export const SYSTEM_FONT: FontMetrics = {
  ...helvetica,
  fontFamily:
    "-apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, Helvetica, Arial, sans-serif, 'Apple Color Emoji', " +
    "'Segoe UI Emoji', 'Segoe UI Symbol'",
  defaultFontSize: macOS ? "15px" : "16px",
  defaultLineHeight: 24,
  minHeight: 24,
  checkBoxEmbedTopPosition: 6,
}

export const FONTS: Record<string, FontMetrics> = {
  system: SYSTEM_FONT,
  helvetica,
  times: { ...helvetica, fontFamily: "Georgia, Times, serif", rootSlashInputLineHeight: 26 },
  courier,
  openDyslexic: {
    ...courier,
    fontFamily: "open-dyslexic, Arial, Sans-serif",
    defaultFontSize: "16px",
    checkBoxTopPosition: 2,
    checkBoxEmbedTopPosition: 4,
    rootSlashInputLineHeight: 26,
  },
  andale: {
    ...courier,
    fontFamily: "'Andale Mono', Menlo, monospace",
    checkBoxEmbedTopPosition: mobileLayout ? 5 : 2,
  },
  helvetica_light: { ...helvetica, fontWeight: 300 },
  lucidagrande: {
    ...courier,
    fontFamily: "'Lucida Grande', 'Lucida Sans Unicode'",
    checkBoxTopPosition: 3,
    checkBoxEmbedTopPosition: mobileLayout ? 5 : 3,
    rootSlashInputLineHeight: 26,
  },
}

/** What the appearance settings offer, in this order. */
export const FONT_OPTIONS = [
  { name: "system", prettyName: "System" },
  { name: "helvetica", prettyName: "Sans-serif" },
  { name: "times", prettyName: "Serif" },
  { name: "courier", prettyName: "Typewriter" },
  { name: "openDyslexic", prettyName: "Open Dyslexic" },
  { name: "andale", prettyName: "Terminal" },
  { name: "helvetica_light", prettyName: "Light" },
  { name: "lucidagrande", prettyName: "Interface" },
]

/** The font set of the setting `font`. */
export function getFont(name?: string | null): FontMetrics {
  return name && Object.hasOwn(FONTS, name) ? FONTS[name]! : SYSTEM_FONT
}
