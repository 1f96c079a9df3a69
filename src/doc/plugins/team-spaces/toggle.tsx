import { useRef, useState } from "react"
import { trackAppEvent } from "../../../org/bookkeeper"
import { ajax } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { InputError } from "../../../org/kit/controls/text-input"
import { ToggleRow } from "../../../org/kit/controls/toggle-row"
import { getUserId } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { pushNow, scheduleImmediatePushAndPoll } from "../../sync/driver"
import { changeOutline } from "../../undo/change-outline"
import { idOf, isTeamSpace } from "./registry"

/** The switch in the share dialog. It flips when the service's operation arrives, not at the click. */
export function TeamSpaceToggle({ item }: { item: Item }) {
  const isAsking = useRef(false)
  const [hasFailed, setFailed] = useState(false)
  const isOn = isTeamSpace(item)

  const toggle = async () => {
    if (isAsking.current) return
    isAsking.current = true
    setFailed(false)
    try {
      await askService(item, isOn ? "disable" : "enable")
    } catch (error) {
      reportLog(error)
      setFailed(true)
    }
    isAsking.current = false
  }

  return (
    <>
      <ToggleRow
        on={isOn}
        secondaryText="Use advanced collaboration features such as deep conversations, mentions, team member activity history and updates."
        onClick={toggle}
      >
        Team space
      </ToggleRow>
      {hasFailed && (
        <InputError error="There was an error processing your request. Please refresh the page and try again." />
      )}
    </>
  )
}

async function askService(item: Item, change: "enable" | "disable") {
  // The service turns only an item that it knows as shared into a team space. Undo takes back neither: only the switch does.
  if (!item.sharedInfo) changeOutline(() => item.applyLocalShare(), { undoStep: "none" })
  await pushNow()
  const owner = item.toDestination().projectTree?.ownerId ?? getUserId()
  const body = new URLSearchParams({ project_id: idOf(item), owner_id: String(owner) })
  await ajax(`/api/team-spaces/${change}/`, { method: "POST", body })
  const info = item.sharedInfo
  // Switching it on has shared the item, if it wasn't shared before.
  if (change === "disable" && info && !info.isSharedViaUrl() && !info.getEmailInfos().length) {
    changeOutline(() => item.applyLocalUnshare(), { undoStep: "none" })
  }
  trackAppEvent(`Team Space: ${change} team space`)
  scheduleImmediatePushAndPoll()
}
