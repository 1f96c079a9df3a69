/*
 * Creates the one instance of each slot, so that showing, drawing and hiding share its timer and
 * state fields.
 */
import type { MessageType } from "../ports/messages"
import { MessageSlot } from "./message-slot"

/**
 * Zero is a valid type here; compare with null, not by truthiness.
 */
export const NoticeType = { mirrorUrlCopied: 0, notLoaded: 1 } as const
export type NoticeType = (typeof NoticeType)[keyof typeof NoticeType]

/** Below the header. */
export const topBanner = new MessageSlot<MessageType>("messageType", "messageComponent")

/** Above the bottom edge. */
export const noticeToast = new MessageSlot<NoticeType>("noticeMessageType", "noticeMessageComponent")

export const hideMessage = () => topBanner.hide()
export const hideNotice = () => noticeToast.hide()
