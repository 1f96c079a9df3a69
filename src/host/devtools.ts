/*
 * Sends numbered commands and settles the promise of each when the reply with its number arrives;
 * a message without a number is an event and goes to the listeners. Messages are JSON text, ended
 * by a null character in both directions. When the output closes or either pipe fails, the
 * commands still waiting are rejected.
 */
import type { Readable, Writable } from "node:stream"

type Listener = (method: string, params: any, sessionId?: string) => void

/** A browser's DevTools protocol over its two pipes. The browser ends when they close. */
export class DevTools {
  private id = 0
  private readonly waiting = new Map<number, { resolve(result: any): void; reject(error: Error): void }>()
  private readonly listeners = new Set<Listener>()

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    // Holds the unfinished end of a chunk. After {"id":1}\0{"id" the first message is received and
    // {"id" waits here for the next chunk.
    let rest = ""
    output.setEncoding("utf8")
    output.on("data", (part: string) => {
      const messages = (rest + part).split("\0")
      rest = messages.pop() ?? ""
      for (const message of messages) this.receive(JSON.parse(message))
    })
    const end = () => {
      for (const { reject } of this.waiting.values()) reject(new Error("The browser has ended"))
      this.waiting.clear()
    }
    output.on("close", end).on("error", end)
    input.on("error", end)
  }

  send(method: string, params: object = {}, sessionId?: string): Promise<any> {
    return new Promise((resolve, reject) => {
      if (!this.input.writable) return reject(new Error("The browser has ended"))
      // Counting starts at 1, because receive takes a falsy id for an event.
      this.waiting.set(++this.id, { resolve, reject })
      this.input.write(`${JSON.stringify({ id: this.id, method, params, sessionId })}\0`)
    })
  }

  onEvent(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private receive({ id, method, params, result, error, sessionId }: any) {
    if (!id) return this.listeners.forEach(listener => void listener(method, params, sessionId))
    const waiting = this.waiting.get(id)
    this.waiting.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result)
  }
}
