/*
 * Shows a confirm box in a dialog and hides it again whether the user confirms or closes it.
 */
import type { ComponentProps } from "react"
import { ioc } from "../../../metal/registries"
import { ConfirmBox } from "../../../org/kit/controls/confirm-box"
import type { DialogOptions } from "../../../org/ports/dialogs"

type Question = Omit<ComponentProps<typeof ConfirmBox>, "onClose"> & { onClose?(): void }

/** Asks before something that the user may not have meant. */
export function showConfirmDialog(question: Question, options?: DialogOptions): void {
  const dialogs = ioc("dialogs")
  // Both handlers stand after the spread so that they replace the question's own, which would not
  // hide the box.
  dialogs.show(
    <ConfirmBox
      {...question}
      onConfirm={() => {
        question.onConfirm()
        dialogs.hide()
      }}
      onClose={() => {
        dialogs.hide()
        question.onClose?.()
      }}
    />,
    options,
  )
}
