/*
 * Serves the live suggestions of a call: their session, the suggestions themselves, an event
 * stream, feedback and the user's preferences. Handlers that take a session id treat it as the id
 * of a call and look up that call first. The session is kept on the call, while suggestions,
 * feedback and preferences are kept in the world's companion store.
 */
import { randomUUID } from "node:crypto"
import { Effect, Stream } from "effect"
import { ActiveSessionExists, SessionNotFound, SuggestionNotFound } from "#web/api/assistance/whisper-errors.ts"
import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import type { LiveCallSuggestionSwitches } from "#web/api/assistance/whisper.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"
import { endWhisperSession, startWhisperSession } from "./whisper-session.ts"

const missing = (sessionId: string) => new SessionNotFound({ sessionId, message: "There is no such session." })

export const whisperHandlers = serve(WhisperGroup, ({ world }) => {
  const { companion } = world
  const ownCall = (id: string) => findOwn(world.calls.all(), id, missing(id))
  // Fails with the same error for a call that isn't found and for a call without a session, so a
  // client can't tell the two apart.
  const sessionOf = (id: string) =>
    Effect.flatMap(ownCall(id), ({ whisper }) => (whisper ? Effect.succeed(whisper) : Effect.fail(missing(id))))
  const changePreferences = ({ payload }: { readonly payload: LiveCallSuggestionSwitches }) =>
    Effect.map(CurrentUser, ({ id }) => {
      // Switches that the payload leaves out keep their present value. The answer is read back
      // from the store.
      companion.setPreferences(id, { ...companion.preferencesOf(id), ...payload })
      return companion.preferencesOf(id)
    })

  return {
    startWhisperSession: Effect.fnUntraced(function* ({ payload }) {
      const call = yield* ownCall(payload.botSessionId)
      yield* ownThread(world, payload.threadId)
      // Only an active session blocks a new one. After a session has ended, starting again
      // replaces it with one that has a new id.
      if (call.whisper?.status === "active") {
        return yield* new ActiveSessionExists({ message: "This call has its suggestions already." })
      }
      return startWhisperSession(world, call, payload)
    }),
    endWhisperSession: Effect.fnUntraced(function* ({ params }) {
      // Ending does nothing for a call without a session, and the lookup below then fails with
      // SessionNotFound. For a session that ended earlier, it returns the first end time.
      endWhisperSession(world, yield* ownCall(params.id))
      return yield* sessionOf(params.id)
    }),
    getWhisperSession: ({ params }) => sessionOf(params.id),

    getWhisperSuggestions: ({ params }) =>
      Effect.map(ownCall(params.id), ({ id }) => [...companion.of(id).suggestions.values()]),
    dismissWhisperSuggestion: Effect.fnUntraced(function* ({ params }) {
      const held = companion.of((yield* ownCall(params.id)).id).suggestions.get(params.suggestionId)
      if (!held) return yield* new SuggestionNotFound({ message: "There is no such suggestion." })
      // A copy is saved, so the held object isn't changed. Dismissing a suggestion twice isn't
      // refused.
      const dismissed = { ...held, dismissed: true }
      companion.saveSuggestion(dismissed)
      return dismissed
    }),
    subscribeWhisperEvents: Effect.fnUntraced(function* ({ params }) {
      const { id } = yield* ownCall(params.id)
      // Taken before the replay is built, so that events between the two steps aren't left out.
      // Subscribers get the replay first and the live events after it.
      const live = yield* world.eventsTo(id, "whisper")
      return Stream.concat(Stream.fromIterable(companion.whisperReplay(id)), live)
    }),

    submitWhisperFeedback: Effect.fnUntraced(function* ({ params, payload }) {
      const { id: botSessionId } = yield* ownCall(params.id)
      const { id: userId, organizationId } = yield* CurrentUser
      const stored = { id: randomUUID(), botSessionId, organizationId, userId, createdAt: isoTime(world.now()) }
      // The order of the spreads matters. A comment in the payload replaces the null default, but
      // the payload can't override the id, user, organisation or time, which come later.
      const feedback = { comment: null, ...payload, ...stored, langsmithFeedbackId: null }
      companion.saveFeedback(feedback)
      return feedback
    }),
    clearWhisperFeedback: Effect.fnUntraced(function* ({ params: { entityId, entityType, id } }) {
      const { ownerId: userId } = yield* ownCall(id)
      companion.clearFeedback(id, { entityId, entityType, cleared: true, userId })
    }),

    getLiveCallSuggestionPreferences: () => Effect.map(CurrentUser, ({ id }) => companion.preferencesOf(id)),
    setLiveCallSuggestionPreferences: changePreferences,
    setLiveCallSuggestionSwitches: changePreferences,
  }
})
