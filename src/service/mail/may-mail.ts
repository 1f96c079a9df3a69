import type { ServiceContext } from "../service-context"
import type { Mail } from "./mail"

/** Whether another mail may go to an address that anybody can name: nobody should fill another's mailbox. */
export function mayMail({ failures }: ServiceContext, kind: Mail["kind"], email: string): boolean {
  const subject = `${kind} mails to ${email}`
  if (failures.isReached(subject)) return false
  failures.count(subject)
  return true
}
