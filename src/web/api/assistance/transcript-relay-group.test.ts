/*
 * Checks which HTTP status and body the transcript stream answers with when it fails to open. A
 * handler that fails at once stands in for the relay, and a plain request reads the raw answer.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { RecordingSessionNotFound } from "#contract/backend/backend-errors.ts"
import { TranscriptStreamFailed } from "#contract/shell/desktop-errors.ts"
import { serve } from "#local/backend/serving.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { TranscriptRelayGroup } from "./transcript-relay-group.ts"

// Clients stop retrying on a 404, so a transient failure must have another status.
test.each([
  [new RecordingSessionNotFound({ message: "gone" }), 404],
  [new TranscriptStreamFailed({ message: "down" }), 500],
])("a stream that fails to open with %s answers %i", async (failure, status) => {
  const relay = serve(TranscriptRelayGroup, () => ({ streamSession: () => Effect.fail(failure) }))
  const backend = await connectToLocalBackend({ handlers: [relay] })
  // The group requires authorization, so without a valid token the request wouldn't reach the
  // failing handler.
  const headers = { authorization: `Bearer ${backend.tokenOf(MARA.id)}` }
  // Uses `fetch` instead of the typed client, which would hide the status behind a decoded error.
  const response = await fetch(`${backend.origin}/api/v1/transcript/sessions/${crypto.randomUUID()}/stream`, {
    headers,
  })
  expect([response.status, await response.json()]).toEqual([status, { _tag: failure._tag, message: failure.message }])
})
