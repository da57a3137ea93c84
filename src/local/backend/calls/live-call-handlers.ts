import { Effect, Scope, Stream } from "effect"
import { makeTranscriptStreamService } from "#web/api/server/transcript/transcript-stream-service.ts"
import { TranscriptRelayGroup } from "#web/api/assistance/transcript-relay-group.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { LiveMeetingsGroup } from "#web/api/calls/live-meetings-group.ts"
import { MeetingNotFound, MeetingSessionId, type MeetingSessionResponse } from "#web/api/calls/meeting-session.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { enveloped } from "../events.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import { wasAttended } from "./bot-progress.ts"
import { type Call, hasEnded } from "./call.ts"
import { endOfRecording } from "./recording-end.ts"

const NO_SUCH_CALL = { _tag: "SessionNotFound", message: "There is no such session." }

const liveMeetings = serve(LiveMeetingsGroup, ({ world }) => {
  const endOf = (call: Call): number | null => {
    if (call.source === "desktop") return endOfRecording(world, call)?.endedAt ?? null
    return hasEnded(call, world.now()) ? call.endedAt : null
  }
  const toMeeting = (call: Call, threadId: string): MeetingSessionResponse => {
    const startedAt = isoTime(call.startedAt)
    const endedAtMs = endOf(call)
    const endedAt = endedAtMs === null ? null : isoTime(endedAtMs)
    return {
      id: MeetingSessionId.make(call.meetingId),
      sourceSessionId: call.id,
      source: call.source,
      userId: call.ownerId,
      organizationId: world.people.byId.get(call.ownerId)!.organizationId,
      threadId,
      meetingTitle: call.title,
      meetingLink: call.link,
      meetingPlatform: call.platform,
      status: endedAt === null ? "active" : "ended",
      startedAt,
      endedAt,
      createdAt: startedAt,
      updatedAt: endedAt ?? startedAt,
    }
  }
  const ownMeetings = () =>
    Effect.map(callersOwn(world.calls.all()), (own) =>
      own.flatMap((call) =>
        call.threadId === null || !wasAttended(call, world.now()) ? [] : [toMeeting(call, call.threadId)],
      ),
    )
  return {
    getActiveMeeting: () =>
      Effect.map(ownMeetings(), (meetings) => meetings.findLast(({ status }) => status === "active") ?? null),
    getMeeting: Effect.fnUntraced(function* ({ params }) {
      const meeting = (yield* ownMeetings()).find(({ id }) => id === params.id)
      return meeting ?? (yield* new MeetingNotFound({ message: "There is no such meeting." }))
    }),
  }
})

/** Made for each request, whose scope ends the subscription. */
const transcriptServiceFor = (world: World, scope: Scope.Scope) =>
  makeTranscriptStreamService({
    authorizer: {
      authorize: (id, user) => Effect.provideService(findOwn(world.calls.all(), id, NO_SUCH_CALL), CurrentUser, user),
    },
    bus: {
      subscribe: (id) =>
        world.eventsTo(id, "transcript").pipe(Effect.map(Stream.toAsyncIterable), Scope.provide(scope)),
      replayComplete: (id) =>
        Effect.sync(() => {
          const segments = world.calls.all().find((call) => call.id === id)?.transcript ?? []
          return segments.filter(({ type }) => type === "complete")
        }),
    },
  })

const transcript = serve(TranscriptRelayGroup, ({ world }) => ({
  streamSession: Effect.fnUntraced(function* ({ params }) {
    const service = transcriptServiceFor(world, yield* Effect.scope)
    const segments = yield* service.streamSession(params.id, yield* CurrentUser)
    return Stream.fromAsyncIterable(segments, String).pipe(Stream.orDie, enveloped("transcript"))
  }),
}))

const participants = serve(CallBotsGroup, ({ world }) => ({
  streamParticipantEvents: Effect.fnUntraced(function* ({ params }) {
    const call = yield* findOwn(world.calls.all(), params.sessionId, NO_SUCH_CALL)
    const live = yield* world.eventsTo(call.id, "participants")
    return Stream.fromIterable(world.calls.joinsOfPresent(call)).pipe(Stream.concat(live), enveloped("participant"))
  }),
}))

export const liveCallHandlers = [liveMeetings, transcript, participants]
