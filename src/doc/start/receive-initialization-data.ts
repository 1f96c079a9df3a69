import { focusFirstChildOfSelected } from "../../editor/content"
import { hooks, ioc, reactor } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import { setCrosscheckUserId } from "../../org/envoy"
import { setErrorReportingUser } from "../../org/errors/report"
import { setDesktopAlwaysOnTop, setUpDesktopHost } from "../../org/host/host-bridge"
import { startServerMessagePolling } from "../../org/messages/announcements"
import { platformFlags } from "../../org/platform/flags"
import { hideLoadingScreen } from "../../org/platform/loading-screen"
import { pageGlobals, setPageGlobal } from "../../org/platform/page-globals"
import { guides } from "../../org/ports/guides"
import { pageStart } from "../../org/ports/page"
import { getAppState, initializeAppState, updateState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { isLoggedIn } from "../../org/user/user-readers"
import { whenIdle } from "../../org/util/when-idle"
import { hashToLocation, initLocation } from "../commands/location"
import { installSelectionMouseHandlers } from "../commands/selection"
import { isFeatureOn } from "../features/feature"
import { mainLocalStorageKey } from "../lookups/find-items"
import { getProjectTrees } from "../lookups/open-trees"
import type { InitializationData } from "../model/initialization-data"
import { initSettings } from "../settings/provider"
import { initUserstorage } from "../storage/userstorage"
import { initPushAndPoll } from "../sync/driver"
import { applySnapshotRule } from "../sync/offline-snapshot"
import { initializeProjectTrees } from "../trees/build-trees"
import { notifyDocumentReady } from "./apphooks"
import { startSucceeded } from "./automatic-reset"
import { installGlobalHandlers } from "./global-handlers"
import { restoreTypedText } from "./global-handlers/typed-text"
import { walkForPostInit } from "./post-init-walk"

const HALF_AN_HOUR = 1_800_000
/** In milliseconds. A page in the background draws nothing, and starts all the same. */
const LONGEST_WAIT_FOR_ROWS = 100
const UNSUPPORTED_BROWSER =
  "You are not using Chrome, which is our officially supported Android browser. " +
  '<a href="https://play.google.com/store/apps/details?id=com.android.chrome">Download Chrome</a> ' +
  "for a much better experience."

let startupIndexCount = 0
let isInitialized = false

/** True from the first step of "app:init" on. */
export const isAppInitialized = () => isInitialized

/** How many items the start found; 0 until it has finished. */
export function getStartupIndexCount(): number {
  return startupIndexCount
}

/**
 * Turns the data into the running outline. Features rely on the order: their steps of "item:post-init" see every item
 * before "app:trees-created", and "app:init" comes with the trees, the state and the location in place.
 */
export async function receiveInitializationData(received: InitializationData, writtenAt?: number): Promise<void> {
  if (platformFlags.desktopApp) setUpDesktopHost()
  // A guide page's data belongs to nobody. Kept, it would be what the next real start opens.
  const keepsSnapshot = pageGlobals.FULL_OFFLINE_ENABLED && !pageGlobals.IS_GUIDE_MODE
  const data = keepsSnapshot ? await applySnapshotRule(received, writtenAt) : received
  const { clientId } = data.projectTreeData
  const snapshotUser = writtenAt === undefined ? undefined : received.user?.id

  makeState(data)
  // First: the stored settings are newer than those of a stored outline, and one of them says what a tag is.
  openUserStorage(data, snapshotUser)
  feedWorkers(data)
  pageStart.renderApp(getAppState())
  if (pageGlobals.FULL_OFFLINE_ENABLED && !platformFlags.packagedApp && !localStore.localStorageSupported()) {
    throw new Error("localStorage not supported in full-offline mode.")
  }

  await makeTrees(data)
  pageStart.initStarredLocations()
  pageStart.initSearchState(getAppState().user.id)

  const fetchesTreesApart = isFeatureOn("cache_tree_requests")
  if (fetchesTreesApart) {
    // An item that only the service knows must arrive before the address that names it is followed.
    const waits = !pageGlobals.FULL_OFFLINE_ENABLED && location.hash && hashToLocation(location.hash, true).none
    const started = startSync(clientId, Boolean(waits))
    if (waits) await started
  }
  updateState({ ...initLocation(), showCompleted: readShowCompleted() })

  installGlobalHandlers()
  installSelectionMouseHandlers()
  restoreTypedText()
  focusEmptyOutline()
  // The rows can be edited by now. What follows waits until the browser has had time to paint them.
  await whenIdle(LONGEST_WAIT_FOR_ROWS)

  if (pageGlobals.GUIDE_ID !== undefined) guides.initGuide(pageGlobals.GUIDE_ID)
  if (!fetchesTreesApart) startSync(clientId)

  isInitialized = true
  hooks("app:init", { data }, undefined)
  reactor.fire("App", "init", { data })
  reactor.fire("URL", "open", { url: globalThis.location?.href ?? "" })
  trackAppEvent("Load App")
  if (pageGlobals.FIRST_LOAD_FLAGS.isNewUser) reactor.fire("User", "welcome", {})

  if (isLoggedIn()) startServerMessagePolling()
  if (platformFlags.mobileLayout) document.body.classList.add("newMobileDesign")
  if (platformFlags.android && !platformFlags.chrome) ioc.maybe("messages")?.showMessage(UNSUPPORTED_BROWSER)
  setInterval(() => ioc.maybe("ga")?.push(["event", "Usage Statistic", "30 minute ping"]), HALF_AN_HOUR)
  hideLoadingScreen()
  notifyDocumentReady()
  guides.fireTrackerEvent("documentReady")
  reactor.fire("App", "start", {})
  startupIndexCount = getProjectTrees().reduce((count, tree) => count + tree.idToItemMap.size, 0)
  startSucceeded()
}

function makeState(data: InitializationData) {
  const { user, globals, features, settings } = data
  const currentUser = ioc.maybe("user")
  if (user && currentUser?.anonymous) currentUser.recognize({ user, globals, features, settings })
  const state = initializeAppState(data)
  reactor.fire("State", "init", { state })
  if (platformFlags.desktopApp) setDesktopAlwaysOnTop(state.desktopAppAlwaysOnTop)

  pageGlobals.USER_IS_PLORIN_DEV = false
  for (const [name, value] of globals ?? []) setPageGlobal(name, value)
  reactor.fire("Globals", "init", {})
}

/** Starts the search index and the tag counter. Neither is waited for. */
function feedWorkers({ projectTreeData }: InitializationData) {
  if (pageGlobals.IS_GUIDE_MODE) {
    const main = projectTreeData.mainProjectTreeInfo
    projectTreeData.auxiliaryProjectTreeInfos = []
    projectTreeData.mainProjectTreeInfo = { ...main, rootProjectChildren: [], serverExpandedProjectsList: [] }
  }
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = projectTreeData
  pageStart.initSearchIndex()
  const roots = auxiliaryProjectTreeInfos.flatMap(({ rootProject }) => rootProject ?? [])
  const lists = [mainProjectTreeInfo, ...auxiliaryProjectTreeInfos].flatMap(tree => tree.rootProjectChildren)
  pageStart.initTagging(getAppState(), [...roots, ...lists])
}

function openUserStorage({ user }: InitializationData, snapshotUser: number | undefined) {
  if (user) {
    setErrorReportingUser(user.id, user.email)
    // Before sync starts: recovered operations must not reach another account's session.
    setCrosscheckUserId(user.id, user.dateJoined)
  }
  initUserstorage(snapshotUser)
  initSettings()
}

async function makeTrees(data: InitializationData) {
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
  const root = initializeProjectTrees(getAppState().user.id, mainProjectTreeInfo, auxiliaryProjectTreeInfos, data)
  walkForPostInit(root, (await ioc.maybe("tagging:initialTags")?.()) ?? new Map())
  hooks("app:trees-created", { data }, undefined)
}

/** A new outline is one empty item, and whoever opens it begins to type. */
function focusEmptyOutline() {
  const [first, ...others] = getAppState().currentItem?.children ?? []
  if (!first || others.length || first.nm || first.children.length || platformFlags.mobileLayout) return
  focusFirstChildOfSelected()
}

/** The page works without sync: a failure is told and the start goes on. */
async function startSync(clientId: string, immediate = false) {
  try {
    await initPushAndPoll(clientId, immediate)
  } catch (error) {
    console.error(error)
  }
}

function readShowCompleted(): boolean {
  const chosen = localStore.read(mainLocalStorageKey("completedMode"))
  return chosen === "show" || (chosen !== "hide" && pageGlobals.SHOW_COMPLETED_DEFAULT)
}
