import { EventEmitter } from "node:events"
import type { Readable, Writable } from "node:stream"
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js"

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** A DevTools session with a page or another target, or with the browser itself. */
export interface DevToolsSession {
  readonly send: <M extends keyof Commands>(
    method: M,
    ...params: Commands[M]["paramsType"]
  ) => Promise<Commands[M]["returnType"]>
  readonly on: <E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void) => void
}

export interface DevTools extends DevToolsSession {
  readonly session: (sessionId: string) => DevToolsSession
  /** Resolves when the browser has closed the connection. */
  readonly closed: Promise<void>
}

/** A DevTools client for the two pipes of `--remote-debugging-pipe`, which carry JSON messages that end with NUL. */
export const connectDevTools = (input: Writable, output: Readable): DevTools => {
  const pending = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>()
  const sessions = new Map<string, EventEmitter>()
  const emitterOf = (sessionId: string): EventEmitter => {
    const known = sessions.get(sessionId)
    if (known) return known
    const emitter = new EventEmitter().setMaxListeners(0)
    sessions.set(sessionId, emitter)
    return emitter
  }
  let lastId = 0
  let open = true

  const makeSession = (sessionId: string): DevToolsSession => ({
    send: (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (!open) return reject(new Error(`${method}: the browser is gone`))
        const id = ++lastId
        pending.set(id, {
          resolve,
          reject: (error) => reject(new Error(`${method}: ${error.message}`)),
        })
        input.write(JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) }) + "\0")
      }),
    on: (event, listener) => void emitterOf(sessionId).on(event, listener),
  })

  const receive = (text: string) => {
    const message = JSON.parse(text)
    if (message.id === undefined) {
      emitterOf(message.sessionId ?? "").emit(message.method, message.params)
      if (message.method === "Target.detachedFromTarget") sessions.delete(message.params.sessionId)
      return
    }
    const call = pending.get(message.id)
    pending.delete(message.id)
    if (message.error) call?.reject(new Error(message.error.message))
    else call?.resolve(message.result as never)
  }

  // Large messages such as screenshots arrive in many chunks, which are joined only once the message is complete.
  let pieces: Array<string> = []
  output.setEncoding("utf8").on("data", (piece: string) => {
    const parts = piece.split("\0")
    while (parts.length > 1) {
      receive(pieces.join("") + parts.shift())
      pieces = []
    }
    if (parts[0]) pieces.push(parts[0])
  })
  const closed = new Promise<void>((resolve) => output.on("close", resolve)).then(() => {
    open = false
    for (const call of pending.values()) call.reject(new Error("the browser is gone"))
    pending.clear()
  })
  input.on("error", () => {}) // The browser is closing. `closed` rejects the pending calls.

  return { ...makeSession(""), session: makeSession, closed }
}
