import { MessageChannel, type MessagePort } from "node:worker_threads"
import { type Form, Refusal } from "../web/routes"

export interface UploadForm {
  /** The fields before the file. */
  fields: Form
  /**
   * The file's bytes as they arrive; a chunk is valid until the next is asked for. It throws unless there are exactly so
   * many, and the form ends with them.
   */
  file(size: number): AsyncGenerator<Uint8Array>
}

const largestHead = 2 ** 16

/** Reads a multipart form up to its last field, "file". `Request.formData` would hold the whole file in memory. */
export async function readUploadForm(contentType: string, body: AsyncIterable<Uint8Array>): Promise<UploadForm> {
  const boundary = /^multipart\/form-data;\s*boundary="?([^";]{1,70})/i.exec(contentType)?.[1]
  if (!boundary) throw new Refusal(400)
  const chunks = body[Symbol.asyncIterator]()
  /** A body that was cut off ends early or fails. */
  const nextChunk = async (): Promise<Uint8Array> => {
    const next = await chunks.next().catch(() => undefined)
    if (!next || next.done) throw new Refusal(400)
    return next.value
  }

  let unread: Buffer = Buffer.alloc(0)
  let headSize = 0
  const readUpTo = async (mark: string) => {
    while (!unread.includes(mark)) {
      if (unread.length > largestHead) throw new Refusal(413)
      unread = Buffer.concat([unread, await nextChunk()])
    }
    const end = unread.indexOf(mark)
    headSize += end + mark.length
    if (headSize > largestHead) throw new Refusal(413)
    const text = unread.toString("utf8", 0, end)
    unread = unread.subarray(end + mark.length)
    return text
  }

  const fields: Form = Object.create(null)
  await readUpTo(`--${boundary}\r\n`)
  for (;;) {
    const name = /;\s*name="([^"]*)"/.exec(await readUpTo("\r\n\r\n"))?.[1] ?? ""
    if (name === "file") break
    fields[name] = await readUpTo(`\r\n--${boundary}\r\n`)
  }

  return {
    fields,
    async *file(size) {
      let chunk: Uint8Array = unread
      let left = size
      for (; chunk.length < left; chunk = await nextChunk()) {
        left -= chunk.length
        yield chunk
        free(chunk)
      }
      yield chunk.subarray(0, left)

      const end = Buffer.from(`\r\n--${boundary}--`)
      let rest = chunk.subarray(left)
      while (rest.length < end.length) rest = Buffer.concat([rest, await nextChunk()])
      if (!end.equals(rest.subarray(0, end.length))) throw new Refusal(400)
    },
  }
}

let closedPort: MessagePort | undefined

/**
 * Gives a chunk's memory back at once, by transferring it to a closed port. The garbage collector would let most of a
 * large file pile up first.
 */
function free({ buffer, byteLength }: Uint8Array) {
  // A part of a larger buffer isn't ours alone.
  if (byteLength !== buffer.byteLength) return
  if (!closedPort) {
    closedPort = new MessageChannel().port1
    closedPort.close()
  }
  closedPort.postMessage(null, [buffer as ArrayBuffer])
}
