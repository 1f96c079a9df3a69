/*
 * Turns an applied operation into the list of operations that take it back. What the operation did
 * is read from its data, what was there before from its undo data, and both swap roles in the
 * result. Three local builders for general inverses, deletions and moves back serve the cases of
 * the switch, edits have a function of their own, and other types go to their registered handler.
 * The list must be applied in its order, which for several items runs from the last to the first.
 */
import { reportLog } from "../../org/errors/report"
import type { ItemRecord, UserId } from "../model/item-record"
import type { JoinedText } from "../rules/join-text"
import { makeOperationWithUndo, requiredField } from "./make-operation"
import { getOperationType } from "./operation-types"
import type { Operation, OperationData, OperationType } from "./types"

/** The operations that undo an applied one. They carry undo data of their own, so undoing them does it again. */
export function invertOperation(operation: Operation): Operation[] {
  const type: OperationType = requiredField(operation, "type")
  const data = requiredField(operation, "data")
  // Throws when the field is missing, so an operation without undo data can't get past this point.
  const undo = requiredField(operation, "undo_data")
  const timestamp: number | null = requiredField(operation, "client_timestamp")
  const executor = operation.executed_by ?? null
  const id = data.projectid

  // An inverse stamps the item with its former time and author, and is itself undone with those of the operation.
  const stamp = { previous_last_modified: timestamp, previous_last_modified_by: executor }
  // For an operation of time 9 on an item last modified at 5 by user 2, the inverse is made with 5
  // and 2 and remembers 9. `previous` can be replaced because a move of several items keeps the
  // former stamps for each item and not once for all.
  const inverse = <T extends OperationType>(
    inverseType: T,
    inverseData: OperationData[T],
    inverseUndo: object = {},
    previous = undo,
  ) =>
    makeOperationWithUndo(
      inverseType,
      inverseData,
      { ...inverseUndo, ...stamp },
      previous?.previous_last_modified ?? null,
      previous?.previous_last_modified_by as UserId | null | undefined,
    )
  // A creation has no former time.
  const deletion = (projectid: string, priority: number, after?: string, joined?: JoinedText) =>
    makeOperationWithUndo(
      "delete",
      { projectid, ...(joined && { joined }) },
      { parentid: data.parentid, priority, after, ...stamp },
      null,
    )
  // `from` is the item's own undo data and gives the target. The place the move had given it,
  // passed as priority and `after`, becomes the undo data of the way back.
  const moveBack = (projectid: string, from: any, priority: number, after?: string) =>
    inverse(
      "move",
      { projectid, parentid: from.previous_parentid, priority: from.previous_priority, after: from.previous_after },
      { previous_parentid: data.parentid, previous_priority: priority, previous_after: after },
      from,
    )

  switch (type) {
    case "edit":
      return [invertEdit(data, undo)]
    case "create":
      return [deletion(id, data.priority)]
    case "bulk_create": {
      const records: ItemRecord[] = JSON.parse(data.project_trees)
      const { split } = data
      // Only the deletion of the first item receives this: its name together with the rest and the
      // item id noted at the split.
      const joined = split && { name: records[0]!.nm ?? "", below: split.rest, projectid: split.projectid }
      // Places are worked out in the order of creation and reversed only then. Items a and b
      // created from priority 3 give the deletion of b at 4, then that of a at 3.
      return records
        .map(({ id }, place) => {
          // Each item follows the one before it in the list, and only the first follows the
          // sibling named by the operation.
          const after = records[place - 1]?.id ?? data.after
          return deletion(id, data.starting_priority + place, after, place ? undefined : joined)
        })
        .reverse()
    }
    case "complete":
    case "uncomplete": {
      const since = undo.previous_completed
      // The state the operation left behind. A completion without a time of its own counts from
      // the operation's timestamp.
      const previous = { previous_completed: type === "complete" ? (data.since ?? timestamp) : false }
      // Only an exact false means that the item was open. A former time such as 4 is set again
      // through `since`, so completing an already complete item is undone to the old time.
      return since === false
        ? [inverse("uncomplete", { projectid: id }, previous)]
        : [inverse("complete", { projectid: id, since }, previous)]
    }
    case "delete": {
      const { parentid, priority, after } = undo
      // Goes into both the data and the undo data of the undelete. The first is for applying it,
      // the second lets the case below hand the text on to the next deletion.
      const joined = data.joined && { joined: data.joined }
      return [inverse("undelete", { projectid: id, parentid, priority, after, ...joined }, joined)]
    }
    case "undelete":
      return [
        inverse(
          "delete",
          { projectid: id, ...(undo.joined && { joined: undo.joined }) },
          { parentid: requiredField(data, "parentid"), priority: requiredField(data, "priority"), after: data.after },
        ),
      ]
    case "move":
      return [moveBack(id, undo, requiredField(data, "priority"), data.after)]
    case "bulk_move": {
      const ids: string[] = JSON.parse(data.projectids_json)
      const undoDatas: any[] = undo.move_undo_datas
      // Checked before the lists are paired by position. With unequal lengths an item could lack
      // its former place.
      if (undoDatas.length !== ids.length) {
        throw new Error("move_undo_datas is different length than projectids when inverting bulk_move.")
      }
      // The order matters because each former place was noted after the moves before it. If a and
      // b both left priority 0, b returns to 0 first and a then goes in front of it. The other way
      // round they would end up swapped.
      return ids
        .map((projectid, place) => {
          // The priority reached is kept for each item and is not derived from the priority of the
          // whole move.
          const own = undoDatas[place]
          return moveBack(projectid, own, requiredField(own, "priority_used_for_move"), ids[place - 1] ?? data.after)
        })
        .reverse()
    }
    case "share":
      return [inverse("unshare", { projectid: id, unused: true })]
    case "unshare":
      return [inverse("share", { projectid: id })]
    case "add_shared_url":
      // Without a former level the link was new, so undo removes it and keeps level and token for
      // bringing it back. Otherwise just the level is set back, for instance from 2 to 1.
      return undo.previous_permission_level == null
        ? [
            inverse(
              "remove_shared_url",
              { projectid: id },
              { projectid: id, permission_level: data.permission_level, access_token: data.access_token },
            ),
          ]
        : [
            inverse(
              "add_shared_url",
              { projectid: id, permission_level: undo.previous_permission_level },
              { previous_permission_level: data.permission_level },
            ),
          ]
    case "remove_shared_url":
      // The null level marks the link as absent before, so inverting this result leads to a
      // removal again.
      return [
        inverse(
          "add_shared_url",
          { projectid: id, permission_level: undo.permission_level, access_token: undo.access_token },
          { previous_permission_level: null },
        ),
      ]
    case "add_shared_email": {
      const { shared_email, permission_level, access_token } = data
      // The same choice as for links: a new address is removed, a known one gets its former level
      // and keeps its token.
      return undo.previous_permission_level == null
        ? [inverse("remove_shared_email", { projectid: id, shared_email }, { permission_level, access_token })]
        : [
            inverse(
              "add_shared_email",
              { projectid: id, shared_email, permission_level: undo.previous_permission_level, access_token },
              { previous_permission_level: permission_level },
            ),
          ]
    }
    case "remove_shared_email": {
      const { permission_level, access_token, user_id } = undo
      const added = inverse("add_shared_email", {
        projectid: id,
        shared_email: data.shared_email,
        permission_level,
        access_token,
        send_email_if_new: false,
      })
      if (user_id == null) return [added]
      // The address must be added first, since the user is registered by the token that comes with
      // it.
      return [added, inverse("register_shared_email_user", { projectid: id, access_token, user_id })]
    }
    case "register_shared_email_user": {
      const { access_token, user_id } = data
      const { previous_user_id } = undo
      // An operation either registers a user or clears one. Replacing one user by another has no
      // inverse here.
      if (user_id != null && previous_user_id != null) {
        throw new Error(`Unexpected '${type}' operation with both user_id and previous_user_id !== null`)
      }
      // Registering user 7 is undone by an operation without a user that remembers 7, and
      // inverting that one registers 7 again.
      return [
        inverse(
          type,
          { projectid: id, access_token, ...(previous_user_id != null && { user_id: previous_user_id }) },
          user_id != null ? { previous_user_id: user_id } : {},
        ),
      ]
    }
    case "make_shared_subtree_placeholder":
      throw new Error("Can't invert make_shared_subtree_placeholder - not implemented.")
    default: {
      const handler = getOperationType(type)
      // Undo data marks an operation as a step of undo, also where the type needs none.
      if (handler)
        return handler.undo(data, undo, timestamp, executor).map(each => ({ ...each, undo_data: each.undo_data ?? {} }))
      // An unknown type is logged and gives nothing to undo instead of throwing, unlike the case
      // above.
      reportLog(`Unrecognized operation type: '${type}'`)
      return []
    }
  }
}

/**
 * Swaps the new values in the data with the old ones in the undo data, but only for what the edit
 * really changed. A field that the edit left out stays out of the inverse, so undo doesn't touch
 * it.
 */
function invertEdit(data: any, undo: any): Operation {
  const inverseData: any = { projectid: data.projectid }
  const inverseUndo: any = {
    previous_last_modified: undo.previous_last_modified,
    previous_last_modified_by: undo.previous_last_modified_by,
    metadataPatches: data.metadataInversePatches ?? [],
  }
  // Compared with undefined because "" is a real change: a name that was cleared must come back.
  if (data.name !== undefined) {
    inverseData.name = undo.previous_name
    inverseUndo.previous_name = data.name
  }
  if (data.description !== undefined) {
    inverseData.description = undo.previous_description
    inverseUndo.previous_description = data.description
  }
  // The patches and their inverses trade places, so inverting twice gives the first lists again.
  if (data.metadataPatches !== undefined) {
    inverseData.metadataPatches = data.metadataInversePatches
    inverseData.metadataInversePatches = data.metadataPatches
  }
  return makeOperationWithUndo(
    "edit",
    inverseData,
    inverseUndo,
    undo.previous_last_modified ?? null,
    undo.previous_last_modified_by,
  )
}
