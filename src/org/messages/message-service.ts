/*
 * Offers both message slots as one object for the registry: coloured notices above the bottom
 * edge, messages below the header, and the request for announcements.
 */
import type { ReactNode } from "react"
import { ajax } from "../envoy/ajax"
import { COLOR_GREEN, COLOR_RED } from "../kit/style/colors"
import type { Messages } from "../ports/messages"
import { hideMessage, hideNotice } from "./message-slots"
import { createNoticeShower } from "./notice-toast"
import { isCurrentMessage, showErrorOnce, showMessage } from "./top-banner"

const showSuccess = createNoticeShower({ color: COLOR_GREEN })
const showFailure = createNoticeShower({ color: COLOR_RED })

/** The service "messages". */
export class MessageService implements Messages {
  readonly api = new MessageApi()

  success(content: ReactNode, hideAfterMs?: number): void {
    // No action and no type. An undefined time passes through to the slot, whose default of five
    // minutes then applies.
    showSuccess(content, undefined, null, hideAfterMs)
  }

  failure(content: ReactNode, hideAfterMs?: number): void {
    showFailure(content, undefined, null, hideAfterMs)
  }

  /**
   * These fields hold plain functions that don't use `this`, so they also work when detached from
   * the service.
   */
  readonly hide = hideNotice
  readonly showMessage = showMessage
  readonly showErrorOnce = showErrorOnce
  readonly hideMessage = hideMessage
  readonly isCurrentMessage = isCurrentMessage
}

class MessageApi {
  /** The service's next announcement, if there is one. */
  next(): Promise<{ message?: string }> {
    return ajax("/messages/next/")
  }
}
