import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { collaboration } from "../../../org/ports/collaboration"
import { getUserId } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { updatesServices } from "../../collaboration/updates-services"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { InitializationData } from "../../model/initialization-data"
import type { ProjectTreeInfo, UserId } from "../../model/item-record"
import { storedId } from "../../model/project-ids"
import { registerOperationType } from "../../operations/operation-types"
import { runHook } from "../../operations/runner/notify"
import type { ProjectTree } from "../../trees/project-tree"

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
      "operation:addUserToTeamSpace"({ projectId, userId }, next) {
        if (userId === getUserId() && spaces.has(projectId)) set(projectId, true)
        return next()
      },
      "operation:removeUserFromTeamSpace"({ projectId, userId }, next) {
        if (userId === getUserId() && spaces.has(projectId)) set(projectId, false)
        return next()
      },
      "operation:unshare"({ item }, next) {
        set(idOf(item), undefined)
        return next()
      },
      "project-tree:created"({ projectTree, treeInfo }, next) {
        takeOver(projectTree, treeInfo.sharedData)
        return next()
      },
      "project-tree:refresh"({ projectTree, treeInfo }, next) {
        takeOver(projectTree, treeInfo.sharedData)
        return next()
      },
      "app:offline:resave-init-data": (data, next) => next(withPresentSpaces(data)),
    })
  },
}

/** Only the service makes these, so there is nothing to undo. */
function registerOperations() {
  const undo = () => []
  registerOperationType({
    type: "enable_team_space",
    do: ({ projectid }) => runHook("operation:enableTeamSpace", { projectId: projectid }),
    undo,
  })
  registerOperationType({
    type: "disable_team_space",
    do: ({ projectid }) => runHook("operation:disableTeamSpace", { projectId: projectid }),
    undo,
  })
  registerOperationType({
    type: "add_user_to_team_space",
    do: data => runHook("operation:addUserToTeamSpace", { projectId: data.projectid, userId: data.user_id }),
    undo,
  })
  registerOperationType({
    type: "remove_user_from_team_space",
    do: data => runHook("operation:removeUserFromTeamSpace", { projectId: data.projectid, userId: data.user_id }),
    undo,
  })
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
function takeOver(tree: ProjectTree, sharedData: ProjectTreeInfo["sharedData"] = {}) {
  for (const id of spaces.keys()) if (tree.getItemById(id)) spaces.delete(id)
  for (const [id, { team_space }] of Object.entries(sharedData)) {
    if (team_space?.is_team_space) spaces.set(id, team_space.is_member)
  }
  // The service doesn't know of these yet, and won't send them back.
  for (const { type, data } of tree.getPendingOperationList()) if (type === "unshare") spaces.delete(data.projectid)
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
