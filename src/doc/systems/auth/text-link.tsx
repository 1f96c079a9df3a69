/*
 * Links for use in forms, coloured by the theme, and one built on them that opens the password
 * reset in a new tab, so the form stays as it is.
 */
import type { AnchorHTMLAttributes, CSSProperties } from "react"
import { clickByKey } from "../../../org/kit/controls/click-by-key"
import { cssClass } from "../../../org/kit/style/css-class"
import { fingerRoom } from "../../../org/kit/style/finger-room"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { ServerUrl } from "../../../org/util/server-url"

/** A link in a form. One without an address acts as a button, also for the keyboard. */
export function TextLink({ className, ...props }: AnchorHTMLAttributes<HTMLAnchorElement>) {
  const look = {
    position: "relative",
    color: useTheme().headerButtonColorOn,
    cursor: "pointer",
    textDecoration: "none",
    textAlign: "center",
    ...focusRing,
    ...fingerRoom,
  } as const
  // A browser gives an anchor without `href` neither focus nor key handling. With an address this
  // is `false`, which spreads to nothing. It stands before `props`, so a caller's own role or
  // handler wins.
  const asButton = props.href === undefined && { role: "button", tabIndex: 0, onKeyDown: clickByKey }
  return <a {...asButton} {...props} className={cssClass(look, className)} />
}

export const ForgottenPasswordLink = ({ style }: { style?: CSSProperties }) => (
  <TextLink href={ServerUrl.expand("/accounts/password_reset/")} target="_blank" rel="noopener" style={style}>
    Forgot your password?
  </TextLink>
)
