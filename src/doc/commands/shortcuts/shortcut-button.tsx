import { type CSSProperties, type PropsWithChildren, useEffect } from "react"
import { Button, type ButtonProps } from "../../../org/kit/controls/button"
import { platformFlags } from "../../../org/platform/flags"
import { buildKeyBindings, dispatchKeyBindings } from "."

interface Props extends Omit<ButtonProps, "onClick"> {
  /** As in the key tables: "esc", "return". */
  shortcut?: string
  /** Shown in place of the key's name. */
  shortCutText?: string
  shortCutTextStyles?: CSSProperties
  onClick?: () => void
}

/** A button with a key of its own, which it takes before any other handler of the page. */
export function ShortcutButton({ shortcut, shortCutText, shortCutTextStyles, ...props }: PropsWithChildren<Props>) {
  const { onClick } = props
  const isOff = props.disabled || props.loading

  useEffect(() => {
    if (!shortcut || !onClick || isOff) return
    const press = (event: KeyboardEvent) => {
      // Enter belongs to the button that has the focus: on "Cancel" it must not confirm.
      if (shortcut === "return" && (event.target as Element).closest?.("button, [role=button]")) return
      event.preventDefault()
      event.stopImmediatePropagation()
      onClick()
    }
    const table = buildKeyBindings([[press, [shortcut]]])
    const listener = (event: KeyboardEvent) => dispatchKeyBindings(event, table)
    window.addEventListener("keydown", listener, true)
    return () => window.removeEventListener("keydown", listener, true)
  }, [shortcut, onClick, isOff])

  const Keys = ({ style }: { style: CSSProperties }) => (
    <span aria-hidden style={{ marginLeft: 10, fontSize: 10, ...shortCutTextStyles, ...style }}>
      &nbsp;{shortCutText ?? shortcut}
    </span>
  )
  return (
    <Button {...props} onClick={() => onClick?.()} additionalText={platformFlags.mobileLayout ? undefined : Keys} />
  )
}
