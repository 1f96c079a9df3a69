/*
 * Runs `filePart` on a ten-byte file and compares status, bytes and headers.
 */
import { expect, test } from "vitest"
import { filePart } from "./byte-range"

// "bytes=8-99" is clipped to the file's end, while "bytes=10-" starts right behind the last byte
// and gets 416.
test.each([
  [undefined, 200, "0123456789", undefined],
  ["bytes=0-", 206, "0123456789", "bytes 0-9/10"],
  ["bytes=2-4", 206, "234", "bytes 2-4/10"],
  ["bytes=8-99", 206, "89", "bytes 8-9/10"],
  ["bytes=-3", 206, "789", "bytes 7-9/10"],
  ["bytes=-99", 206, "0123456789", "bytes 0-9/10"],
  ["bytes=10-", 416, "", "bytes */10"],
  ["bytes=0-1,4-5", 200, "0123456789", undefined],
])("%s gives %i and %j", (range, wantedStatus, bytes, contentRange) => {
  const { status, start, end, headers } = filePart(range, 10)
  // `end` is exclusive, as `slice` wants it; the header names the last byte itself.
  expect([status, "0123456789".slice(start, end)]).toEqual([wantedStatus, bytes])
  expect([headers["content-range"], headers["content-length"]]).toEqual([contentRange, String(bytes.length)])
})
