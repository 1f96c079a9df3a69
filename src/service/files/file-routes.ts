import { createHmac, randomBytes, timingSafeEqual } from "node:crypto"
import { createReadStream } from "node:fs"
import { stat } from "node:fs/promises"
import type { IncomingMessage } from "node:http"
import { Readable } from "node:stream"
import { z } from "zod"
import type { UserId } from "../../doc/model/item-record"
import { LARGEST_FILE } from "../../org/util/file-limits"
import { levelAt, levelBy, userOf } from "../sharing/rights"
import { bodyOf } from "../web/read-body"
import { type OpenRequest, Refusal, type Routes } from "../web/routes"
import { type About, newFolderName } from "./file-store"
import { PREVIEW_TYPE, Previews } from "./previews"
import { readUploadForm } from "./upload-form"

const hour = 3_600_000
/** In milliseconds. A device that has lost its connection sends the file again, and its places are few. */
const longestRest = 300_000

/** What a signature allows to be uploaded. */
interface Policy extends About {
  key: string
  /** Who uploads, and pays for the room. */
  user: UserId
  size: number
  until: number
}

const uploadRequest = z.object({
  owner_id: z.coerce.number().int(),
  file_size: z.coerce.number().int().min(0),
  file_type: z.string().max(255),
  file_name: z.string().max(1000),
})

/**
 * Uploads and downloads. Rights are checked when an address is given out; the address itself is signed and works for an
 * hour without a session, as pictures and downloads need it.
 */
export function addFileRoutes(routes: Routes): void {
  const { documents, files, now, daily, log } = routes.context
  const previews = new Previews(files, log)
  const signer = new Signer()
  daily.add("sweep of files", time => files.sweep(time))

  routes.user("post", "/files/get-presigned-post-url", request => {
    const { owner_id: owner, file_size: size, file_type: type, file_name: name } = uploadRequest.parse(request.form)
    // Not by the item's parent: that may be too new to be known here, or lie above the shared list.
    const outline = documents.outline(owner)
    const mayEdit =
      owner === request.user.id ||
      outline.shares.all.some(share => outline.isLive(share.item) && levelBy(share, request) >= 2)
    if (!mayEdit) throw new Refusal(403)
    if (size > LARGEST_FILE) throw new Refusal(413)
    const key = newFolderName()
    files.refuseWhenFull(key, request.user.id, size)
    const allowed: Policy = { key, user: request.user.id, size, type, name, until: now() + hour }
    const policy = Buffer.from(JSON.stringify(allowed)).toString("base64url")
    return {
      url: "/store/upload",
      fields: { key, policy, signature: signer.sign(["put", policy]) },
      object_folder: key,
    }
  })

  // Past `routes`, which reads a body whole. No session counts here, so there is nothing to forge.
  routes.app.post("/store/upload", async c => {
    const { incoming } = (c.env ?? {}) as { incoming?: IncomingMessage }
    incoming?.setTimeout(longestRest)
    const { fields, file } = await readUploadForm(c.req.header("content-type") ?? "", bodyOf(c))
    const { policy = "", signature = "" } = fields
    if (!signer.hasSigned(["put", policy], signature)) throw new Refusal(403)
    const { key, until, ...about }: Policy = JSON.parse(Buffer.from(policy, "base64url").toString())
    if (until < now()) throw new Refusal(403)
    // Again: many may have been allowed while there was room for one.
    files.refuseWhenFull(key, about.user, about.size)
    // A browser repeats a request whose answer it missed. It must hear of the success, but only for the same bytes.
    if (!(await files.add(key, about, file(about.size)))) throw new Refusal(403)
    return c.json({})
  })

  const signedAddress = async (request: OpenRequest, box = "") => {
    const [owner, item] = itemOf(request)
    const folder = levelAt(documents, request, owner, item) >= 1 && files.folderOf(owner, item)
    if (!folder || !files.has(folder)) throw new Refusal(404)
    const until = String(now() + hour)
    // All visitors of an owner's links share one turn, since anybody can be a thousand visitors.
    const by = box && String(userOf(request) ?? `link-${owner}`)
    const signature = signer.sign(["get", folder, box, by, until])
    const query = new URLSearchParams({ until, signature, ...(box && { box, by }) })
    // What the item says of its file may be wrong, and the page must not take a drawing for a photo.
    if (/svg/i.test((await files.about(folder)).type)) query.set("drawing", "1")
    return { url: `/store/file/${folder}?${query}` }
  }

  routes.open("get", "/file-proxy/signed-original/:owner/:item", request => signedAddress(request))

  routes.open("get", "/file-proxy/signed-preview/:owner/:item/:box", request => {
    const box = request.c.req.param("box")!
    if (!/^[1-9]\d{0,5}x[1-9]\d{0,5}$/.test(box)) throw new Refusal(400)
    return signedAddress(request, box)
  })

  routes.open("get", "/store/file/:folder", async ({ c }) => {
    const folder = c.req.param("folder")!
    const { box = "", by = "", until = "", signature = "", inline } = c.req.query()
    const timeLeft = Number(until) - now()
    const isValid = signer.hasSigned(["get", folder, box, by, until], signature) && timeLeft > 0
    if (!isValid || !files.has(folder)) throw new Refusal(404)

    const headers = {
      "x-content-type-options": "nosniff",
      // An uploaded page or drawing must never run as one of ours.
      "content-security-policy": "default-src 'none'; sandbox",
      "cache-control": `private, max-age=${Math.floor(timeLeft / 1000)}`,
    }
    const [width, height] = box.split("x").map(Number)
    const preview = width && height && (await previews.get(folder, width, height, by))
    if (preview) return new Response(new Uint8Array(preview), { headers: { ...headers, "content-type": PREVIEW_TYPE } })

    const about = await files.about(folder)
    const type = servedType(about.type)
    const path = files.pathOf(folder)
    const length = String((await stat(path)).size)
    const isShown = inline === "1" && type.startsWith("image/")
    // The answer to HEAD drops its body unread, which would leave the file open.
    const body = c.req.method === "HEAD" ? null : (Readable.toWeb(createReadStream(path)) as ReadableStream)
    return new Response(body, {
      headers: {
        ...headers,
        "content-type": type,
        "content-length": length,
        "content-disposition": `${isShown ? "inline" : "attachment"}; filename*=UTF-8''${encodeName(about.name)}`,
      },
    })
  })

  routes.user("delete", "/files/delete-image/:owner/:item", request => {
    const [owner, item] = itemOf(request)
    const current = files.folderOf(owner, item)
    // Another device may have put a new file there while the user was asked whether to delete the former one.
    const { folder = current } = request.c.req.query()
    if (levelAt(documents, request, owner, item) < 2 || folder !== current) return { ok: "no" }
    files.release(owner, item)
    return { ok: "ok" }
  })
}

function itemOf({ c }: OpenRequest): [owner: number, item: string] {
  const owner = Number(c.req.param("owner"))
  if (!Number.isSafeInteger(owner)) throw new Refusal(404)
  return [owner, c.req.param("item")!]
}

/** The page's content policy trusts scripts and style sheets of its own origin, so no upload goes out as one. */
function servedType(type: string): string {
  return /^[\w.+-]+\/[\w.+-]+$/.test(type) && !/script|css/i.test(type) ? type : "application/octet-stream"
}

const encodeName = (name: string) =>
  encodeURIComponent(name || "unknown").replace(/['()*]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)

/** Its key lives as long as the process. After a restart pages ask for new addresses, as they do after an hour. */
class Signer {
  readonly #key = randomBytes(32)

  sign(parts: string[]): string {
    return createHmac("sha256", this.#key).update(JSON.stringify(parts)).digest("base64url")
  }

  hasSigned(parts: string[], signature: string): boolean {
    const [right, given] = [Buffer.from(this.sign(parts)), Buffer.from(signature)]
    return right.length === given.length && timingSafeEqual(right, given)
  }
}
