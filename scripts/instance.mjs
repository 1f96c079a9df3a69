import { createHash } from "node:crypto"
import { rmSync, statSync } from "node:fs"
import { connect, createServer } from "node:net"
import { homedir } from "node:os"
import { join } from "node:path"

/** The exit code of a window that wants to be started again. */
export const RELAUNCH = 75

/**
 * Claims a name on this machine for as long as this process lives. Whoever claims it later gives its message to the
 * holder and gets the answer. While the answer is undefined, the other waits until the holder lets go, then takes over.
 *
 * @param {string} name
 * @param {unknown} message
 * @param {(message: any) => unknown} answer
 * @returns {Promise<{ release: () => void, answer?: undefined } | { release?: undefined, answer: unknown }>}
 */
export async function claim(name, message, answer) {
  const address = addressOf(name)
  for (;;) {
    const release = await listen(address, answer)
    if (release) return { release }
    const reply = await tell(address, message)
    if (reply !== undefined) return { answer: reply }
  }
}

/** A socket's path may have no more than about 100 characters, so the name is hashed. @param {string} name */
function addressOf(name) {
  const key = createHash("sha256").update(name).digest("hex").slice(0, 24)
  if (process.platform === "win32") return `\\\\.\\pipe\\plorin-${key}`
  if (process.platform === "linux") {
    // Containers that share the machine's network share its names, too, but each has a root folder of its own.
    const { dev, ino } = statSync("/")
    // Linux has names without a file, which end with their process however it ends.
    return `\0plorin-${key}-${dev}-${ino}`
  }
  // Not in the temporary folder, where macOS deletes what is three days old, nor in one that root may have made.
  return join(homedir(), `.plorin-${key}`)
}

/** @param {string} address @param {(message: any) => unknown} answer @returns {Promise<(() => void) | undefined>} */
function listen(address, answer) {
  /** @type {Set<import("node:net").Socket>} */
  const waiting = new Set()
  const server = createServer(socket => {
    let text = ""
    socket.unref()
    socket.setEncoding("utf8")
    socket.on("error", () => {})
    socket.on("close", () => waiting.delete(socket))
    socket.on("data", part => {
      text += part
      if (!text.endsWith("\n")) return
      try {
        const reply = answer(JSON.parse(text))
        if (reply === undefined) waiting.add(socket)
        else socket.end(`${JSON.stringify(reply)}\n`)
      } catch {
        // Any program on this machine can write here. What isn't one of our messages must not end the holder.
        socket.destroy()
      }
    })
  })
  const release = () => {
    process.off("exit", release)
    server.close()
    for (const socket of waiting) socket.destroy()
  }
  return new Promise((resolve, reject) => {
    server.once("error", error => {
      if (/** @type {NodeJS.ErrnoException} */ (error).code === "EADDRINUSE") resolve(undefined)
      else reject(error)
    })
    server.listen(address, () => {
      server.unref()
      // Where the name is a file, only closing removes it.
      process.once("exit", release)
      resolve(release)
    })
  })
}

/** @param {string} address @param {unknown} message @returns {Promise<unknown>} */
function tell(address, message) {
  return new Promise(resolve => {
    let text = ""
    const socket = connect(address, () => socket.write(`${JSON.stringify(message)}\n`))
    socket.setEncoding("utf8")
    socket.on("data", part => {
      text += part
    })
    socket.on("error", error => {
      // A holder that was killed leaves the file of its socket behind.
      const { code } = /** @type {NodeJS.ErrnoException} */ (error)
      if (code === "ECONNREFUSED" && !address.startsWith("\0")) rmSync(address, { force: true })
    })
    socket.on("close", () => setTimeout(() => resolve(text ? JSON.parse(text) : undefined), text ? 0 : 50))
  })
}
