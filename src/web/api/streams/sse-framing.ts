import { Schema } from "effect"
import {
  frameError,
  type FrameReading,
  isReconnectName,
  isTaggedFrame,
  parseSseBlocksWith,
  readTaggedFrame,
} from "#contract/backend/sse-blocks.ts"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { SSEEnvelope } from "./event-stream.ts"

export interface SseEvent {
  readonly type: string
  readonly data?: Schema.Json | undefined
}

const isEnvelope = Schema.is(SSEEnvelope)

const readEnvelope = (frame: Schema.Json): FrameReading<SseEvent> => {
  if (!isEnvelope(frame) || isReconnectName(frame.type)) return []
  if (frame.type === "done") return "done"
  if (frame.type === "error") return frameError(frame.data, frame.code)
  return [{ type: frame.type, data: frame.data }]
}

/** Reads frames of the form `{ type, data }`. */
export const parseSseEnvelopeBlocks = parseSseBlocksWith(readEnvelope)

/** Reads frames of both framings, and returns each record as an event's `data`. */
export const parseSseBlocksOfEitherFraming = parseSseBlocksWith((frame): FrameReading<Pick<SseEvent, "data">> => {
  if (!isTaggedFrame(frame)) return readEnvelope(frame)
  const reading = readTaggedFrame(frame)
  return reading === "done" || reading instanceof SSEStreamError ? reading : reading.map((data) => ({ data }))
})
