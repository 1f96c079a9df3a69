import { createContext, useContext } from "react"

/**
 * True inside the face of a menu button. The menu button itself takes the focus and the keys there, so a button drawn as
 * its face must not be a second stop of the Tab key.
 */
export const InsideControl = createContext(false)

export const useIsInsideControl = () => useContext(InsideControl)
