import { getMainProjectTree, getMainProjectTreeIfReady } from "../../../doc/lookups/open-trees"
import {
  BACKGROUND_COLOR_CLASSES,
  Color,
  colorOrder,
  colorPaletteForTheme,
  TEXT_COLOR_CLASSES,
} from "../../../doc/text/kinds/colour-palette"
import { escapeMarkupText } from "../../../doc/text/markup/escape-text"
import { changeOutline } from "../../../doc/undo/change-outline"
import { COLOR_GRAY_5 } from "../../../org/kit/style/colors"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { DEFAULT_THEME, getTheme } from "../../../org/kit/style/themes"
import { getAppState } from "../../../org/state/store"
import { isColor } from "./apply-colour"

declare module "../../../doc/classes/item" {
  interface Metadata {
    /** On the main root: a tag in lower case, with its sign → its colour. */
    color?: { tags?: Record<string, number> }
  }
}

/** The theme as it is drawn: printing and the touch layout don't follow every setting. */
function shownTheme() {
  const { settings, print } = getAppState()
  const theme = print ? DEFAULT_THEME : getTheme(settings.theme)
  return { theme, palette: colorPaletteForTheme(theme === DEFAULT_THEME ? undefined : settings.theme) }
}

export const currentPalette = () => shownTheme().palette

/** Puts the page-wide rules for text colours and highlights. */
export function putColorRules(): void {
  const { theme, palette } = shownTheme()
  for (const color of colorOrder) {
    const { text, highlightBackground, highlightText } = palette[color]!
    const colored = `.${TEXT_COLOR_CLASSES[color]}`
    putGlobalStyle(colored, { color: text, textDecoration: "inherit", textDecorationColor: text })
    putGlobalStyle(`${twice(colored)} > a`, { color: text, textDecoration: "underline", textDecorationColor: text })
    putGlobalStyle(`.done ${colored}`, { color: faded(text) })

    const highlight = twice(`.${BACKGROUND_COLOR_CLASSES[color]}`)
    const underlined = { color: highlightText, textDecoration: "underline" }
    putGlobalStyle(highlight, { backgroundColor: highlightBackground, color: highlightText, paddingBlock: 2 })
    putGlobalStyle(`a > ${highlight}`, underlined)
    putGlobalStyle(`time > ${highlight}`, { ...underlined, textDecorationColor: COLOR_GRAY_5 })
    putGlobalStyle(`${highlight} > a`, { color: highlightText })
    putGlobalStyle(`.done ${highlight}`, {
      backgroundColor: faded(highlightBackground),
      color: theme.completedTextColor,
    })
    putGlobalStyle(`.notes ${highlight}`, { padding: 0 })
  }
}

/** Outweighs the rules of links and tags. */
const twice = (selector: string) => selector + selector

function faded(shade: string): string {
  const [red, green, blue] = [1, 3, 5].map(at => Number.parseInt(shade.slice(at, at + 2), 16))
  return `rgba(${red}, ${green}, ${blue}, 0.5)`
}

const SHEET_ID = "tags-None"

/** The colours of tags. They live in the main root's metadata and reach the page as one style sheet. */
export const TagColors = {
  /** Another object after every change, and undefined before the outline is there. */
  get stored(): Record<string, unknown> | undefined {
    return getMainProjectTreeIfReady()?.rootProject.metadata.color?.tags
  },

  findTag(tag: string): Color | undefined {
    const color = TagColors.stored?.[tag.toLowerCase()]
    return isColor(color) ? color : undefined
  },

  change(tag: string, color: Color): void {
    const { rootProject } = getMainProjectTree()
    if (rootProject.childrenAreInReadOnlyTree) return
    changeOutline(() =>
      rootProject.setMetadata(draft => {
        draft.color ??= {}
        draft.color.tags ??= {}
        if (color === Color.default) delete draft.color.tags[tag.toLowerCase()]
        else draft.color.tags[tag.toLowerCase()] = color
      }),
    )
  },

  refreshAll(): void {
    document.getElementById(SHEET_ID)?.remove()
    const textContent = tagSheetText(TagColors.stored ?? {})
    if (textContent) document.head.append(Object.assign(document.createElement("style"), { id: SHEET_ID, textContent }))
  },
}

function tagSheetText(stored: Record<string, unknown>): string {
  const tags = Object.keys(stored).filter(tag => tag === tag.toLowerCase() && isColor(stored[tag]))
  if (!tags.length) return ""
  const palette = currentPalette()
  const colorRules = colorOrder.flatMap(color => {
    const group = tags.filter(tag => stored[tag] === color)
    if (!group.length) return []
    const { tagBackground, tagText } = palette[color]!
    return `${tagSelector(group)} { background-color: ${tagBackground} !important; color: ${tagText} !important }`
  })
  const all = tagSelector(tags)
  return [
    ...colorRules,
    `${all} span { background: none !important }`,
    `${all}:hover { text-decoration: underline !important }`,
    `${all} .contentTagText { text-decoration: none }`,
    `.done ${all} { opacity: 0.5 }`,
  ].join("\n")
}

// The tags may come from other people: unescaped, one could end the selector and bring rules of its own.
const tagSelector = (tags: string[]) =>
  `.contentTag:is(${tags.map(tag => `[data-val="${CSS.escape(escapeMarkupText(tag))}"]`).join(",")})`
