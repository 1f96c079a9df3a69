import { createContext, type PropsWithChildren, useContext, useEffect } from "react"
import { supplyFonts } from "./font-faces"
import { type FontMetrics, SYSTEM_FONT } from "./font-metrics"

const FontContext = createContext<FontMetrics>(SYSTEM_FONT)

/** Makes a font set current for everything inside: `<FontProvider value={font}>`. */
export function FontProvider({ value, children }: PropsWithChildren<{ value: FontMetrics }>) {
  useEffect(() => void supplyFonts(value.fontFamily), [value])
  return <FontContext value={value}>{children}</FontContext>
}

export const FontConsumer = FontContext.Consumer

/** The current font set, the system's outside any provider. */
export const useFont = () => useContext(FontContext)
