import { useReducer } from "react"

const increment = (count: number) => count + 1

/** What draws the component again, for things it shows that are no state of React's. Always the same function. */
export const useRedraw = (): (() => void) => useReducer(increment, 0)[1]
