import { when } from "mobx"
import { ioc } from "../../metal/registries"
import { ajax } from "../envoy"
import { reportLog } from "../errors/report"
import { COLOR_RED } from "../kit/style/colors"
import { hideNotice, NoticeType } from "./message-slots"
import { createNoticeShower, isCurrentNotice } from "./notice-toast"

const showFailure = createNoticeShower({ color: COLOR_RED })

/** In milliseconds. */
const SHOWN_FOR = 8_000

/**
 * Tells the user what helps when a screen that isn't part of the start couldn't be loaded. After an update the service no
 * longer has the files of a page that is still open: only a new page finds its screens.
 */
export async function tellNotLoaded(screen: string, error: unknown): Promise<void> {
  reportLog(error)
  const dialogs = ioc.maybe("dialogs")
  const before = dialogs?.current
  const hasOpened = () => Boolean(dialogs?.current) && dialogs?.current !== before
  const remedy = await ajax("/ping").then(
    () => "reload the page",
    () => "check your connection and try again",
  )
  // The user may have tried again meanwhile.
  if (hasOpened()) return
  showFailure(`${screen} could not be loaded. Please ${remedy}.`, undefined, NoticeType.notLoaded, SHOWN_FOR)
  when(hasOpened, () => isCurrentNotice(NoticeType.notLoaded) && hideNotice())
}
