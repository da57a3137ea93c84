import { Effect, Result, type Schema } from "effect"
import { parseErrorShape } from "#contract/common/parse-error-shape.ts"
import type { RunFork } from "../../common/run-fork.ts"

/** The id of the page that sent a message; null if it has closed since. */
export type SenderId = number | null

/** Returns the decoded payload, or logs a warning and returns null. */
export type VerifiedSenderDecode = <A>(
  payload: unknown,
  senderId: SenderId,
  ownsSender: (senderId: SenderId) => boolean,
  decode: (payload: unknown) => Result.Result<A, Schema.SchemaError>,
  unrecognizedSenderText: string,
  malformedPayloadText: string,
) => A | null

/** Checks the sender first, so that a payload from an unknown sender isn't even decoded. */
export const makeVerifiedSenderDecode =
  (runFork: RunFork): VerifiedSenderDecode =>
  (payload, senderId, ownsSender, decode, unrecognizedSenderText, malformedPayloadText) => {
    if (!ownsSender(senderId)) {
      runFork(Effect.logWarning(unrecognizedSenderText).pipe(Effect.annotateLogs({ senderWebContentsId: senderId })))
      return null
    }
    const decoded = decode(payload)
    if (Result.isSuccess(decoded)) return decoded.success
    const issues = parseErrorShape(decoded.failure)
    runFork(Effect.logWarning(malformedPayloadText).pipe(Effect.annotateLogs({ issues })))
    return null
  }
