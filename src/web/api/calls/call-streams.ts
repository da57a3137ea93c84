import { Option, Schema, Struct } from "effect"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { type SseCallbacks, type SseSubscription, subscribeSse } from "../streams/subscribe-sse.ts"
import { ParticipantEventMessage } from "./live-participant.ts"

/** The fields of a live transcript segment that the web app uses. */
export const TranscriptStreamEntry = Schema.Struct(
  Struct.omit(TranscriptSegmentMessage.fields, ["traceparent", "speakerRole", "participantRef"]),
)
export type TranscriptStreamEntry = typeof TranscriptStreamEntry.Type

export const ParticipantStreamEvent = ParticipantEventMessage
export type ParticipantStreamEvent = typeof ParticipantStreamEvent.Type

/** Drops entries that don't decode, so that one of them doesn't end the stream. */
const decoding = <A>(schema: Schema.Decoder<A>, onDecoded: (value: A) => void) => {
  const decode = Schema.decodeUnknownOption(Schema.fromJsonString(schema))
  return (data: string): void => {
    const value = decode(data)
    if (Option.isSome(value)) onDecoded(value.value)
  }
}

interface TranscriptCallbacks extends Omit<SseCallbacks, "onEvent"> {
  readonly onEntry: (entry: TranscriptStreamEntry) => void
}

export const subscribeTranscriptStream = (
  sessionId: string,
  { onEntry, ...callbacks }: TranscriptCallbacks,
): SseSubscription =>
  subscribeSse(`${API_V1_PREFIX}/transcript/sessions/${encodeURIComponent(sessionId)}/stream`, {
    ...callbacks,
    onEvent: decoding(TranscriptStreamEntry, onEntry),
  })

interface ParticipantsCallbacks extends Pick<SseCallbacks, "onDone" | "onError" | "onOpen"> {
  readonly onEvent: (event: ParticipantStreamEvent) => void
}

export const subscribeParticipantsStream = (
  sessionId: string,
  { onEvent, ...callbacks }: ParticipantsCallbacks,
): SseSubscription =>
  subscribeSse(`${API_V1_PREFIX}/call-bots/sessions/${encodeURIComponent(sessionId)}/participants/stream`, {
    ...callbacks,
    onEvent: decoding(ParticipantStreamEvent, onEvent),
  })
