import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import { ActiveSessionExists, SessionNotFound } from "#web/api/assistance/whisper-errors.ts"
import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"

export const whisperHandlers = serve(WhisperGroup, ({ world }) => ({
  startWhisperSession: Effect.fnUntraced(function* ({ payload }) {
    const missing = new SessionNotFound({ sessionId: payload.botSessionId, message: "There is no such session." })
    const call = yield* findOwn(world.calls.all(), payload.botSessionId, missing)
    yield* ownThread(world, payload.threadId)
    if (call.whisper) return yield* new ActiveSessionExists({ message: "This call has its suggestions already." })
    const { id: userId, organizationId } = yield* CurrentUser
    const at = isoTime(world.now())
    const times = { startedAt: at, endedAt: null, createdAt: at, updatedAt: at }
    call.whisper = { ...payload, ...times, id: randomUUID(), userId, organizationId, status: "active" }
    return call.whisper
  }),
}))
