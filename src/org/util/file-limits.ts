/** The largest file that can be uploaded, in bytes. */
export const LARGEST_FILE = 100 * 2 ** 20

/** A picture with more pixels is an ordinary file: a few kilobytes could otherwise unpack to gigabytes. */
export const MOST_PIXELS = 120_000_000

/** How long one request may take to arrive. Node's five minutes would cut off a large upload on a slow line. */
export const LONGEST_REQUEST_MS = 3_600_000
