import { ajax } from "../../org/envoy"
import { reportLog } from "../../org/errors/report"
import { platformFlags } from "../../org/platform/flags"
import { pageGlobals } from "../../org/platform/page-globals"
import { fetchUserData } from "../../org/user/fetch-user-data"
import { retryForever } from "../../org/util/retry-forever"
import type { InitializationData, UserData } from "../model/initialization-data"
import { fetchTree } from "./fetch-tree"

const DAY = 86_400_000

/** A page that hosts this one may already be fetching. */
type StartupPromises = () => {
  userDataPromise?: () => Promise<UserData | null>
  initDataPromise?: () => Promise<InitializationData>
}

/**
 * Asks the service for the user's outline and account. A failure goes to the caller: even sync then repeats its whole
 * exchange. With `insist` the service is asked again and again until it answers.
 */
export async function fetchInitializationData(insist = false): Promise<InitializationData> {
  const started = (globalThis as { PLStartupPromises?: StartupPromises }).PLStartupPromises?.()
  if (started?.initDataPromise) return started.initDataPromise()

  const userData = await (started?.userDataPromise?.() ?? fetchUserData(insist))
  const data = (await fetchTreesApart(insist, userData)) ?? (await fetchData(insist))
  // Read marks change by operations: older ones would lack those that the trees count as received.
  const readStates = data.settings?.read_states
  Object.assign(data, userData)
  if (readStates && data.settings) data.settings.read_states = readStates
  return data
}

/** One request for the frame and one for each tree. Undefined when that isn't wanted, or doesn't work. */
async function fetchTreesApart(insist: boolean, userData: UserData | null): Promise<InitializationData | undefined> {
  if (insist || !userData?.settings?.features?.cache_tree_requests) return undefined
  try {
    const data = await fetchData(false, { no_root_children: "1" })
    const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
    await Promise.all([
      fetchTree(mainProjectTreeInfo, pageGlobals.PROJECT_TREE_DATA_URL_PARAMS?.share_id),
      ...auxiliaryProjectTreeInfos.map(info => fetchTree(info, info.shareId)),
    ])
    return data
  } catch (error) {
    reportLog(error)
    return undefined
  }
}

function fetchData(insist: boolean, extra: Record<string, string> = {}): Promise<InitializationData> {
  const query = new URLSearchParams({
    ...pageGlobals.PROJECT_TREE_DATA_URL_PARAMS,
    client_version:
      platformFlags.packagedApp || !pageGlobals.FULL_OFFLINE_ENABLED ? String(pageGlobals.CLIENT_VERSION) : "newest",
    client_version_v2: "28",
    ...(globalThis.location?.search.includes("chrome_extension") && { oldest_date: twoWeeksAgo() }),
    ...extra,
  })
  const ask = async () => {
    let clientId = ""
    const data = await ajax<InitializationData | null>(`/get_initialization_data?${query}`, {}, headers => {
      clientId = headers.plclientid ?? ""
    })
    if (!data) throw new Error("Received invalid initialization data")
    data.fetchedWithClientVersion = pageGlobals.CLIENT_VERSION
    data.projectTreeData.clientId = clientId
    return data
  }
  return insist ? retryForever(ask, reportLog) : ask()
}

/** "DD/M/YYYY", in UTC. */
function twoWeeksAgo(): string {
  const date = new Date(Date.now() - 14 * DAY)
  return `${String(date.getUTCDate()).padStart(2, "0")}/${date.getUTCMonth() + 1}/${date.getUTCFullYear()}`
}
