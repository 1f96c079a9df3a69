import type { ReactNode } from "react"
import { ioc } from "../../../metal/registries"
import { ConfirmBox } from "../../../org/kit/controls/confirm-box"

interface Question {
  title: string
  bodyText: ReactNode
  confirmButtonText: string
  onConfirm(): void
  onClose?(): void
  className?: string
}

/** Asks before something that the user may not have meant. */
export function showConfirmDialog(question: Question): void {
  const { title, bodyText, confirmButtonText, onConfirm, onClose, className } = question
  const dialogs = ioc("dialogs")
  dialogs.show(
    <ConfirmBox
      title={title}
      bodyText={bodyText}
      confirmButtonText={confirmButtonText}
      className={className}
      onConfirm={() => {
        onConfirm()
        dialogs.hide()
      }}
      onClose={() => {
        dialogs.hide()
        onClose?.()
      }}
    />,
  )
}
