import { randomUUID } from "node:crypto"
import { Effect, Option, Schema } from "effect"
import { HttpServerRequest, HttpServerResponse } from "effect/http"
import { Socket } from "effect/socket"
import { DictationGroup } from "#web/api/dictation/dictation-group.ts"
import { DictationStreamGroup } from "#web/api/dictation/dictation-stream-group.ts"
import {
  DictationControlFrame,
  DictationTicketInvalid,
  type DictationTranscriptFrame,
} from "#web/api/dictation/dictation.ts"
import { serve } from "./serving.ts"

const TICKET_LIFE_MS = 60_000
const SLICES_PER_WORD = 3
const HEARD = "Send Ada the pilot summary before noon and ask who signs off on the security review".split(" ")

const decodeControl = Schema.decodeUnknownOption(Schema.fromJsonString(DictationControlFrame))
const frame = (text: string, isFinal: boolean) =>
  JSON.stringify({ type: "transcript", isFinal, text } satisfies DictationTranscriptFrame)

/** Simulates speech recognition: adds a word after every few chunks of audio, and sends the final text at the end. */
const listen = Effect.gen(function* () {
  const socket = yield* (yield* HttpServerRequest.HttpServerRequest).upgrade
  const { pull } = yield* socket.reader
  const { write } = yield* socket.writer
  const heard = (slices: number) => HEARD.slice(0, Math.floor(slices / SLICES_PER_WORD)).join(" ")
  let slices = 0
  for (;;) {
    for (const message of yield* pull) {
      if (typeof message !== "string") {
        slices += 1
        if (slices % SLICES_PER_WORD === 0) yield* write(frame(heard(slices), false))
        continue
      }
      const control = Option.getOrUndefined(decodeControl(message))
      if (!control) continue
      if (control.type === "finish") yield* write(frame(heard(slices), true))
      return yield* write(new Socket.CloseEvent(1000))
    }
  }
}).pipe(Effect.scoped, Effect.ignore, Effect.as(HttpServerResponse.empty()))

/** The endpoint that issues tickets and the WebSocket that accepts them, which share the list of tickets. */
export const makeDictationHandlers = (now: () => number) => {
  const tickets = new Map<string, number>()
  return [
    serve(DictationGroup, () => ({
      startDictationSession: () =>
        Effect.sync(() => {
          const ticket = randomUUID()
          const expires = now() + TICKET_LIFE_MS
          tickets.set(ticket, expires)
          return { ticket, expiresAt: new Date(expires).toISOString() }
        }),
    })),
    serve(DictationStreamGroup, () => ({
      streamDictation: Effect.fnUntraced(function* ({ params: { ticket } }) {
        const expires = tickets.get(ticket) ?? 0
        tickets.delete(ticket) // A ticket can be used only once.
        if (expires > now()) return yield* listen
        return yield* new DictationTicketInvalid({ message: "The ticket doesn't count any more." })
      }),
    })),
  ]
}
