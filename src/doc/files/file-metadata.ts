import { MOST_PIXELS } from "../../org/util/file-limits"
import { Size } from "../../org/util/size"
import type { Item } from "../classes/item"

declare module "../classes/item" {
  interface Metadata {
    /** Describes the item's file. Read it through `S3FileMetadata`, which checks the values. */
    s3File?: Record<string, unknown>
  }
}

/** What the outline keeps of a file when its upload begins. */
export interface FileDescription {
  name: string
  type: string
  /** Only for pictures that can be shown. */
  image?: { size: Size; isGif: boolean }
}

/** The description of an item's file. Other people write it too: a field of the wrong type reads as absent. */
export class S3FileMetadata {
  private constructor(private readonly item: Item) {}

  static for(item: Item): S3FileMetadata {
    return new S3FileMetadata(item.toDestination())
  }

  get fileName(): string {
    return text(this.stored?.fileName)
  }

  get fileType(): string {
    return text(this.stored?.fileType)
  }

  /** Where the service keeps the bytes. Empty until they have arrived. */
  get objectFolder(): string {
    const folder = text(this.stored?.objectFolder)
    return /^[\w-]{1,100}$/.test(folder) ? folder : ""
  }

  get isAnimatedGIF(): boolean {
    return this.stored?.isAnimatedGIF === true
  }

  get imageOriginalSize(): Size | undefined {
    const size = sizeOf(this.stored?.imageOriginalWidth, this.stored?.imageOriginalHeight)
    return size && canBeShown(size) ? size : undefined
  }

  /** The size that somebody gave the preview. */
  get explicitSize(): Size | undefined {
    const { width, height, w, h } = Object(this.stored?.explicitSize)
    return sizeOf(width, height) ?? sizeOf(w, h)
  }

  get present(): boolean {
    return this.stored?.isFile === true && this.stored.isDeleted !== true
  }

  get uploaded(): boolean {
    return this.present && this.objectFolder !== ""
  }

  /** The file hasn't arrived. Where no upload is under way, one was cut off, or somebody else's is. */
  get awaited(): boolean {
    return this.present && this.objectFolder === ""
  }

  /** Which upload brings the file. Empty for those of former versions. */
  get uploadId(): string {
    return text(this.stored?.uploadId)
  }

  /** Another device may have put a new file here. Its name doesn't tell: phones call each photo "image.jpg". */
  awaits(uploadId: string): boolean {
    return this.awaited && ["", uploadId].includes(this.uploadId)
  }

  init({ name, type, image }: FileDescription, uploadId: string): void {
    this.item.setMetadata(draft => {
      draft.s3File = {
        fileName: name,
        fileType: type,
        isFile: true,
        uploadId,
        ...(image && {
          isAnimatedGIF: image.isGif,
          imageOriginalWidth: image.size.width,
          imageOriginalHeight: image.size.height,
        }),
      }
    })
  }

  markUploaded(objectFolder: string): void {
    // The whole value: if somebody has just deleted the item, this edit becomes an entry of its own in the trash.
    this.item.setMetadata(draft => {
      if (draft.s3File) draft.s3File = { ...draft.s3File, objectFolder }
    })
  }

  resize({ width, height }: Size): void {
    this.change({ explicitSize: { width, height } })
  }

  markDeleted(): void {
    this.change({ isDeleted: true })
  }

  destroy(): void {
    this.item.setMetadata(draft => void delete draft.s3File)
  }

  private get stored() {
    return this.item.metadata.s3File
  }

  private change(fields: object) {
    this.item.setMetadata(({ s3File }) => void (s3File && Object.assign(s3File, fields)))
  }
}

/** The test that every row pays for: it allocates nothing. */
export const mayHaveFile = (item: Item): boolean => item.toDestination().metadata.s3File !== undefined

const longestSide = 2 ** 16

export function canBeShown({ width, height }: Size): boolean {
  return Math.min(width, height) >= 1 && Math.max(width, height) < longestSide && width * height <= MOST_PIXELS
}

const text = (value: unknown) => (typeof value === "string" ? value : "")
const isLength = (value: unknown): value is number => typeof value === "number" && value >= 1 && Number.isFinite(value)
const sizeOf = (width: unknown, height: unknown) =>
  isLength(width) && isLength(height) ? new Size(width, height) : undefined
