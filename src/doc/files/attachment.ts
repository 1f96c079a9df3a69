import { ajax } from "../../org/envoy/ajax"
import { witness } from "../../org/errors/report"
import { Platform } from "../../org/platform/ports"
import type { Size } from "../../org/util/size"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import { shownName } from "../classes/shown-text"
import { storedId } from "../model/project-ids"
import { changeOutline } from "../undo/change-outline"
import { mayHaveFile, S3FileMetadata } from "./file-metadata"
import { FileUpload, rememberDeletion } from "./file-upload"
import { SignedUrl, sendEdits } from "./signed-url"

export function itemHasFile(item: Item): boolean {
  return Attachment.for(item) !== undefined
}

/** A copy's id, and the item that it was copied from: the service knows that one's file before it knows the copy. */
const aliases = new Map<string, Reference>()
/** By item id: the box of the largest preview that was asked for. */
const previewBoxes = new Map<string, Size>()

/** Previews come in steps of this many pixels, so that resizing seldom needs another. */
export const PREVIEW_STEP = 400

/** The file of one item, uploaded or on its way. It has no state: every member reads the item. */
export class Attachment {
  private constructor(
    readonly item: Item,
    readonly metadata: S3FileMetadata,
  ) {}

  static for(item: Item): Attachment | undefined {
    if (!mayHaveFile(item)) return undefined
    const metadata = S3FileMetadata.for(item)
    const exists = metadata.uploaded || (metadata.present && FileUpload.for(item))
    return exists ? new Attachment(item.toDestination(), metadata) : undefined
  }

  get id(): string {
    return this.item.id
  }

  get name(): string {
    return this.metadata.fileName || "unknown"
  }

  /** What stands for a picture where it can't be seen. */
  get desc(): string {
    return shownName(this.item) || this.name
  }

  get readonly(): boolean {
    return this.item.isReadOnly()
  }

  /** The picture's own size; nothing for other files. */
  get imageSize(): Size | undefined {
    return this.metadata.fileType.includes("image/") ? this.metadata.imageOriginalSize : undefined
  }

  get previewable(): boolean {
    return this.imageSize !== undefined
  }

  get uploading(): FileUpload | undefined {
    return FileUpload.for(this.item)
  }

  /** The address of a picture that has at least so many pixels, or all that there are. */
  preview(limit: Size): Promise<string> {
    return witness(`preview loading for attachment#${this.id}`, async () => {
      const { imageSize, uploading } = this
      if (!imageSize) throw new Error("The given attachment cannot be previewed")
      if (uploading?.preview) return uploading.preview
      let box = limit.ceil(PREVIEW_STEP)
      if (this.metadata.isAnimatedGIF || box.widerOrEq(imageSize)) return new SignedUrl(this.source).cached()
      const former = previewBoxes.get(this.id)
      if (former && !box.bigger(former)) box = former
      previewBoxes.set(this.id, box)
      return new SignedUrl(this.source, box).cached()
    })
  }

  open(): Promise<void> {
    return Platform.files.openUrl(new SignedUrl(this.source).fresh().then(address => `${address}&inline=1`))
  }

  async download(): Promise<void> {
    Platform.files.downloadAttachment(await new SignedUrl(this.source).fresh(), this.name)
  }

  /**
   * Deletes the stored bytes, so undo can't bring the file back. Copies of the item keep theirs. Fails when the item has
   * another file by now than that of the folder.
   */
  async delete(folder: string): Promise<void> {
    const { ownerId, projectReference } = this.item
    // The service must know the copies that were just made.
    await sendEdits()
    const path = `/files/delete-image/${ownerId}/${storedId(this.item)}/?folder=${folder}`
    const { ok } = await ajax<{ ok: string }>(path, { method: "DELETE" })
    if (ok !== "ok") throw new Error("The service refused to delete the file")
    const item = projectReference.getItem()
    if (!item) return
    rememberDeletion(item, this.metadata)
    changeOutline(() => S3FileMetadata.for(item).markDeleted(), { undoStep: "none" })
  }

  /** Lets a copy that no tree holds yet show this file. Resizing and deleting stay each item's own. */
  aliasTo({ id }: Item): void {
    aliases.set(id, this.item.projectReference)
    this.uploading?.show(id)
  }

  /** The item by which the service is asked for the bytes. */
  private get source(): Item {
    const original = aliases.get(this.id)?.getItem()
    const theirs = original && S3FileMetadata.for(original)
    return original && theirs?.uploaded && theirs.objectFolder === this.metadata.objectFolder ? original : this.item
  }
}
