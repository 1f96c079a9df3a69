import { ioc } from "../../metal/registries"
import { ajax } from "../../org/envoy"
import { reportLog, reportWarn } from "../../org/errors/report"
import { isLinkPage } from "../../org/platform/page-globals"
import { view } from "../../org/ports/view"
import { isLoggedIn } from "../../org/user/user-readers"
import { generateGuid } from "../../org/util/guid"
import { generateRandomId } from "../../org/util/random-id"
import { toJson } from "../../org/util/to-json"
import type { NewItem } from "../classes/item"
import { getMainProjectTree, getProjectTrees } from "../lookups/open-trees"
import { isWaiting } from "../operations/runner/kept-for-service"
import type { Operation } from "../operations/types"
import { changeOutline } from "../undo/change-outline"
import type { PushPollResponse } from "./exchange/types"
import { isRefused } from "./explain-refusal"
import { logInAgain } from "./log-in-again"

export const OWN_WORDS = "What you wrote"
export const IN_TRASH = `${OWN_WORDS} is in the trash.`

const retryDelayInMs = 5_000

/** Words have been rescued since the user last heard of it. */
let isUntold = false
/** For each rescue since then, whether its words stand in the list after all. */
let areThere: (() => boolean)[] = []
/** Why they would have been lost. */
let reason = ""
/** The items that hold rescued words. */
const rescued = new Set<string>()
let requests = 0

/**
 * Words that would be lost become items that are deleted at once: all devices have them in the trash, and nowhere else.
 * False when there is no trash for them.
 */
export function rescue(words: NewItem[], areWordsThere: () => boolean): boolean {
  const tree = getMainProjectTree()
  if (!words.length) return false
  areThere.push(areWordsThere)
  if (isLinkPage() && isLoggedIn()) {
    isUntold = true
    void putIntoOwnTrash(words).then(isThere => {
      if (!isThere) ioc.maybe("messages")?.showMessage(`${reason} What you wrote couldn't be saved.`, true)
      isUntold &&= isThere
      tellWhenRescued()
    })
    return true
  }
  if (tree.isReadOnly()) return false
  // The owner's pages rescue the same words, and a visitor may take no ids that are in the owner's trash.
  if (isLinkPage()) giveNewIds(words)
  isUntold = true
  const { rootProject } = tree
  const createDeleted = () => {
    for (const item of rootProject.createUnder(words, rootProject.ch.length)) {
      rescued.add(item.id)
      item.applyLocalDelete()
    }
  }
  changeOutline(createDeleted, { undoStep: "none" })
  return true
}

/** Is told together with the place of the rescued words. */
export function explainLoss(why: string): void {
  reason = why
}

/** Tells where words are, which the service has already. */
export function inTrash(words: string): string {
  const isVisitor = isLinkPage() && !isLoggedIn()
  return `${words} is in ${isVisitor ? "the trash of the list's owner" : "the trash"}.`
}

/** Tells where the words are once the service has them all: the trash shows what it holds. */
export function tellWhenRescued(): void {
  if (!isUntold || requests) return
  const unsent = getProjectTrees().flatMap(tree => tree.getUnsavedOperationList())
  // The service may refuse what only waits for it, and more words would follow.
  if (unsent.some(operation => isWaiting(operation) || rescued.has(operation.data.projectid!))) return
  isUntold = false
  // Whoever was writing in a joined item has taken his words along, which may not be saved yet.
  view.saveEditingContent(true)
  const isMissing = areThere.some(isThere => !isThere())
  areThere = []
  if (isMissing) ioc.maybe("messages")?.showMessage(`${reason} ${inTrash(OWN_WORDS)}`)
}

/** Whether the service refuses even the rescue. Its words, rescued again, would come back for ever. */
export function isFailedRescue(refused: readonly Operation[]): boolean {
  const ids = [...rescued]
  if (!refused.some(({ data }) => ids.some(id => JSON.stringify(data).includes(id)))) return false
  isUntold = false
  return true
}

/** Whether words are on their way that no storage keeps. */
export const isRescuing = (): boolean => requests > 0

/**
 * For the page of a link: its main tree is another's, and the user's own outline isn't there. Tries until the service
 * answers. False when it refuses.
 */
export async function putIntoOwnTrash(words: NewItem[]): Promise<boolean> {
  giveNewIds(words)
  const operations = [
    { type: "bulk_create", data: { parentid: "None", starting_priority: 0, project_trees: toJson(words) } },
    ...words.map(({ id }) => ({ type: "delete", data: { projectid: id } })),
  ]
  const body = pushToOwnOutline(operations)
  requests += 1
  for (;;) {
    const reply = await ajax<PushPollResponse>("/push_and_poll", { method: "POST", body }).catch(
      (error): PushPollResponse => {
        reportLog(error)
        return isRefused(error) ? { results: [{ error: String(error) }] } : {}
      },
    )
    if (reply.logged_out) await logInAgain().catch(reportLog)
    const [result] = reply.results ?? []
    if (result) {
      requests -= 1
      if (result.error) reportWarn(`The trash takes no words: ${result.error}`)
      return !result.error
    }
    await new Promise(resolve => setTimeout(resolve, retryDelayInMs))
    body.set("is_redo", "true")
  }
}

function giveNewIds(words: readonly NewItem[]) {
  const waiting = [...words]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    item.id = generateGuid()
    waiting.push(...(item.ch ?? []))
  }
}

/** The form of a push to the user's own outline, from a page that doesn't keep up with it. */
export function pushToOwnOutline(
  operations: readonly object[],
  project_expansions_delta?: Record<string, boolean>,
): URLSearchParams {
  // Newer than anything there: the answer then leaves out what has changed in the outline.
  const most_recent_operation_transaction_id = String(Number.MAX_SAFE_INTEGER)
  const tree = { most_recent_operation_transaction_id, operations, project_expansions_delta }
  return new URLSearchParams({
    client_id: "",
    push_poll_id: generateRandomId(8),
    push_poll_data: JSON.stringify([tree]),
  })
}
