import { Option, Schema } from "effect"
import {
  DICTATION_ABNORMAL_CLOSE_CODE,
  DICTATION_CLEAN_CLOSE_CODES,
  type DictationControlFrame,
  DictationTranscriptFrame,
} from "#web/api/dictation/dictation.ts"
import type { DictationCredential } from "./dictation-ticket-cache.ts"

export const DICTATION_SOCKET_OPEN_TIMEOUT_MS = 10_000

interface DictationSocketCallbacks {
  readonly onInterim: (text: string) => void
  readonly onFinal: (text: string) => void
  /** With the close code; null when the socket never opened in time. */
  readonly onError: (code: number | null) => void
}

export interface DictationSocket {
  /** Audio that comes before the socket is open is held until then. */
  readonly send: (slice: Blob) => void
  /** Asks for the last results. Resolves when the socket is done, at the latest `graceMs` after the request has left. */
  readonly finish: (graceMs: number) => Promise<void>
  readonly abort: () => void
  /** `abort`, after telling the backend to drop what it has heard. */
  readonly cancel: () => void
}

export type SocketFactory = (url: string) => WebSocket

const decodeFrame = Schema.decodeUnknownOption(Schema.fromJsonString(DictationTranscriptFrame))

export const openDictationSocket = (
  { websocketUrl }: DictationCredential,
  { onError, onFinal, onInterim }: DictationSocketCallbacks,
  createSocket: SocketFactory = (url) => new WebSocket(url),
): DictationSocket => {
  const socket = createSocket(websocketUrl)
  const done = Promise.withResolvers<void>()
  const waiting: Array<Blob> = []
  let state: "connecting" | "open" | "closed" = "connecting"
  let finishGraceMs: number | null = null

  const close = () => {
    if (state === "closed") return
    state = "closed"
    clearTimeout(timer)
    socket.close()
    done.resolve()
  }
  const fail = (code: number | null) => {
    onError(code)
    close()
  }
  /** First the wait for the socket to open, then the grace of the finish. */
  let timer = setTimeout(() => fail(null), DICTATION_SOCKET_OPEN_TIMEOUT_MS)

  const sendControl = (type: DictationControlFrame["type"]) => socket.send(JSON.stringify({ type }))
  const finishIfAsked = () => {
    if (state !== "open" || finishGraceMs === null) return
    sendControl("finish")
    timer = setTimeout(close, finishGraceMs)
  }

  socket.addEventListener("open", () => {
    if (state === "closed") return
    state = "open"
    clearTimeout(timer)
    for (const slice of waiting.splice(0)) socket.send(slice)
    finishIfAsked()
  })
  socket.addEventListener("message", ({ data }) => {
    const frame = state === "closed" ? undefined : Option.getOrUndefined(decodeFrame(data))
    if (frame?.isFinal) onFinal(frame.text)
    else if (frame) onInterim(frame.text)
  })
  socket.addEventListener("close", ({ code = DICTATION_ABNORMAL_CLOSE_CODE }) => {
    if (state === "closed") return
    if (state === "open" && finishGraceMs !== null && DICTATION_CLEAN_CLOSE_CODES.includes(code)) close()
    else fail(code)
  })

  return {
    send: (slice) => {
      if (slice.size === 0) return
      if (state === "open") socket.send(slice)
      else if (state === "connecting") waiting.push(slice)
    },
    finish: (graceMs) => {
      finishGraceMs = graceMs
      finishIfAsked()
      return done.promise
    },
    abort: close,
    cancel: () => {
      if (state === "open") sendControl("cancel")
      close()
    },
  }
}
