import { ioc } from "../../metal/registries"
import { pageGlobals } from "../../org/platform/page-globals"
import { MessageType } from "../../org/ports/messages"
import { SyncState } from "../../org/state/app-state"
import { getAppState, noteInState, updateState } from "../../org/state/store"
import { askToKeepStores } from "../../org/storage/persistent-stores"
import { shortened } from "../../org/text/shortened"
import { isLoggedIn } from "../../org/user/user-readers"
import { labelOf } from "../classes/shown-text"
import { anyProjectTreeHasUnsavedData, findItemByProjectIdGlobally } from "../lookups/find-items"
import { escapeMarkupText } from "../text/markup/escape-text"
import type { CompletedExchanges } from "./complete-exchange"
import type { PushPollResponse } from "./exchange/types"
import { explainRefusal } from "./explain-refusal"
import { explainLoss, inTrash, OWN_WORDS, tellWhenRescued } from "./rescued-words"

export const UNSHARED = "The project was unshared."
const OLDER = "Plorin's service has gone back to an older copy of your outline."

const syncStateDelayInMs = 500
let syncStateTimer: ReturnType<typeof setTimeout> | undefined

/** Shows a little later whether everything is saved: a typed word shouldn't make the sign flicker. */
export function showSyncState(isPushing: () => boolean): void {
  clearTimeout(syncStateTimer)
  syncStateTimer = setTimeout(() => {
    const syncState = isPushing()
      ? SyncState.Syncing
      : anyProjectTreeHasUnsavedData()
        ? SyncState.NotSynced
        : SyncState.Synced
    noteInState({ syncState })
  }, syncStateDelayInMs)
}

/** Every exchange comes here, and each change of the state draws the page. */
export function showOffline(isOffline: boolean, refusal = ""): void {
  const state = getAppState()
  if (state.isOffline !== isOffline || state.refusal !== refusal) updateState({ isOffline, refusal })
}

/** Since the last success; unknown before the first exchange has ended. */
let consecutiveFailures: number | undefined

/** The service has answered. */
export function tellReached(): void {
  consecutiveFailures = 0
  showOffline(false)
  const messages = ioc.maybe("messages")
  if (messages?.isCurrentMessage(MessageType.ConnectionError)) messages.hideMessage()
}

/** One failure may be chance. At a start from the stored outline, the service may be away: then the first is told. */
export function tellFailure(error: unknown, isPush: boolean): void {
  consecutiveFailures ??= pageGlobals.FULL_OFFLINE_ENABLED ? 1 : 0
  consecutiveFailures += 1
  if (consecutiveFailures < 2) return
  const refusal = anyProjectTreeHasUnsavedData() ? explainRefusal(error) : ""
  const isNoticed = pageGlobals.FULL_OFFLINE_ENABLED || refusal !== ""
  showOffline(isNoticed, refusal)
  if (isPush && pageGlobals.FULL_OFFLINE_ENABLED) askToKeepStores()
  if (isNoticed || !isPush) return
  ioc
    .maybe("messages")
    ?.showErrorOnce(
      "<strong>Warning: We are unable to save your changes right now.</strong><br>" +
        "Your changes will be saved when we can reconnect to the server.",
      MessageType.ConnectionError,
    )
}

/** Nobody but its writer can shorten a text that no push can carry. */
export function tellTooLong(id: string): void {
  const item = findItemByProjectIdGlobally(id)
  if (!item) return
  const name = escapeMarkupText(shortened(labelOf(item), 40))
  ioc
    .maybe("messages")
    ?.showMessage(
      `<strong>The text of “${name}” is too long to be saved.</strong><br>` +
        "Please shorten it, or split it into several items. Your other changes are saved as usual.",
      true,
    )
}

const problems = {
  invalid: "We're sorry, the server returned an unexpected response. Please reload the page and try again.",
  refused: "We're sorry, the server encountered an error while saving your data. Please reload the page and try again.",
  unmergeable:
    "An unexpected error occurred when applying the changes made in another session for this account. " +
    "Please reload the page before continuing.",
}

export function tellOutcome(reply: PushPollResponse, { problem, rescued, overwritten }: CompletedExchanges): void {
  const messages = ioc.maybe("messages")
  if (problem) {
    const text = problems[problem].replace("reload the page", "<a href='#' class='refresh'>reload the page</a>")
    // Only what was refused isn't settled by the next exchange.
    messages?.showErrorOnce(text, problem === "refused" ? null : MessageType.UnexpectedReply)
  } else if (messages?.isCurrentMessage(MessageType.UnexpectedReply)) {
    messages.hideMessage()
  }
  // While its owner moves it by cut and paste, a list is closed for a moment.
  const isBack = reply.newly_added_shared_project_trees?.length
  if (isBack && messages?.isCurrentMessage(MessageType.Unshared)) messages.hideMessage()
  if (reply.alert_message) ioc.maybe("dialogs")?.showAlert(reply.alert_message)
  const isOlder = reply.results?.some(result => result.refreshed_lacks)
  const text = reply.dropdown_message ?? (isOlder && !rescued ? OLDER : undefined)
  if (rescued) {
    const isUnshared = messages?.isCurrentMessage(MessageType.Unshared)
    const fate = problem === "refused" ? "couldn't be saved" : "is no longer there"
    const reason = isOlder ? OLDER : isUnshared ? UNSHARED : `Something that you changed ${fate}.`
    explainLoss(text ?? reason)
  }
  if (text) messages?.showMessage(text)
  if (overwritten) {
    // Which visitor wrote them isn't known.
    const words = overwritten === "elsewhere" && isLoggedIn() ? OWN_WORDS : "The other text"
    messages?.showMessage(`The same words were changed elsewhere, too. ${inTrash(words)}`)
  }
  tellWhenRescued()
}
