import { HTTPError, NetworkError } from "../../org/envoy/errors"
import { ServerUrl } from "../../org/util/server-url"

declare module "../../metal/keys" {
  interface Services {
    "plugin:files:uploader": FileUploader
  }
}

export interface Transfer {
  abort(): void
  /** Succeeds when the store has said that it has the file. */
  finished: Promise<void>
}

export class UploadAbortedError extends Error {}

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
        if (status < 200 || status >= 300) {
          reject(new HTTPError(address, status, `The uploading request was refused with ${status}`, responseText))
        }
        // A network that wants a log-in first answers every request with a page of its own.
        else if (!responseText.startsWith("{")) reject(new NetworkError(undefined, "Somebody else answered the upload"))
        else resolve()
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

/** A browser has six connections to a server, and edits must still get through while many files travel. */
let freeTurns = 4
const waitingForTurn: (() => void)[] = []

/** Settles when the service may be reached again. */
let connection = Promise.resolve()

/** In milliseconds. */
const RETRY_DELAY = 3_000

/** Makes all uploads wait for a moment: the service couldn't be reached. */
export function noteLostConnection(): void {
  waitFor(new Promise(resolve => setTimeout(resolve, RETRY_DELAY)))
}

/** Makes all uploads wait until the answered function is called. */
export function holdUploads(): () => void {
  let goOn = () => {}
  waitFor(new Promise(resolve => (goOn = resolve)))
  return goOn
}

function waitFor(pause: Promise<void>) {
  connection = Promise.all([connection, pause]).then(() => {})
}

/** Runs few transfers at a time, in the order in which they came, and none while there is no connection. */
export async function inTurn<T>(action: () => Promise<T>): Promise<T> {
  if (freeTurns > 0) freeTurns--
  else await new Promise<void>(resolve => waitingForTurn.push(resolve))
  try {
    for (let awaited: unknown; awaited !== connection; ) {
      awaited = connection
      await awaited
    }
    return await action()
  } finally {
    const next = waitingForTurn.shift()
    if (next) next()
    else freeTurns++
  }
}
