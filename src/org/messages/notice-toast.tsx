import type { ReactNode } from "react"
import { COLOR_YELLOW } from "../kit/style/colors"
import { hideNotice, type NoticeType, noticeToast } from "./message-slots"
import { type NoticeConfiguration, NoticeView } from "./notice-view"

export interface NoticeAction {
  text: string
  onClick: () => void
}

/** Draws the notice above the bottom edge. The root layout renders it. */
export const NoticeToast = noticeToast.Message

/** Shows a short notice above the bottom edge. */
export function showNotice(content: ReactNode, type: NoticeType | null = null, hideAfterMs?: number): void {
  noticeToast.showComponent(type, shown => <NoticeView message={content} open={shown} />, hideAfterMs)
}

export const isCurrentNotice = (type: NoticeType) => noticeToast.isCurrentMessage(type)

/** A function that shows notices of one look, each with an action if it likes. */
export function createNoticeShower(config: NoticeConfiguration) {
  return (content: ReactNode, action?: NoticeAction, type: NoticeType | null = null, hideAfterMs?: number): void => {
    const message = action ? (
      <>
        {content}&nbsp;
        <ActionLink {...action} />
      </>
    ) : (
      content
    )
    noticeToast.showComponent(type, shown => <NoticeView message={message} open={shown} config={config} />, hideAfterMs)
  }
}

export const showWarningNotice = createNoticeShower({ icon: "exclamation-circle", color: COLOR_YELLOW })

function ActionLink({ text, onClick }: NoticeAction) {
  const run = (event: React.SyntheticEvent) => {
    event.preventDefault()
    onClick()
    hideNotice()
  }
  return (
    <a
      role="button"
      tabIndex={0}
      style={{ color: "inherit" }}
      onClick={run}
      onKeyDown={event => event.key === "Enter" && run(event)}
    >
      {text}
    </a>
  )
}

/** Ready contents for `showNotice`. */
export const cannedNotices = {
  mirrorCopiedNotice: (
    <span>
      <b>Mirror(s) copied</b>. Paste it where you want it to go.&nbsp;
      <i>
        <b>Hint:</b> try typing ((
      </i>
    </span>
  ),
}
