/*
 * Connects plain SDK callbacks to the app: one function pairs adding a listener with the means to
 * remove it, the other turns unknown payloads into typed values. A payload that fails its schema
 * becomes null plus a logged warning, so callers must handle null.
 */
import { Result, type Schema } from "effect"
import { decodePayload, parseErrorShape } from "#contract/common/parse-error-shape.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { RecallEventListener, RecallEventName, RecallEventSource } from "./recall-sdk-module.ts"

export const subscribeToSdk = (
  sdk: RecallEventSource,
  type: RecallEventName,
  listener: RecallEventListener,
): Unsubscribe => {
  sdk.addEventListener(type, listener)
  return () => sdk.removeEventListener(type, listener)
}

/** Makes a decoder for an event's payload. For a malformed one it logs the warning, not the content. */
export const makePayloadReader = <A>(
  schema: Schema.Codec<A, unknown>,
  warning: string,
  runFork: RunFork,
): ((payload: unknown) => A | null) => {
  // Built once here, so that one reader reuses its decoder for each payload.
  const decode = decodePayload(schema)
  return (payload) => {
    const decoded = decode(payload)
    if (Result.isSuccess(decoded)) return decoded.success
    runFork(logWarning(warning, { issues: parseErrorShape(decoded.failure) }))
    return null
  }
}
