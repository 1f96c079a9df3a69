import type { ReactNode } from "react"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { changeSetting } from "./change-settings"
import type { FlagName } from "./settings-options"

/** A flag and the means to change it. The component is drawn again when the flag changes. */
export function useSettingToggle(name: FlagName) {
  const on = useAppStateSelector(state => Boolean(state?.settings[name]))
  return {
    on,
    toggle: () => changeSetting(name, !on),
    turnOn: () => changeSetting(name, true),
    turnOff: () => changeSetting(name, false),
  }
}

interface SettingSwitchProps {
  name: FlagName
  turned: "ON" | "OFF"
  children: () => ReactNode
}

/** Draws its content only while the flag stands as `turned` says. */
export function SettingSwitch({ name, turned, children }: SettingSwitchProps): ReactNode {
  return useSettingToggle(name).on === (turned === "ON") ? children() : null
}
