import { Effect } from "effect"
import { isAcceptableMeetingUrl } from "#contract/meeting-link/meeting-key.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { BotSessionWire, JoinCallRequest } from "#web/api/calls/bot-session.ts"
import { InvalidMeetingLink, SessionNotFound, TranscriptNotReady } from "#web/api/calls/call-bot-errors.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread, ownWorkspaceId } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"
import { botAt, meetingAt, removeBot, sendBot } from "./bot-life.ts"
import { progressOf } from "./bot-progress.ts"
import { type BotSession, hasEnded, UNTITLED_CALL } from "./call.ts"
import { storedTranscriptOf } from "./stored-transcript.ts"

export const botHandlers = serve(CallBotsGroup, ({ world }) => {
  const toWire = (session: BotSession): BotSessionWire => ({
    id: session.id,
    userId: session.ownerId,
    organizationId: world.people.byId.get(session.ownerId)!.organizationId,
    threadId: session.threadId,
    meetingLink: session.link,
    meetingPlatform: session.platform,
    meetingTitle: session.title,
    botDisplayName: PRODUCT_NAME,
    participants: Array.from(session.attendees.values(), ({ participant }) => participant),
    startedAt: isoTime(session.startedAt),
    createdAt: isoTime(session.startedAt),
    serverNow: isoTime(world.now()),
    autoJoined: session.bookedFor !== null,
    ...progressOf(session, world.now()),
  })
  const ownSession = (id: string) =>
    findOwn(world.calls.botSessions, id, new SessionNotFound({ message: "There is no such session." }))
  const list = (ended: boolean) =>
    Effect.map(callersOwn(world.calls.botSessions), (own) =>
      own.filter((session) => hasEnded(session, world.now()) === ended).map(toWire),
    )

  /** A bot that replaces an earlier session continues in the thread of that session. */
  const namedThreadId = Effect.fnUntraced(function* (request: JoinCallRequest) {
    const previous = request.previousSessionId ? yield* ownSession(request.previousSessionId) : null
    const id = request.threadId ?? previous?.threadId ?? request.fallbackThreadId
    return id === undefined ? null : (yield* ownThread(world, id)).id
  })

  return {
    listActiveSessions: () => list(false),
    listEndedSessions: () => list(true),
    getSession: ({ params }) => Effect.map(ownSession(params.sessionId), toWire),
    joinCall: Effect.fnUntraced(function* ({ payload }) {
      const { meetingLink: link } = payload
      if (!isAcceptableMeetingUrl(link)) return yield* new InvalidMeetingLink({ message: "The link names no meeting." })
      const { id: ownerId } = yield* CurrentUser
      const workspaceId = yield* ownWorkspaceId(world, payload.workspaceId)
      const named = yield* namedThreadId(payload)
      const present = botAt(world, ownerId, link)
      if (present) return toWire(present)
      const title = payload.title || (meetingAt(world, ownerId, link)?.title ?? null)
      const threadId = named ?? world.threads.add({ ownerId, title: title || UNTITLED_CALL, workspaceId }).id
      return toWire(sendBot(world, { ownerId, threadId, title, link }))
    }),
    getTranscript: Effect.fnUntraced(function* ({ params }) {
      const session = yield* ownSession(params.sessionId)
      if (hasEnded(session, world.now())) return storedTranscriptOf(session, session.endedAt!)
      return yield* new TranscriptNotReady({ message: "The call hasn't ended yet." })
    }),
    leaveCall: ({ params }) =>
      Effect.map(ownSession(params.sessionId), (session) => {
        removeBot(world, session)
        return { ok: true }
      }),
  }
})
