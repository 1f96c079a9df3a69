import { leaveBreadcrumb, reportWarn } from "../errors/report"
import type { MessageType } from "../ports/messages"
import { MessageView } from "./banner-views"
import type { RenderMessage } from "./message-slot"
import { topBanner } from "./message-slots"

/** Draws the message below the header. The root layout renders it. */
export const MessageBanner = topBanner.Message

/** Shows text with simple markup below the header. With a time of -1 it stays until it is closed. */
export function showMessage(
  html: string,
  isError = false,
  type: MessageType | null = null,
  hideAfterMs?: number,
): void {
  if (isError) reportWarn(html)
  else leaveBreadcrumb(html, "message")
  topBanner.showComponent(type, shown => <MessageView message={html} isError={isError} open={shown} />, hideAfterMs)
}

/** Does nothing while an error of the same type shows. */
export function showErrorOnce(html: string, type: MessageType | null = null): void {
  // The type `Undelete` is 0.
  if (type !== null && isCurrentMessage(type)) return
  showMessage(html, true, type)
}

export function showMessageComponent(type: MessageType | null, render: RenderMessage): void {
  topBanner.showComponent(type, render)
}

export const isCurrentMessage = (type: MessageType) => topBanner.isCurrentMessage(type)
export const isMessageShowing = () => topBanner.isShowing()
