export { MessageType } from "../ports/messages"
export { startServerMessagePolling } from "./announcements"
export { ActionMessageBanner } from "./banner-views"
export { hideMessage, hideNotice, NoticeType } from "./message-slots"
export {
  cannedNotices,
  createNoticeShower,
  isCurrentNotice,
  NoticeToast,
  showNotice,
  showWarningNotice,
} from "./notice-toast"
export {
  isCurrentMessage,
  isMessageShowing,
  MessageBanner,
  showErrorOnce,
  showMessage,
  showMessageComponent,
} from "./top-banner"
