import { updateState } from "../../../org/state/store"

/** Prints the outline. Every list shows all its children while it does. */
export function print(): void {
  updateState({ print: true })
  window.print()
  updateState({ print: false })
}
