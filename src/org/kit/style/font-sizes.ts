/** The page's scale of font sizes, in pixels. */
export const fontSizes = {
  xs: 13.5,
  sm: 15.75,
  base: 18,
  lg: 20.25,
  xl: 22.5,
  xl2: 27,
  xl3: 33.75,
  xl4: 40.5,
  xl5: 54,
  xl6: 72,
} as const
