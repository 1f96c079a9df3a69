export interface FilePart {
  status: 200 | 206 | 416
  /** The bytes to send: from `start` to before `end`. */
  start: number
  end: number
  headers: Record<string, string>
}

/**
 * What to answer a request for a file of `size` bytes. Browsers can't seek in a video unless its server answers the
 * header "Range". Several ranges at once, and what is no range, get the whole file.
 */
export function filePart(range: string | undefined, size: number): FilePart {
  const part = (status: FilePart["status"], start: number, end: number, sent?: string): FilePart => ({
    status,
    start,
    end,
    headers: {
      "accept-ranges": "bytes",
      "content-length": String(end - start),
      ...(sent && { "content-range": `bytes ${sent}/${size}` }),
    },
  })
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range ?? "") ?? []
  if (!first && !last) return part(200, 0, size)
  // Without a first byte, the number counts from the end.
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(size, Number(last) + 1) : size
  return start < end ? part(206, start, end, `${start}-${end - 1}`) : part(416, 0, 0, "*")
}
