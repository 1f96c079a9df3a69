import { cssClass } from "../../../org/kit/style/css-class"
import { pageGlobals } from "../../../org/platform/page-globals"

/** Stands under every "we've sent an email". Without a mail server nothing was sent, and it says where the mail lies. */
export function MailWhereabouts() {
  const outbox = pageGlobals.MAIL_OUTBOX
  if (!outbox) return null
  return (
    <div className={cssClass({ marginTop: 4, fontSize: 12, lineHeight: "16px", overflowWrap: "anywhere" })}>
      This Plorin has no mail server: the email is a file in{" "}
      <span className={cssClass({ userSelect: "all" })}>{outbox}</span>
    </div>
  )
}
