/** Palette indexes. Red is 0, so compare with "absent", never by truth. */
export const Color = {
  default: -1,
  red: 0,
  orange: 1,
  yellow: 2,
  green: 3,
  blue: 4,
  purple: 5,
  gray: 6,
  teal: 7,
  sky: 8,
  pink: 9,
} as const
export type Color = (typeof Color)[keyof typeof Color]

/**
 * The default has index -1 and is left out, so it gets neither a name nor a class.
 */
const named = Object.entries(Color).filter(([, index]) => index >= 0)

export const COLOR_NAMES = Object.fromEntries(named.map(([name, index]) => [index, name])) as Record<number, string>

/** The order in which pickers and suggestions show the colours. */
export const colorOrder: Color[] = [
  Color.red,
  Color.orange,
  Color.yellow,
  Color.green,
  Color.teal,
  Color.sky,
  Color.blue,
  Color.purple,
  Color.pink,
  Color.gray,
]

/** Index → class (or name), and class (or name) → index. */
export type ClassMap = { readonly [index: number]: string; readonly [name: string]: number | string }

/**
 * Both directions share one object: "c-" gives 0 → "c-red" and "c-red" → 0. A lookup by class name
 * must check that it got a number, since a class called "0" would yield a string.
 */
const classMap = (prefix: string) =>
  Object.fromEntries(
    named.flatMap(([name, index]) => [
      [index, prefix + name],
      [prefix + name, index],
    ]),
  ) as ClassMap

export const COLORED_CLASS = "colored"
export const TEXT_COLOR_CLASSES = classMap("c-")
export const BACKGROUND_COLOR_CLASSES = classMap("bc-")
export const COLOR_NAME_CLASSES = classMap("")

type Shades = Record<2 | 4 | 6 | 8, string>

/**
 * Shades must be in upper case, as `colorOfShade` compares them that way, and each colour in
 * `colorOrder` needs a row here.
 */
export const COLOR_SHADES: Record<number, Shades> = {
  [Color.red]: { 2: "#FBD5D5", 4: "#F98080", 6: "#E02424", 8: "#773B3B" },
  [Color.orange]: { 2: "#FCD9BD", 4: "#FF8A4C", 6: "#D03801", 8: "#784C3C" },
  [Color.yellow]: { 2: "#FCE96A", 4: "#E3A008", 6: "#9F580A", 8: "#8C7146" },
  [Color.green]: { 2: "#BCF0DA", 4: "#31C48D", 6: "#057A55", 8: "#40806B" },
  [Color.teal]: { 2: "#BCF0F0", 4: "#2DD4BF", 6: "#108190", 8: "#397886" },
  [Color.sky]: { 2: "#BAE6FD", 4: "#38BDF8", 6: "#007AB8", 8: "#496B92" },
  [Color.blue]: { 2: "#C3DDFD", 4: "#76A9FA", 6: "#1C64F2", 8: "#405580" },
  [Color.purple]: { 2: "#DCD7FE", 4: "#AC94FA", 6: "#7E3AF2", 8: "#584080" },
  [Color.pink]: { 2: "#FBD7FE", 4: "#F472B6", 6: "#D60BC1", 8: "#7F4080" },
  [Color.gray]: { 2: "#E2E8F0", 4: "#97A6BA", 6: "#64748B", 8: "#475569" },
}

/** The colour that has this shade, written as "#rrggbb". */
export function colorOfShade(shade: string): Color | undefined {
  const wanted = shade.toUpperCase()
  // "#e02424" matches shade 6 of red and gives 0; a shade that no row holds gives undefined.
  return colorOrder.find(color => Object.values(COLOR_SHADES[color]!).includes(wanted))
}

export type PaletteKey = "text" | "highlightBackground" | "highlightText" | "tagText" | "tagBackground"

/**
 * A theme that isn't listed here, including an unknown one, gets the light palette.
 */
const darkThemes = ["dark", "space", "hacker"]

export function colorPaletteForTheme(theme = "default"): Record<number, Record<PaletteKey, string>> {
  const dark = darkThemes.includes(theme)
  // Text on a coloured background is the same for each colour and depends on the theme alone.
  const onColour = dark ? "#FFFFFF" : "#2A3135"
  return Object.fromEntries(
    Object.entries(COLOR_SHADES).map(([index, shades]) => {
      // Dark themes pair background 8 with text 4, light ones 2 with 6: red is #F98080 on #773B3B
      // or #E02424 on #FBD5D5.
      const background = shades[dark ? 8 : 2]
      return [
        index,
        {
          text: shades[dark ? 4 : 6],
          highlightBackground: background,
          highlightText: onColour,
          tagText: onColour,
          tagBackground: background,
        },
      ]
    }),
  )
}
