import { hooks } from "../../../metal/registries"

let composing = false
let ending: ReturnType<typeof setTimeout> | undefined

/** An input method composes text in some item: it uses the arrow keys, Enter and Tab for its own list. */
export const isComposing = () => composing

export function followComposition(): void {
  hooks.middleware("editor:compositionstart", (_, next) => {
    clearTimeout(ending)
    composing = true
    return next()
  })

  hooks.middleware("editor:compositionend", (_, next) => {
    // The key that ends the composition is still on its way to the menus.
    clearTimeout(ending)
    ending = setTimeout(() => {
      composing = false
    })
    return next()
  })
}
