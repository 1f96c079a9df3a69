import type { CSSProperties, ReactNode } from "react"

export interface DialogOptions {
  /** The user cannot dismiss it. */
  roadblock?: boolean
  boxStyles?: CSSProperties
  hideCloseButton?: boolean
}

/** The service "dialogs": one dialog at a time; showing another replaces it. */
export interface Dialogs {
  readonly current: (DialogOptions & { content: ReactNode }) | null
  show(content: ReactNode, options?: DialogOptions): void
  showAlert(body: ReactNode, title?: ReactNode): void
  hide(): void
}

declare module "../../metal/keys" {
  interface Services {
    dialogs: Dialogs
  }
}
