import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import { withNewsOfJoined } from "../rules/join-text"

/**
 * What others had written unseen in an item that the step has joined with another one came along into that. When the step
 * parts them again, it goes back.
 */
export function withNewsOfParted(step: OperationBatch): OperationBatch {
  const parted = step.operationInfos.find(({ operation: { undo_data } }) => undo_data?.joined)
  if (!parted) return step
  const { operation, projectTreeReference } = parted
  const { joined } = operation.undo_data
  const name = projectTreeReference.getProjectTree()?.getDeletedItemById(operation.data.projectid!)?.name
  // Nothing is left to come back where others have split the text at the same place.
  if (!name || name === joined.name) return step
  const follow = (info: OperationInfo): OperationInfo => {
    const { type, data, undo_data } = info.operation
    const news =
      info === parted
        ? { joined: { ...joined, name } }
        : type === "edit" && data.name !== undefined
          ? { previous_name: withNewsOfJoined(undo_data.previous_name, joined, name) }
          : undefined
    return news ? { ...info, operation: { ...info.operation, undo_data: { ...undo_data, ...news } } } : info
  }
  return { ...step, operationInfos: step.operationInfos.map(follow) }
}
