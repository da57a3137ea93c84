import { randomUUID } from "node:crypto"
import { type UserId, UtteranceId } from "#contract/common/identifiers.ts"
import type { RecordingSessionKind } from "#contract/capture/recording-session.ts"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { LiveParticipant, ParticipantEventMessage } from "#web/api/calls/live-participant.ts"
import type { ParticipantEventBody, SessionTranscriptBody } from "#web/api/desktop/ingestion.ts"
import type { DesktopSessionCreateRequest } from "#web/api/desktop/recording-session-wire.ts"
import type { StoreDeps } from "../events.ts"
import { isColleague, type Person } from "../people/people-store.ts"
import { isoTime } from "../time.ts"
import { ARRIVAL_TAKES_MS } from "./bot-progress.ts"
import type { Attendee, BotSession, Call, Recording } from "./call.ts"

export type NewBotSession = Pick<BotSession, "link" | "ownerId" | "platform" | "threadId" | "title"> &
  Partial<Pick<BotSession, "bookedFor">>

/** An update without an utterance id continues the speaker's unfinished utterance. */
const isSameUtterance = (held: TranscriptSegmentMessage, update: TranscriptSegmentMessage) =>
  held.utteranceId === update.utteranceId &&
  (update.utteranceId !== undefined || (held.participantId === update.participantId && held.type === "partial"))

/** Posts may be repeated or arrive out of order, so only a different final text replaces a final one. */
const supersedes = (update: TranscriptSegmentMessage, held: TranscriptSegmentMessage) =>
  held.type === "partial" || (update.type === "complete" && update.text !== held.text)

const roleOf = (owner: Person, email: string | null): LiveParticipant["role"] => {
  if (email === null) return "unknown"
  return isColleague(owner, email) ? "seller" : "buyer"
}

/** The calls recorded by the desktop app or a bot, with their transcripts and participants. */
export const makeCallStore = ({ after, now, publish }: StoreDeps, people: ReadonlyMap<UserId, Person>) => {
  const recordings: Array<Recording> = []
  const botSessions: Array<BotSession> = []
  const ownerOf = ({ ownerId }: Call) => people.get(ownerId)!
  const inCall = (call: Call) => ({ organizationId: ownerOf(call).organizationId, botSessionId: call.id })
  const announce = (type: "ended" | "started", call: Call) =>
    publish({ to: call.ownerId, stream: "calls", event: { type, call } })
  const beginning = () => ({
    id: randomUUID(),
    meetingId: randomUUID(),
    startedAt: now(),
    endedAt: null,
    transcript: [],
    attendees: new Map(),
    whisper: null,
  })
  const participantEvent = (
    call: Call,
    eventType: ParticipantEventMessage["eventType"],
    { observedAt, participant }: Attendee,
  ): ParticipantEventMessage => ({ ...inCall(call), eventType, participant, timestamp: isoTime(observedAt) })

  return {
    recordings,
    botSessions,
    /** When the desktop app of each user last sent a request. */
    desktopHeardAt: new Map<UserId, number>(),
    /** Both kinds, oldest first. */
    all: (): ReadonlyArray<Call> =>
      [...recordings, ...botSessions].toSorted((one, other) => one.startedAt - other.startedAt),

    addRecording: (ownerId: UserId, request: DesktopSessionCreateRequest, kind: RecordingSessionKind = "meeting") => {
      const { meetingLink: link = null, meetingTitle: title = null, platform = null, threadId = null } = request
      const about = { ownerId, threadId, title, link, platform, kind, request }
      const recording: Recording = { ...beginning(), ...about, source: "desktop", healthReports: [], pausedAt: null }
      recordings.push(recording)
      announce("started", recording)
      return recording
    },

    /** Only the record: `sendBot` also plays the call. */
    addBotSession: (about: NewBotSession, admittedAfterMs = ARRIVAL_TAKES_MS) => {
      const way = { admittedAfterMs, bookedFor: null, ending: "call_over" } as const
      const session: BotSession = { ...beginning(), ...way, ...about, source: "bot" }
      botSessions.push(session)
      announce("started", session)
      return session
    },

    /** Does nothing if the call has already ended. `inMs` is for a bot, which takes a moment to leave. */
    end: (call: Call, inMs = 0): void => {
      if (call.endedAt !== null) return
      call.endedAt = now() + inMs
      if (inMs === 0) announce("ended", call)
      else after(inMs, () => announce("ended", call))
    },

    addUtterance: (call: Call, body: SessionTranscriptBody): void => {
      const { isFinal, participantId, participantName = null, spokenStartRelative, text, utteranceId } = body
      const update: TranscriptSegmentMessage = {
        ...inCall(call),
        participantId,
        participantName,
        text,
        timestamp: isoTime(now()),
        type: isFinal ? "complete" : "partial",
        ...(utteranceId !== undefined && { utteranceId: UtteranceId.make(utteranceId) }),
        ...(spokenStartRelative !== undefined && { spokenStartRelative }),
      }
      const place = call.transcript.findLastIndex((held) => isSameUtterance(held, update))
      if (place === -1) call.transcript.push(update)
      else if (supersedes(update, call.transcript[place]!)) call.transcript[place] = update
      else return
      publish({ to: call.id, stream: "transcript", event: update })
    },

    /** Events may arrive out of order; the one that was observed last holds. */
    observeParticipant: (call: Call, body: ParticipantEventBody): void => {
      const observedAt = new Date(body.observedAt).getTime()
      const held = call.attendees.get(body.sourceParticipantId)
      if (held && held.observedAt > observedAt) return
      const email = body.email ?? held?.participant.email ?? null
      const participant: LiveParticipant = {
        providerId: held?.participant.providerId ?? call.attendees.size + 1,
        name: body.label ?? held?.participant.name ?? null,
        email,
        isHost: body.isHost,
        role: roleOf(ownerOf(call), email),
        platform: body.platform ?? null,
        status: body.kind === "leave" ? "departed" : "active",
      }
      const attendee = { participant, observedAt }
      call.attendees.set(body.sourceParticipantId, attendee)
      publish({ to: call.id, stream: "participants", event: participantEvent(call, body.kind, attendee) })
    },

    /** A join for everybody who is there, for a reader that begins in the middle of the call. */
    joinsOfPresent: (call: Call): ReadonlyArray<ParticipantEventMessage> =>
      [...call.attendees.values()]
        .filter(({ participant }) => participant.status === "active")
        .map((attendee) => participantEvent(call, "join", attendee)),
  }
}
