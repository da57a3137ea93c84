import { Effect } from "effect"
import { isAcceptableMeetingUrl, linksMatch } from "#contract/meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { BotSessionWire, JoinCallRequest } from "#web/api/calls/bot-session.ts"
import { InvalidMeetingLink, SessionNotFound } from "#web/api/calls/call-bot-errors.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread, ownWorkspaceId } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"
import { type BotSession, hasEnded, UNTITLED_CALL } from "./call.ts"

const ADMITTED_AFTER_MS = 3000
const RECORDING_AFTER_MS = 5000
const REMOVAL_TAKES_MS = 2000

/** A bot's way is read from the clock: no timer runs, and a test that owns the clock moves it along. */
const progressOf = ({ endedAt, startedAt }: BotSession, now: number) => {
  if (endedAt !== null && endedAt <= now) {
    const at = isoTime(endedAt)
    return { status: "ended", updatedAt: at, endedAt: at, providerRemoval: "confirmed", endReason: "removed" } as const
  }
  const leavingSince = endedAt === null ? null : endedAt - REMOVAL_TAKES_MS
  const steps = [
    { status: "active", since: startedAt + ADMITTED_AFTER_MS },
    { status: "recording", since: startedAt + RECORDING_AFTER_MS },
  ]
  const { since, status } = steps.findLast((step) => step.since <= (leavingSince ?? now)) ?? {
    status: "joining",
    since: startedAt,
  }
  return {
    status,
    updatedAt: isoTime(leavingSince ?? since),
    endedAt: null,
    providerRemoval: leavingSince === null ? null : ("pending" as const),
    joiningSince: status === "joining" ? isoTime(startedAt) : null,
  }
}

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
    autoJoined: false,
    ...progressOf(session, world.now()),
  })
  const ownSession = (id: string) =>
    findOwn(world.calls.botSessions, id, new SessionNotFound({ message: "There is no such session." }))
  const list = (ended: boolean) =>
    Effect.map(callersOwn(world.calls.botSessions), (own) =>
      own.filter((session) => hasEnded(session, world.now()) === ended).map(toWire),
    )

  /** A bot that is sent again carries on in the thread of the one before. */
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
      const { meetingLink: link, title = null } = payload
      if (!isAcceptableMeetingUrl(link)) return yield* new InvalidMeetingLink({ message: "The link names no meeting." })
      const { id: ownerId } = yield* CurrentUser
      const workspaceId = yield* ownWorkspaceId(world, payload.workspaceId)
      const named = yield* namedThreadId(payload)
      const own = yield* callersOwn(world.calls.botSessions)
      const present = own.find((session) => session.endedAt === null && linksMatch(session.link, link))
      if (present) return toWire(present)
      const threadId = named ?? world.threads.add({ ownerId, title: title || UNTITLED_CALL, workspaceId }).id
      return toWire(
        world.calls.addBotSession({ ownerId, threadId, title, link, platform: detectMeetingPlatform(link) }),
      )
    }),
    leaveCall: ({ params }) =>
      Effect.map(ownSession(params.sessionId), (session) => {
        world.calls.end(session, REMOVAL_TAKES_MS)
        return { ok: true }
      }),
  }
})
