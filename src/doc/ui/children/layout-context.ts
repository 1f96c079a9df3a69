import { createContext, type FunctionComponent } from "react"
import type { LayoutProps } from "../item/layout-props"

/** Draws an item in its layout. The page sets it, since layouts and lists draw each other. */
export const LayoutContext = createContext<FunctionComponent<LayoutProps>>(() => null)
