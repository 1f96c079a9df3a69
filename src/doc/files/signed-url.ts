import { ajax } from "../../org/envoy/ajax"
import { HTTPError } from "../../org/envoy/errors"
import { Size } from "../../org/util/size"
import type { Item } from "../classes/item"
import { storedId } from "../model/project-ids"
import { signedUrlPrefix } from "../storage/userstorage"
import { pushNow } from "../sync/driver"
import { isAnythingToSend } from "../sync/exchange/all-trees"
import { S3FileMetadata } from "./file-metadata"

const inFlightSignedUrlRequests = new Map<string, Promise<string>>()

/** The temporary address of an item's file, or of its picture fitted into a box. */
export class SignedUrl {
  private readonly path: string
  private readonly folder: string

  constructor(item: Item, box?: Size) {
    const place = `${item.ownerId}/${storedId(item)}`
    this.path = `/file-proxy/${box ? `signed-preview/${place}/${box}` : `signed-original/${place}`}/?attempt=1`
    this.folder = S3FileMetadata.for(item).objectFolder
  }

  fresh(): Promise<string> {
    const key = this.path + this.folder
    let request = inFlightSignedUrlRequests.get(key)
    if (!request) {
      request = this.request().finally(() => inFlightSignedUrlRequests.delete(key))
      inFlightSignedUrlRequests.set(key, request)
    }
    return request
  }

  /** For pictures, which are loaded then. The last address is tried first, since the browser has its bytes. */
  async cached(): Promise<string> {
    const last = recall(this.path)
    const picture = last?.includes(this.folder) && (await load(last).catch(() => undefined))
    if (picture) return picture
    const address = await this.fresh()
    remember(this.path, address)
    return load(address)
  }

  /** The service knows a file by its item, and may not have heard yet that the item has this one. */
  private async request(): Promise<string> {
    const ask = async () => (await ajax<{ url: string }>(this.path)).url
    if (!isAnythingToSend()) return ask()
    try {
      const address = await ask()
      if (address.includes(this.folder)) return address
    } catch (error) {
      if (!(error instanceof HTTPError && error.status === 404)) throw error
    }
    await sendEdits()
    return ask()
  }
}

/** Drawings (SVG) come as data, and aren't decoded here: a few kilobytes can keep the page busy for ever. */
async function load(address: string): Promise<string> {
  if (!address.includes("&drawing=")) {
    await Size.ofImageAt(address)
    return address
  }
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`No drawing at ${address}`)
  const reader = new FileReader()
  reader.readAsDataURL(await answer.blob())
  await new Promise(resolve => (reader.onloadend = resolve))
  return reader.result as string
}

/** Fails when the service can't get all edits now. A text that is too long for it doesn't matter here. */
export async function sendEdits(): Promise<void> {
  await pushNow()
  if (isAnythingToSend()) throw new Error("The edits could not be sent")
}

// Addresses outlive the page. The storage may be blocked or full, and then they are only asked for more often.

const KEPT_ADDRESSES = 300
let writes = 0

function recall(path: string): string | null {
  try {
    return localStorage.getItem(signedUrlPrefix + path)
  } catch {
    return null
  }
}

function remember(path: string, address: string) {
  try {
    if (writes++ % 50 === 0) forgetOldest()
    localStorage.setItem(signedUrlPrefix + path, address)
  } catch {}
}

function forgetOldest() {
  const entries = Object.keys(localStorage)
    .filter(key => key.startsWith(signedUrlPrefix))
    .map(key => ({ key, until: Number(/until=(\d+)/.exec(localStorage.getItem(key) ?? "")?.[1] ?? 0) }))
  for (const { key } of entries.sort((a, b) => b.until - a.until).slice(KEPT_ADDRESSES)) localStorage.removeItem(key)
}
