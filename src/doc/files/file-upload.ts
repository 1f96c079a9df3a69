import { ioc } from "../../metal/registries"
import { ajax } from "../../org/envoy/ajax"
import { explainWrongAddress, HTTPError, NetworkError } from "../../org/envoy/errors"
import { witness } from "../../org/errors/report"
import { shell } from "../../org/ports/shell"
import { LARGEST_FILE } from "../../org/util/file-limits"
import { generateRandomId } from "../../org/util/random-id"
import type { Item } from "../classes/item"
import { findItemByProjectIdGlobally } from "../lookups/find-items"
import { getProjectTrees } from "../lookups/open-trees"
import {
  dropForgottenBytes,
  forgetUpload,
  keepBytes,
  keepUpload,
  keptBytes,
  keptUploads,
  type UploadRecord,
} from "../storage/kept-uploads"
import { pollAtOnce, scheduleImmediatePushAndPoll } from "../sync/driver"
import { dropForbiddenCharacters, escapeMarkupText } from "../text/markup/escape-text"
import { type ChangeOptions, changeOutline } from "../undo/change-outline"
import { S3FileMetadata } from "./file-metadata"
import { inTurn, noteLostConnection, type Transfer, UploadAbortedError } from "./file-uploader"
import { tellLost } from "./lost-files"
import type { ProcessedFile } from "./processed-file"

/**
 * Gives the item the file at once, in the open batch, and sends the bytes. Undo takes the file away, whether it has
 * arrived or not.
 *
 * Without a connection the upload waits, and the next page goes on with it. A file that can't be stored is taken away
 * again, as is an item that was made for it. Answers whether anything is left of it.
 */
export function attachFile(file: ProcessedFile, item: Item, isOwnItem: boolean): Promise<boolean> {
  const target = item.toDestination()
  const before = target.name
  const nameOfFile = file.image ? "" : escapeMarkupText(dropForbiddenCharacters(file.name))
  const since = isBlank(target) ? nameOfFile : before
  const id = generateRandomId(12)
  S3FileMetadata.for(target).init(file, id)
  if (since !== before) target.applyLocalEdit(since)
  const record: UploadRecord = {
    id,
    fileName: file.name,
    fileType: file.type,
    isPicture: file.image !== undefined,
    items: [target.id],
    place: { parent_item: target.parent?.id ?? "None", owner_id: String(target.ownerId) },
    isOwnItem,
    names: [before, since],
  }
  keepUpload(record)
  keepBytes(record, file.file)
  return new FileUpload(record, file.file).run()
}

/** Goes on with the uploads that the last page couldn't end. */
export async function goOnWithUploads(): Promise<void> {
  for (const record of keptUploads()) {
    const file = await keptBytes(record)
    if (itemsAwaiting(record.items, record.id).length) {
      void new FileUpload(record, file).run()
      continue
    }
    forgetUpload(record)
    tellIfGone(record)
  }
  await dropForgottenBytes()
}

/** Nobody sees the blank that stood before a "/upload". */
export const isBlank = (item: Item): boolean => item.nameContentText.isBlank()

/** A dropped folder looks like a file until it is read, and so does a file that was deleted since. */
export async function isReadable(file: File): Promise<boolean> {
  const [start] = await Promise.allSettled([file.slice(0, 1).arrayBuffer()])
  return start.status === "fulfilled"
}

export const TOO_LARGE = `A file may have up to ${LARGEST_FILE / 2 ** 20} MB.`

const CUT_OFF =
  "The upload was cut off several times. A proxy before Plorin’s service may allow too little size or time for it: " +
  "whoever runs it can raise the limits. Plorin keeps trying."

class MissingBytesError extends Error {}

/** What the service answers as long as it is away or busy, or until the user has logged in again. */
const passingStatuses = [401, 408, 429, 502, 503, 504]

const mayPass = (error: unknown) =>
  error instanceof NetworkError || (error instanceof HTTPError && passingStatuses.includes(error.status))

function tellFailure(fileName: string, error: unknown) {
  if (error instanceof UploadAbortedError) {
    ioc("messages").success(`The upload of “${fileName}” was cancelled.`, 8_000)
    return
  }
  const { status, body } = error instanceof HTTPError ? error : {}
  if (error instanceof MissingBytesError) tellLost(fileName, error.message)
  else if (body?.error === "no_room") {
    tellLost(fileName, "There is no more room for your files. Delete some that you don’t need, then empty the trash.")
  } else if (body?.error === "disk_full") {
    tellLost(fileName, "The disk of Plorin’s service is full. Whoever runs it has to make room.")
  } else if (status === 413 && !body) {
    tellLost(
      fileName,
      "A proxy before Plorin’s service takes no file of this size. Whoever runs it can raise the limit.",
    )
  } else if (status === 413) tellLost(fileName, TOO_LARGE)
  else if (status === 403) tellLost(fileName, explainWrongAddress(error) ?? "You may not add files here.")
  else tellLost(fileName, "Plorin’s service has a problem. Please try again later.")
}

/** Where the service wants a file to be sent. */
interface S3Handle {
  url: string
  fields: Record<string, string>
  object_folder: string
}

/** By item id, not in rows, which come and go. */
const uploads = new Map<string, FileUpload>()

/** By item id: the files that have arrived or whose bytes were deleted, which undo and redo don't know. */
const lateNews = new Map<string, { uploadId: string; folder: string; isDeleted?: true }>()

/** Redo could bring back the file, but not its bytes. */
export function rememberDeletion({ id }: Item, { uploadId, objectFolder }: S3FileMetadata): void {
  lateNews.set(id, { uploadId, folder: objectFolder, isDeleted: true })
}

let isDelivering = false

/** Undo and redo may have brought items back whose file has arrived or gone meanwhile. */
export function deliverLateNews(): void {
  if (!lateNews.size || isDelivering) return
  isDelivering = true
  // What brings the item back is still being applied.
  queueMicrotask(() => {
    isDelivering = false
    for (const [id, { uploadId, folder, isDeleted }] of lateNews) {
      const item = findItemByProjectIdGlobally(id)
      if (!item) continue
      const file = S3FileMetadata.for(item)
      if (isDeleted) {
        const isSame = file.awaits(uploadId) || (file.present && file.objectFolder === folder)
        if (isSame) changeOutline(() => file.markDeleted(), { undoStep: "none" })
      } else if (awaitsFile(item, uploadId)) changeOutline(() => file.markUploaded(folder), { undoStep: "none" })
    }
  })
}

const awaitsFile = (item: Item | null, uploadId: string): item is Item =>
  item !== null && S3FileMetadata.for(item).awaits(uploadId) && !item.isReadOnly()

/** What is in the trash gets its file. Other items may have left the outline with a list that was closed. */
function tellIfGone({ items, fileName }: UploadRecord) {
  const isKnown = (id: string) => getProjectTrees().some(tree => tree.knowAboutProjectId(id))
  if (!items.some(isKnown)) tellLost(fileName, "Taken out of your outline before the upload was over:")
}

const itemsAwaiting = (ids: string[], uploadId: string) =>
  ids.map(findItemByProjectIdGlobally).filter(item => awaitsFile(item, uploadId))

/**
 * Who restores a deleted item from the trash, maybe on another device, expects the file that was on its way to it. Only
 * items in the outline can be changed, so it comes back for the moment.
 */
function markInTrash(id: string, uploadId: string, folder: string) {
  for (const tree of getProjectTrees()) {
    const item = tree.getDeletedItemById(id)
    if (!item || !S3FileMetadata.for(item).awaits(uploadId) || tree.isReadOnly()) continue
    // What was deleted together still hangs together.
    let top = item
    while (top.pa?.ch.includes(top) && tree.getDeletedItemById(top.pa.id)) top = top.pa
    const change = () => {
      if (top.pa && tree.getItemById(top.pa.id)) top.undelete()
      else tree.rootProject.undeleteUnder(top, 0)
      S3FileMetadata.for(item).markUploaded(folder)
      top.applyLocalDelete()
    }
    changeOutline(change, { undoStep: "none", behindUser: true })
  }
}

/** One file on its way to the service. */
export class FileUpload {
  /** In whole percent. */
  progress = 0
  private transfer: Transfer | undefined
  private handle: S3Handle | undefined
  private previewAddress: string | undefined

  constructor(
    private readonly record: UploadRecord,
    /** Nothing when the last page ended before it could keep the bytes. */
    private file: File | null,
  ) {
    for (const id of record.items) this.register(id)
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

  /** The picture on this machine, to show while it travels. */
  get preview(): string | undefined {
    if (this.record.isPicture && this.file) this.previewAddress ??= URL.createObjectURL(this.file)
    return this.previewAddress
  }

  abort(): void {
    this.transfer?.abort()
  }

  /** Makes the file that of one more item. */
  show(id: string): void {
    this.record.items.push(id)
    keepUpload(this.record)
    this.register(id)
  }

  /** Answers whether anything is left of the file. Never fails. */
  async run(): Promise<boolean> {
    try {
      const folder = await witness("file uploading", () => this.send())
      await arriveTogether(() => this.arrive(folder))
      scheduleImmediatePushAndPoll()
      return true
    } catch (error) {
      if (this.previewAddress) URL.revokeObjectURL(this.previewAddress)
      const isLeft = await takeBackTogether(() => this.takeBack())
      tellFailure(this.record.fileName, error)
      return isLeft
    }
  }

  /** Answers the folder in which the service has the file. */
  private async send(): Promise<string> {
    let cutsInARow = 0
    const noteCut = () => ++cutsInARow === 3 && tellLost(this.record.fileName, CUT_OFF)
    for (let refusedInARow = 0; ; ) {
      try {
        return await inTurn(() => this.attempt())
      } catch (error) {
        this.transfer = undefined
        this.progress = 0
        this.redraw()
        if (mayPass(error)) {
          refusedInARow = 0
          noteLostConnection()
          // It asks the user to log in again.
          if (error instanceof HTTPError && error.status === 401) pollAtOnce()
          // While the service itself answers, something else ends the uploads, and may do so for ever.
          if (!(error instanceof HTTPError && error.body)) ajax("/ping").then(noteCut, () => {})
        }
        // It has expired, or the service was started anew and doesn't know it any more. New ones aren't refused for that.
        else if (this.handle && error instanceof HTTPError && error.status === 403 && refusedInARow++ < 3) {
          this.handle = undefined
          cutsInARow = 0
        } else throw error
      }
    }
  }

  private async attempt(): Promise<string> {
    const file = await this.readableFile()
    const { fileName, fileType, place } = this.record
    // Kept for the next attempt: the service may have stored the file though its answer was lost.
    this.handle ??= await this.askForHandle({
      ...place,
      file_size: `${file.size}`,
      file_type: fileType,
      file_name: fileName,
    })
    const { url, fields, object_folder } = this.handle
    this.transfer = ioc("plugin:files:uploader").upload(url, formOf({ ...fields, file }), fileName, {
      progress: ({ loaded, total }) => {
        const progress = total ? Math.round((100 * loaded) / total) : 0
        if (progress === this.progress) return
        this.progress = progress
        this.redraw()
      },
    })
    this.redraw()
    await this.transfer.finished
    return object_folder
  }

  private async readableFile(): Promise<File> {
    if (!this.file) throw new MissingBytesError("Plorin was closed before the upload was over. Please upload again:")
    if (await isReadable(this.file)) return this.file
    // A private window only remembers where the file lay.
    const copy = await keptBytes(this.record)
    if (copy && (await isReadable(copy))) {
      this.file = copy
      return copy
    }
    throw new MissingBytesError("Changed, moved or deleted before the upload was over:")
  }

  private async askForHandle(question: Record<string, string>): Promise<S3Handle> {
    try {
      return await ajax<S3Handle>("/files/get-presigned-post-url/", { method: "POST", body: formOf(question) })
    } catch (error) {
      // Anything but an answer of the service means that something stands between it and the page.
      throw error instanceof HTTPError ? error : new NetworkError(error)
    }
  }

  private arrive(folder: string) {
    const ids = this.end()
    const uploadId = this.record.id
    for (const item of itemsAwaiting(ids, uploadId)) S3FileMetadata.for(item).markUploaded(folder)
    for (const id of ids) {
      lateNews.set(id, { uploadId, folder })
      markInTrash(id, uploadId, folder)
    }
    tellIfGone(this.record)
  }

  private takeBack(): boolean {
    const { items, names, isOwnItem } = this.record
    const [before, since] = names
    let isLeft = true
    for (const item of itemsAwaiting(this.end(), this.record.id)) {
      S3FileMetadata.for(item).destroy()
      if (item.id !== items[0] || item.name !== since) continue
      if (since !== before) item.applyLocalEdit(before)
      const isUsed = item.note || item.children.length > 0 || item.isCurrentItem
      if (isOwnItem && isUsed) continue
      if (isOwnItem) item.applyLocalDelete()
      isLeft = false
    }
    return isLeft
  }

  /** Answers the ids of its items. Some may have got another file meanwhile. */
  private end(): string[] {
    this.redraw()
    const ids = this.record.items.filter(id => uploads.get(id) === this)
    for (const id of ids) uploads.delete(id)
    forgetUpload(this.record)
    return ids
  }

  private register(id: string) {
    lateNews.delete(id)
    uploads.set(id, this)
  }

  private redraw() {
    for (const id of this.record.items) if (uploads.get(id) === this) findItemByProjectIdGlobally(id)?.markChanged()
    void shell.rerenderApp()
  }
}

/** Of many files several end within a moment: they are drawn once. */
function together(options: ChangeOptions) {
  const changes: (() => void)[] = []
  const changeAll = () => {
    for (const change of changes.splice(0)) change()
  }
  return <T>(change: () => T) =>
    new Promise<T>((resolve, reject) => {
      if (!changes.length) setTimeout(() => changeOutline(changeAll, options), 100)
      changes.push(() => {
        try {
          resolve(change())
        } catch (error) {
          reject(error)
        }
      })
    })
}

const arriveTogether = together({ undoStep: "none" })
const takeBackTogether = together({ undoStep: "none", behindUser: true })

function formOf(fields: Record<string, string | File>): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return form
}
