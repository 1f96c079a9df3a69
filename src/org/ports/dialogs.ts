import type { CSSProperties, FunctionComponent, PropsWithChildren, ReactNode } from "react"

export interface DialogOptions {
  /** The user cannot dismiss it. */
  roadblock?: boolean
  boxStyles?: CSSProperties
  hideCloseButton?: boolean
}

type Text = FunctionComponent<PropsWithChildren<{ style?: CSSProperties }>>

/** The service "dialogs": one dialog at a time; showing another replaces it. */
export interface Dialogs {
  readonly current: (DialogOptions & { content: ReactNode }) | null
  show(content: ReactNode, options?: DialogOptions): void
  showAlert(body: ReactNode, title?: ReactNode): void
  hide(): void
  /** The heading and the paragraphs of all dialogs. */
  readonly Title: Text
  readonly Paragraph: Text
}

declare module "../../metal/keys" {
  interface Services {
    dialogs: Dialogs
  }
}
