import type { Provider } from "../../../metal/app"
import type { HookValues } from "../../../metal/keys"
import { hooks } from "../../../metal/registries"
import { collaboration } from "../../../org/ports/collaboration"
import { getUserId } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { updatesServices } from "../../collaboration/updates-services"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { InitializationData } from "../../model/initialization-data"
import type { UserId } from "../../model/item-record"
import { storedId } from "../../model/project-ids"
import { registerOperationType } from "../../operations/operation-types"
import { runHook } from "../../operations/runner/notify"
import type { OperationData, OperationType } from "../../operations/types"

declare module "../../../metal/keys" {
  interface Services {
    "team-spaces:is-team-space": (item: Item) => boolean
  }
  interface HookValues {
    "operation:enableTeamSpace": { projectId: string }
    "operation:disableTeamSpace": { projectId: string }
    "operation:addUserToTeamSpace": { projectId: string; userId: UserId }
    "operation:removeUserFromTeamSpace": { projectId: string; userId: UserId }
  }
}

/** The ids of the items that are team spaces, each with whether the user is a member. */
const spaces = new Map<string, boolean>()

export const isTeamSpace = (item: Item) => spaces.size > 0 && spaces.has(idOf(item))

export const isMember = (space: Item) => spaces.get(idOf(space)) === true

/** The nearest team space that the item is, or lies in. */
export function teamSpaceOf(item: Item): Item | undefined {
  if (!spaces.size) return undefined
  for (let above: Item | null = item; above; above = above.parent) if (isTeamSpace(above)) return above
  return undefined
}

/**
 * Follows what the service says about team spaces. It does so also while the feature is switched off, or switching it
 * on would take a restart.
 */
export const teamSpaceRegistryProvider: Provider = {
  name: "doc/plugins/team-spaces/team-spaces",

  register(app) {
    app.resolver("team-spaces:is-team-space", () => isTeamSpace)
    registerOperations()

    hooks.plug({
      "operation:enableTeamSpace"({ projectId }, next) {
        set(projectId, spaces.get(projectId) ?? false)
        return next()
      },
      "operation:disableTeamSpace"({ projectId }, next) {
        set(projectId, undefined)
        return next()
      },
      "operation:addUserToTeamSpace": membership(true),
      "operation:removeUserFromTeamSpace": membership(false),
      "operation:unshare"({ item }, next) {
        set(idOf(item), undefined)
        return next()
      },
      "project-tree:created": takeOver,
      "project-tree:refresh": takeOver,
      "app:offline:resave-init-data": (data, next) => next(withPresentSpaces(data)),
    })
  },
}

const membership =
  (isMember: boolean) =>
  ({ projectId, userId }: HookValues["operation:addUserToTeamSpace"], next: () => void) => {
    if (userId === getUserId() && spaces.has(projectId)) set(projectId, isMember)
    next()
  }

function registerOperations() {
  register("enable_team_space", ({ projectid: projectId }) => runHook("operation:enableTeamSpace", { projectId }))
  register("disable_team_space", ({ projectid: projectId }) => runHook("operation:disableTeamSpace", { projectId }))
  register("add_user_to_team_space", ({ projectid: projectId, user_id: userId }) =>
    runHook("operation:addUserToTeamSpace", { projectId, userId }),
  )
  register("remove_user_from_team_space", ({ projectid: projectId, user_id: userId }) =>
    runHook("operation:removeUserFromTeamSpace", { projectId, userId }),
  )
}

/** Only the service makes these, so there is nothing to undo. */
function register<T extends OperationType>(type: T, run: (data: OperationData[T]) => void) {
  registerOperationType({ type, do: run, undo: () => [] })
}

/** `undefined` ends the team space, and the membership with it: turning it on again names all members anew. */
function set(id: string, member: boolean | undefined) {
  if (spaces.get(id) === member) return
  if (member === undefined) spaces.delete(id)
  else spaces.set(id, member)

  const item = findItemByProjectIdGlobally(id)
  if (!item) return
  // The rows inside may have become read-only, or lost their class.
  item.forEachItemInSubtree(inner => {
    if (inner.inDom) inner.markChanged()
  })
  item.markChanged()
  updatesServices.maybe("subtree:count-updates")?.(item)
  collaboration.refreshShareDialogFor(item.projectReference)
}

/** The service's word on a whole tree. What it doesn't name is not shared any more. */
function takeOver({ projectTree: tree, treeInfo }: HookValues["project-tree:refresh"], next: () => void) {
  for (const id of spaces.keys()) if (tree.getItemById(id)) spaces.delete(id)
  for (const [id, { team_space }] of Object.entries(treeInfo.sharedData ?? {})) {
    if (team_space?.is_team_space) spaces.set(id, team_space.is_member)
  }
  // The service doesn't know of these yet, and won't send them back.
  for (const { type, data } of tree.getPendingOperationList()) if (type === "unshare") spaces.delete(data.projectid)
  next()
}

/** Puts the team spaces into the outline that is stored: it replaces the operations that told of them. */
function withPresentSpaces(data: InitializationData): InitializationData {
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
  const sharedData = Object.fromEntries(
    [...spaces].map(([id, is_member]) => [id, { team_space: { is_team_space: true, is_member } }]),
  )
  for (const info of [mainProjectTreeInfo, ...auxiliaryProjectTreeInfos]) info.sharedData = sharedData
  return data
}

export const idOf = (item: Item): string => storedId(item.toDestination())
