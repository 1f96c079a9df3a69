import { debounce } from "../util/rate-limit"
import { listen } from "./listen"

/**
 * Resolves once the pointer has rested for this time, in milliseconds, with no button pressed. Rows that move earlier would
 * put something else under it while it is on its way.
 */
export const pointerRest = (time: number, isPressed = false): Promise<void> =>
  new Promise(resolve => {
    const end = debounce(() => {
      stop()
      resolve()
    }, time)
    const follow = ({ buttons }: MouseEvent) => (buttons ? end.cancel() : end())
    const stop = listen(
      window,
      { mousedown: follow, mouseup: follow, mousemove: follow, dragend: follow },
      { capture: true },
    )
    if (!isPressed) end()
  })
