import { hooks } from "../../../metal/registries"

let composing: Element | undefined
let ending: ReturnType<typeof setTimeout> | undefined

/**
 * An input method composes text in some item: it uses the arrow keys, Enter and Tab for its own list. A text that is
 * deleted elsewhere meanwhile never hears of the end.
 */
export const inputMethodTakesKeys = () => composing?.isConnected === true

export function followComposition(): void {
  hooks.middleware("editor:compositionstart", (value, next) => {
    clearTimeout(ending)
    composing = value.editor.root
    return next()
  })

  hooks.middleware("editor:compositionend", (_, next) => {
    // The key that ends the composition is still on its way to the menus.
    clearTimeout(ending)
    ending = setTimeout(() => {
      composing = undefined
    })
    return next()
  })
}
