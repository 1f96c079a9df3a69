import type { Provider } from "../../metal/app"
import { hooks, ioc, reactor } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { getAppState, updateState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { fetchUserData } from "../../org/user/fetch-user-data"
import { isSameAccount } from "../../org/user/is-account-lost"
import { getSharedProjectTreesIds } from "../lookups/find-items"
import { expectServerSettings } from "../settings/settings-requests"
import { changeBehindUser } from "../undo/behind-user"
import { handleDocumentUnshared, leaveUnsharedPage } from "./document-unshared"
import { bindScheduler, pollAtOnce, scheduleImmediatePollOnNextTick } from "./driver"
import { SignalClient } from "./signal-client"

const ownChannels = [
  "OWNER_DOCUMENT_UPDATE",
  "EMBED_DOCUMENT_UPDATE",
  "ACCOUNT_UPDATE",
  "READ_STATE_UPDATED",
  "DOCUMENT_UNSHARED",
]

/** Asks the service at once when it signals a change. Without this a change may take an hour to show. */
const signalsProvider: Provider = {
  name: "doc/sync/signals",

  register() {
    bindScheduler()
    const client = new SignalClient()
    client.subscribe(ownChannels.map(type => ({ type })))
    reactor.plug({
      reactor: {
        EmbeddedTree: { register: ({ id }) => client.subscribe([{ type: "EMBED_DOCUMENT_UPDATE", shared_id: id }]) },
        PushPoll: { succeeded: () => client.reconnect(), pageUnshared: leaveUnsharedPage },
      },
    })
    hooks.middleware("app:init", (value, next) => {
      const { shareId } = value.data.projectTreeData.mainProjectTreeInfo
      if (shareId) client.subscribe([{ type: "EMBED_DOCUMENT_UPDATE", shared_id: shareId }])
      // The service knows no guide page, and each refusal would be followed by a poll and another try.
      if (!pageGlobals.IS_GUIDE_MODE) connectSignals(client, value.data.projectTreeData.clientId)
      return next(value)
    })
  },
}

export default signalsProvider

function connectSignals(client: SignalClient, clientId: string): void {
  client.connect(clientId, {
    // Something may have changed between the start's request and now.
    onConnect: askForAll,
    onReconnect: askForAll,
    // Asked every few seconds until the service answers, and then the line opens again at once: on its own it would wait
    // longer and longer. The page also learns that it is offline.
    onDisconnect: () => pollAtOnce(),
    onDocumentUpdated: () => pollAtOnce(),
    onEmbeddedDocumentUpdated: shareId => pollAtOnce(shareId),
    onAccountUpdated: () => void refreshUserData().catch(reportLog),
    // They come as an operation. Taken from the signal, they would stay when the service has lost that operation: it can
    // tell only by the number of the newest transaction that the page has.
    onReadStateUpdated: () => pollAtOnce(),
    onDocumentUnshared: handleDocumentUnshared,
  })
  localStore.onWindowFocus(() => {
    client.reconnect()
    scheduleImmediatePollOnNextTick()
  })
}

/** Signals were missed, also those of lists that aren't on the page: else these would be asked for much later. */
function askForAll() {
  void refreshUserData().catch(reportLog)
  pollAtOnce()
  for (const shareId of getSharedProjectTreesIds()) pollAtOnce(shareId)
}

/** Asks who the user is by now, keeps the answer for offline starts and shows it. */
async function refreshUserData(): Promise<void> {
  const receiveSettings = expectServerSettings()
  const data = await fetchUserData(true)
  // Another tab may have logged in somebody else, whose name must not stand on this outline.
  if (!data?.user || !isSameAccount(data.user, getAppState().user)) return
  ioc.maybe("user")?.recognize(data)
  const { user, features, globals, settings } = data
  // A second tab may belong to somebody else than the stored outline.
  if (pageGlobals.FULL_OFFLINE_ENABLED) {
    await initializationDataStore.runInTransaction([
      ["set", "user", user],
      ["set", "features", features],
      ["set", "globals", globals],
    ])
  }
  receiveSettings(settings ?? {})
  const state = getAppState()
  // Not by `changeOutline`: the outline stays as it is, only what shows of it may change.
  changeBehindUser(() => updateState({ user: { ...state.user, ...user }, features: features ?? state.features }))
}
