import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import { RecordingDisabled, RecordingSessionNotFound } from "#contract/backend/backend-errors.ts"
import type { RecordingSessionKind } from "#contract/capture/recording-session.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import type { RecordingSessionView } from "#web/api/desktop/recording-session-view.ts"
import type { DesktopSessionCreateRequest } from "#web/api/desktop/recording-session-wire.ts"
import { wasAttended } from "../calls/bot-progress.ts"
import { hasEnded, isPractice, type Recording, UNTITLED_CALL } from "../calls/call.ts"
import { endOfRecording } from "../calls/recording-end.ts"
import { callersOwn, findOwn, removeFrom } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread, ownWorkspaceId } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"

const notFound = new RecordingSessionNotFound({ message: "There is no such recording session." })

const toView = (world: World, recording: Recording): RecordingSessionView => {
  const { id, link, pausedAt, source, startedAt, threadId, title } = recording
  const end = endOfRecording(world, recording)
  return {
    id,
    threadId,
    source,
    meetingLink: link,
    meetingTitle: title,
    status: end === null ? "active" : "ended",
    startedAt: isoTime(startedAt),
    endedAt: end && isoTime(end.endedAt),
    pausedAt: pausedAt === null ? null : isoTime(pausedAt),
    endReason: end && end.endReason,
  }
}

/** The requested thread. If there is none, a real call uses the thread of its calendar event, or a new one. */
const threadIdFor = Effect.fnUntraced(
  function* (world: World, request: DesktopSessionCreateRequest, kind: RecordingSessionKind) {
    const workspaceId = yield* ownWorkspaceId(world, request.workspaceId)
    if (request.threadId) return (yield* ownThread(world, request.threadId)).id
    if (kind === "practice") return null
    const owner = yield* world.people.caller
    const eventId = request.calendarEventId ?? request.detectedCalendarEventId
    const meeting = world.calendar.meetingsOf(owner).find(({ id }) => id === eventId)
    const title = meeting?.title || request.zoomTitle || request.meetingTitle || UNTITLED_CALL
    const fields = { ownerId: owner.id, title, workspaceId }
    return (eventId ? world.threads.forMeeting(eventId, fields).thread : world.threads.add(fields)).id
  },
  Effect.mapError(({ message }) => new RecordingSessionNotFound({ message })),
)

export const recordingHandlers = serve(DesktopShellGroup, ({ world }) => {
  const mayRecord = Effect.filterOrFail(
    world.preferences.ofCaller,
    ({ recordingDisabled }) => !recordingDisabled,
    () => new RecordingDisabled({ message: "Recording is switched off for this account." }),
  )
  const create = Effect.fnUntraced(function* (request: DesktopSessionCreateRequest, kind: RecordingSessionKind) {
    yield* mayRecord
    const threadId = yield* threadIdFor(world, request, kind)
    const { id } = world.calls.addRecording((yield* CurrentUser).id, { ...request, threadId }, kind)
    return { sessionId: id, threadId }
  })
  const own = (id: string) => findOwn(world.calls.recordings, id, notFound)
  /** The desktop app relies on this error to detect that its session was ended elsewhere. */
  const running = (id: string) =>
    Effect.filterOrFail(
      own(id),
      ({ endedAt }) => endedAt === null,
      () => notFound,
    )
  const setPaused = (id: string, paused: boolean) =>
    Effect.map(running(id), (recording) => {
      recording.pausedAt = paused ? (recording.pausedAt ?? world.now()) : null
      return toView(world, recording)
    })

  return {
    mintSdkUploadToken: () => Effect.as(mayRecord, { uploadToken: randomUUID(), recordingId: randomUUID() }),
    createRecordingSession: ({ payload }) => create(payload, "meeting"),
    createPracticeSession: ({ payload }) => create(payload, "practice"),
    getRecordingSession: ({ params }) => Effect.map(own(params.id), (recording) => toView(world, recording)),
    getLatestDesktopSessionForThread: ({ params }) =>
      Effect.map(callersOwn(world.calls.recordings), (recordings) => {
        const latest = recordings.findLast(({ threadId }) => threadId === params.threadId)
        return latest ? toView(world, latest) : null
      }),
    pauseRecordingSession: ({ params }) => setPaused(params.id, true),
    resumeRecordingSession: ({ params }) => setPaused(params.id, false),
    // Idempotent, because the desktop app's outbox may send the request twice.
    endRecordingSession: Effect.fnUntraced(function* ({ params }) {
      const recording = yield* own(params.id)
      world.calls.end(recording)
      recording.pausedAt = null
      return {}
    }),
    deletePracticeSession: Effect.fnUntraced(function* ({ params }) {
      const recording = (yield* callersOwn(world.calls.recordings)).find(({ id }) => id === params.id)
      if (recording && isPractice(recording)) removeFrom(world.calls.recordings, recording)
      return {}
    }),
    ingestSessionTranscript: Effect.fnUntraced(function* ({ params, payload }) {
      world.calls.addUtterance(yield* running(params.id), payload)
      return {}
    }),
    ingestSessionParticipantEvent: Effect.fnUntraced(function* ({ params, payload }) {
      world.calls.observeParticipant(yield* own(params.id), payload)
      return {}
    }),
    reportRecordingHealth: Effect.fnUntraced(function* ({ params, payload }) {
      const recording = yield* own(params.id)
      recording.healthReports.push(payload)
      return {}
    }),
    getActivation: () =>
      Effect.map(callersOwn(world.calls.all()), (calls) => ({
        completedCallCount: calls.filter((call) => hasEnded(call, world.now()) && wasAttended(call, world.now()))
          .length,
      })),
  }
})
