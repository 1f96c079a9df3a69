import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { toJson } from "../../org/util/to-json"
import { readSnapshot, SNAPSHOT_KEY } from "./offline-snapshot"

/** Takes a list that the user may no longer see out of what the next start without the service would show. */
export async function forgetSharedList(shareId: string): Promise<void> {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return
  try {
    const { data } = (await readSnapshot()) ?? {}
    if (!data) return
    const { projectTreeData } = data
    projectTreeData.auxiliaryProjectTreeInfos = projectTreeData.auxiliaryProjectTreeInfos.filter(
      info => info.shareId !== shareId,
    )
    await initializationDataStore.setItem(SNAPSHOT_KEY, toJson(data))
  } catch (error) {
    reportLog(error)
  }
}
