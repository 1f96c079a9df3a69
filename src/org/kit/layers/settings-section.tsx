import type { FunctionComponent, PropsWithChildren, ReactNode } from "react"
import { COLOR_RED_DARK } from "../style/colors"
import { cssClass, cssKeyframes } from "../style/css-class"
import { useTheme } from "../style/theme-context"

declare module "../../../metal/keys" {
  interface ReactorEvents {
    /** Fired at every render of the dialog. Features push their sections. */
    "Settings/register": { sections: { title: string; Options: FunctionComponent }[] }
  }
  interface SlotProps {
    /** Decorators add a row to the section "Appearance" and pass the props on. */
    "settings:appearance": { pieces: (() => ReactNode)[] }
  }
}

export const SETTINGS_LABEL_WIDTH = 160

/** One titled section of the settings dialog. */
export function SettingsSection(props: PropsWithChildren<{ title: string; dangerous?: boolean }>) {
  const { title, dangerous, children } = props
  const blink = cssKeyframes({ "50%": { background: useTheme().toggleOn } })
  const look = { borderRadius: 4, "&[data-section-highlight]": { animation: `${blink} 0.6s ease-in 2` } }
  const titleLook = { margin: "32px 0 0", fontSize: 16, fontWeight: "bold", color: dangerous ? COLOR_RED_DARK : null }
  return (
    <section aria-label={title} data-section-title={title} data-section-blink="false" className={cssClass(look)}>
      <h2 className={cssClass(titleLook)}>{title}</h2>
      {children}
    </section>
  )
}

/** A label with its controls on one line. The controls have to name themselves for screen readers. */
export function SettingsRow({ label, children }: PropsWithChildren<{ label: string }>) {
  const look = { display: "flex", flexWrap: "wrap", alignItems: "center", gap: 8, marginTop: 12, fontSize: 15 } as const
  return (
    <div className={cssClass(look)}>
      <div className={cssClass({ minWidth: SETTINGS_LABEL_WIDTH })}>{label}</div>
      {children}
    </div>
  )
}

/** Scrolls to a section of the open dialog and makes it blink. */
export function highlightSettingsSection(title: string): void {
  const section = document.querySelector<HTMLElement>(`[data-section-title="${CSS.escape(title)}"]`)
  if (!section) return
  section.scrollIntoView({ block: "nearest" })
  // After the dialog has faded in.
  setTimeout(() => section.setAttribute("data-section-highlight", "true"), 300)
}
