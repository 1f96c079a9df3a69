import { focusItemNameEnd, placeDeferredCaret } from "../../../editor/caret"
import { Editor } from "../../../editor/core"
import { ioc } from "../../../metal/registries"
import { view } from "../../../org/ports/view"
import { isLoggedIn } from "../../../org/user/user-readers"
import { LARGEST_FILE } from "../../../org/util/file-limits"
import { isBoard, parentIsBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import { itemHasFile } from "../../files/attachment"
import { attachFile, isBlank, isReadable, TOO_LARGE } from "../../files/file-upload"
import { tellLost } from "../../files/lost-files"
import { type ProcessedFile, processFile } from "../../files/processed-file"
import { getMainProjectTree } from "../../lookups/open-trees"
import { rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { forgetStepsIfNewest, getNewestUndoStep } from "../../undo/undo"

declare module "../../../metal/keys" {
  interface Services {
    "plugin:files:prompter": FilePrompter
  }
}

/** The editor with the caret, from the moment files have come until the caret leaves it. */
export const filled: { editor?: Editor } = {}

/** Puts a single file into an empty item, and else each file into a new child. Ends when all uploads have. */
export async function uploadFiles(files: File[], item: Item | undefined, position = 0): Promise<void> {
  if (!isLoggedIn()) return ioc("messages").failure("Please log in to upload files.")
  const target = item ?? getMainProjectTree().getRootProject()
  const reference = target.projectReference
  // What is typed while a picture is read is its caption, and doesn't send it to a new child.
  view.saveEditingContent(true)
  const wasEmpty = isEmptyRow(target)
  const unlessActed = view.beforeWait()
  // Many photos take a busy machine some seconds.
  if (files.length > 10) ioc("messages").success(`Adding ${files.length} files…`, 3_000)
  batchesInReading += 1
  const read = await Promise.all(files.map(accept)).finally(() => {
    batchesInReading -= 1
  })
  const processed = read.filter(file => file !== undefined)
  if (!processed.length) return
  // New children take the caret, unless the user is typing on.
  const behindUser = !unlessActed(() => {})
  const uploads = changeOutline(() => place(processed, reference.getItem(), position, wasEmpty), {
    undoStep: "own",
    behindUser,
  })
  if (!uploads.length) return
  if (!behindUser) {
    // On iOS the caret is still on its way to the new row.
    placeDeferredCaret()
    filled.editor = Editor.focusedInstance
  }
  const step = getNewestUndoStep()
  const isAnythingLeft = (await Promise.all(uploads)).some(Boolean)
  if (step && !isAnythingLeft) forgetStepsIfNewest([step])
}

let batchesInReading = 0

/** The user has chosen files that don't stand in the outline yet. */
export const areFilesBeingRead = (): boolean => batchesInReading > 0

async function accept(file: File): Promise<ProcessedFile | undefined> {
  if (file.size > LARGEST_FILE) tellLost(file.name, TOO_LARGE)
  else if (await isReadable(file)) return processFile(file)
  else tellLost(file.name, "It can't be read. Only files can be uploaded, no folders.")
  return undefined
}

function place(files: ProcessedFile[], target: Item | null | undefined, position: number, wasEmpty: boolean) {
  const isForItself = files.length === 1 && (wasEmpty || (target && isEmptyRow(target)))
  if (target && isForItself && takesFiles(target)) return [attach(files[0]!, target, false)]
  if (!target?.projectReference.canCreateChild()) {
    ioc("messages").failure("Files can't be added here.")
    return []
  }
  if (!target.isCurrentItem) target.isExpanded = true
  return files.flatMap((file, index) => {
    const child = target.addChild(position + index)
    return child ? attach(file, child, true) : []
  })
}

function attach(...[file, item, isOwnItem]: Parameters<typeof attachFile>) {
  const wasBlank = isBlank(item)
  const upload = attachFile(file, item, isOwnItem)
  // The file's name has come in behind the caret, where Enter would make an item above it.
  if (wasBlank && item.focused) focusItemNameEnd(rowToEdit(item))
  return upload
}

const isEmptyRow = (item: Item) => isBlank(item) && !item.children.length

function takesFiles(item: Item): boolean {
  return !itemHasFile(item) && !isBoard(item) && !parentIsBoard(item) && !item.isMainDocumentRoot && !item.isReadOnly()
}

interface FileKind {
  accept: string
  capture?: string
}

export const filePickers = {
  anyFile: { accept: "*" },
  /** From the camera that faces away from the user. */
  photo: { accept: "image/*", capture: "environment" },
} satisfies Record<string, FileKind>

export async function pickFilesInto(item: Item | undefined, kind: FileKind): Promise<void> {
  if (!item) return
  const { projectReference } = item
  const files = await ioc("plugin:files:prompter").prompt({ for: kind })
  const target = projectReference.getItem()
  if (target) await uploadFiles(files, target)
}

/** Shows the system's file chooser. */
export class FilePrompter {
  private input: HTMLInputElement | undefined

  /** Never answers when the user cancels. */
  prompt({ for: { accept, capture } }: { for: FileKind }): Promise<File[]> {
    this.input?.remove()
    const input = Object.assign(document.createElement("input"), { type: "file", multiple: true, hidden: true, accept })
    if (capture) input.setAttribute("capture", capture)
    this.input = document.body.appendChild(input)
    return new Promise(resolve => {
      input.onchange = () => input.files?.length && resolve([...input.files])
      input.click()
    })
  }
}

const PASTED_TYPES = ["image/gif", "image/png", "image/jpg", "image/jpeg", "image/bmp"]

/** None when the clipboard also holds real text: office programs add a picture of what was copied. */
export function pastedImages(clipboard: DataTransfer): File[] {
  const images = [...clipboard.files].filter(file => PASTED_TYPES.includes(file.type))
  if (!images.length) return images
  // File managers add the files' names.
  const text = clipboard.getData("text")
  const names = images.map(file => file.name.replace(/\.[^.]*$/, "")).join("\r")
  return !text || text.replace(/\.(gif|png|jpe?g|bmp)/g, "") === names ? images : []
}
