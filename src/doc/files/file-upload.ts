import { ioc } from "../../metal/registries"
import { ajax } from "../../org/envoy/ajax"
import { HTTPError, NetworkError } from "../../org/envoy/errors"
import { witness } from "../../org/errors/report"
import { shell } from "../../org/ports/shell"
import { LARGEST_FILE } from "../../org/util/file-limits"
import { ServerUrl } from "../../org/util/server-url"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import type { OperationBatch } from "../operations/current-batch"
import { schedulePushAndPoll } from "../sync/driver"
import { dropForbiddenCharacters, escapeMarkupText } from "../text/markup/escape-text"
import { changeOutline } from "../undo/change-outline"
import { getNewestUndoStep } from "../undo/undo"
import { S3FileMetadata } from "./file-metadata"
import type { ProcessedFile } from "./processed-file"

declare module "../../metal/keys" {
  interface Services {
    "plugin:files:uploader": FileUploader
  }
}

/**
 * Gives the item the file at once, in the open batch, and sends the bytes. Their arrival is a second step of undo: a
 * batch that stayed open meanwhile would swallow all that the user does.
 *
 * A failure is told to the user and takes the file away again. `onFailure` runs in that step, unless the name has changed,
 * and answers whether it took back the caller's part too. When no trace is left, that step is the answer.
 */
export async function attachFile(
  file: ProcessedFile,
  item: Item,
  onFailure?: (item: Item) => boolean,
): Promise<OperationBatch | undefined> {
  const target = item.toDestination()
  const formerName = target.name
  const nameOfFile = file.image ? "" : escapeMarkupText(dropForbiddenCharacters(file.name))
  const name = isBlank(target) ? nameOfFile : formerName
  const upload = new FileUpload(target, file)
  S3FileMetadata.for(target).init(file)
  if (name !== formerName) target.applyLocalEdit(name)
  try {
    const folder = await witness("file uploading", () => upload.send())
    upload.end(each => S3FileMetadata.for(each).markUploaded(folder), folder)
    schedulePushAndPoll(1)
    return undefined
  } catch (error) {
    if (upload.preview) URL.revokeObjectURL(upload.preview)
    let isTakenBack = false
    upload.end(each => {
      S3FileMetadata.for(each).destroy()
      if (each.id !== target.id || each.name !== name) return
      if (name !== formerName) each.applyLocalEdit(formerName)
      isTakenBack = onFailure?.(each) ?? true
    })
    tellFailure(file.name, error)
    return isTakenBack ? getNewestUndoStep() : undefined
  }
}

/** Nobody sees the blank that stood before a "/upload". */
export const isBlank = (item: Item): boolean => item.nameContentText.isBlank()

export function tellTooLarge(fileName: string): void {
  ioc("messages").failure(`“${fileName}” is too large. A file may have up to ${LARGEST_FILE / 2 ** 20} MB.`, NOTICE_MS)
}

/** The user may be looking elsewhere when an upload fails. */
const NOTICE_MS = 8000

function tellFailure(fileName: string, error: unknown) {
  const { status, body } = error instanceof HTTPError ? error : {}
  const say = (reason: string) => ioc("messages").failure(`“${fileName}” was not uploaded. ${reason}`, NOTICE_MS)
  if (error instanceof UploadAbortedError) ioc("messages").success(`The upload of “${fileName}” was cancelled.`)
  else if (error instanceof NetworkError) say("Please check your connection and try again.")
  else if (body?.error === "no_room") say("There is no more room for your files. Delete some that you don’t need.")
  else if (status === 413) tellTooLarge(fileName)
  else if (status === 401) say("Please log in and try again.")
  else if (status === 403) say("You may not add files here.")
  else say("Please try again.")
}

/** Where the service wants a file to be sent. */
interface S3Handle {
  url: string
  fields: Record<string, string>
  object_folder: string
}

/** By item id, not in rows, which come and go. */
const uploads = new Map<string, FileUpload>()

/** By item id: the files that arrived while the item was deleted or undone, or whose bytes were deleted. */
const lateNews = new Map<string, { find: () => Item | null | undefined; folder: string; isDeleted?: true }>()

/** Redo could bring back the file, but not its bytes. */
export function rememberDeletion({ id, projectReference }: Item, folder: string): void {
  lateNews.set(id, { find: () => projectReference.getItem(), folder, isDeleted: true })
}

/** Undo and redo may have brought items back whose file has arrived or gone meanwhile. */
export function deliverLateNews(): void {
  if (!lateNews.size) return
  // What brings the item back is still being applied.
  queueMicrotask(() => {
    for (const { find, folder, isDeleted } of lateNews.values()) {
      const item = find()
      if (!item) continue
      const file = S3FileMetadata.for(item)
      if (isDeleted) {
        if (file.present && file.objectFolder === folder) changeOutline(() => file.markDeleted(), { undoStep: "none" })
      } else if (waitsForFile(item)) changeOutline(() => file.markUploaded(folder), { undoStep: "none" })
    }
  })
}

function waitsForFile(item: Item): boolean {
  const { present, objectFolder } = S3FileMetadata.for(item)
  return present && !objectFolder && !item.isReadOnly()
}

/** One file on its way to the service. */
export class FileUpload {
  /** In whole percent. */
  progress = 0
  /** The picture on this machine, to show while it travels. */
  readonly preview: string | undefined
  private transfer: Transfer | undefined
  private readonly place: { parent_item: string; owner_id: string }
  /** The item, and the copies that were made of it meanwhile. */
  private readonly items = new Map<string, () => Item | null | undefined>()

  constructor(
    item: Item,
    private readonly file: ProcessedFile,
  ) {
    this.preview = file.image && URL.createObjectURL(file.file)
    this.place = { parent_item: item.parent?.id ?? "None", owner_id: String(item.ownerId) }
    const reference: Reference = item.projectReference
    this.show(item.id, () => reference.getItem())
  }

  static get any(): boolean {
    return uploads.size > 0
  }

  static for(item: Item): FileUpload | undefined {
    return uploads.get(item.toDestination().id)
  }

  get started(): boolean {
    return this.transfer !== undefined
  }

  abort(): void {
    this.transfer?.abort()
  }

  /** Makes the file that of one more item. */
  show(id: string, find: () => Item | null | undefined): void {
    lateNews.delete(id)
    uploads.set(id, this)
    this.items.set(id, find)
  }

  /** Answers the folder in which the service has the file. */
  send(): Promise<string> {
    return inTurn(async () => {
      const { file, name, type } = this.file
      const question = formOf({ ...this.place, file_size: String(file.size), file_type: type, file_name: name })
      const handle = await ajax<S3Handle>("/files/get-presigned-post-url/", {
        method: "POST",
        body: question,
      })
      this.transfer = ioc("plugin:files:uploader").upload(handle.url, formOf({ ...handle.fields, file }), name, {
        progress: ({ loaded, total }) => {
          const progress = total ? Math.round((100 * loaded) / total) : 0
          if (progress === this.progress) return
          this.progress = progress
          this.redraw()
        },
      })
      this.redraw()
      await this.transfer.finished
      return handle.object_folder
    })
  }

  /**
   * Changes, as one step, the items that still wait for this file: the user may have undone or deleted some. Those get it
   * from its `folder`, if it has arrived, when they come back.
   */
  end(change: (item: Item) => void, folder?: string): void {
    const waiting = this.shownIn().filter(waitsForFile)
    this.redraw()
    for (const [id, find] of this.items) {
      if (uploads.get(id) !== this) continue
      uploads.delete(id)
      if (folder && !waiting.some(item => item.id === id)) lateNews.set(id, { find, folder })
    }
    if (waiting.length) changeOutline(() => waiting.forEach(change))
  }

  private shownIn(): Item[] {
    return [...this.items].flatMap(([id, find]) => (uploads.get(id) === this && find()) || [])
  }

  private redraw() {
    for (const item of this.shownIn()) item.markChanged()
    void shell.rerenderApp()
  }
}

function formOf(fields: Record<string, string | File>): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return form
}

/** A browser has six connections to a server, and edits must still get through while many files travel. */
let freeTurns = 4
const waitingForTurn: (() => void)[] = []

async function inTurn<T>(action: () => Promise<T>): Promise<T> {
  if (freeTurns > 0) freeTurns--
  else await new Promise<void>(resolve => waitingForTurn.push(resolve))
  try {
    return await action()
  } finally {
    const next = waitingForTurn.shift()
    if (next) next()
    else freeTurns++
  }
}

interface Transfer {
  abort(): void
  /** Succeeds when the store has said that it has the file. */
  finished: Promise<void>
}

class UploadAbortedError extends Error {}

/** By `XMLHttpRequest`, since `fetch` doesn't tell how far an upload is. */
export class FileUploader {
  upload(
    address: string,
    form: FormData,
    fileName: string,
    options: { progress(event: ProgressEvent): void },
  ): Transfer {
    const request = new XMLHttpRequest()
    const finished = new Promise<void>((resolve, reject) => {
      request.onload = () => {
        const { status, responseText } = request
        if (status >= 200 && status < 300) resolve()
        else reject(new HTTPError(address, status, `The uploading request was refused with ${status}`, responseText))
      }
      request.onerror = () => reject(new NetworkError(undefined, "The uploading request failed"))
      request.onabort = () => reject(new UploadAbortedError("The uploading request was intentionally aborted"))
    })
    request.upload.onprogress = options.progress
    request.open("POST", address.startsWith("/") ? ServerUrl.expand(address) : address)
    request.setRequestHeader("Content-Disposition", `attachment; filename=${encodeURIComponent(fileName)}`)
    request.send(form)
    return { abort: () => request.abort(), finished }
  }
}
