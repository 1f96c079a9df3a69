import { createContext, useContext } from "react"
import type { Theme } from "./theme"
import { DEFAULT_THEME } from "./themes"

const ThemeContext = createContext<Theme>(DEFAULT_THEME)

/** Makes a theme current for everything inside: `<ThemeProvider value={theme}>`. */
export const ThemeProvider = ThemeContext.Provider
export const ThemeConsumer = ThemeContext.Consumer

/** The current theme, the default one outside any provider. */
export const useTheme = () => useContext(ThemeContext)
