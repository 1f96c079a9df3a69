import type { ReactNode } from "react"

/** What a message in the top banner is about. `Undelete` is 0, so compare with null, never by truth. */
export const MessageType = {
  Undelete: 0,
  ConnectionError: 1,
  Cut: 2,
  ClipHere: 3,
  CopyUndeletedItems: 5,
  UnexpectedReply: 6,
  Unshared: 7,
} as const
export type MessageType = (typeof MessageType)[keyof typeof MessageType]

/** The service "messages": notices at the bottom edge and the banner below the header. */
export interface Messages {
  success(content: ReactNode, hideAfterMs?: number): void
  failure(content: ReactNode, hideAfterMs?: number): void
  /** Hides the notice. */
  hide(): void
  /** Shows text with simple markup in the banner below the header. */
  showMessage(html: string, isError?: boolean, type?: MessageType | null, hideAfterMs?: number): void
  showErrorOnce(html: string, type?: MessageType | null): void
  hideMessage(): void
  isCurrentMessage(type: MessageType): boolean
}

declare module "../../metal/keys" {
  interface Services {
    messages: Messages
  }
  interface ReactorEvents {
    "messages:notice/warning": { text: string; actionName: string; onAction: () => void }
  }
}
