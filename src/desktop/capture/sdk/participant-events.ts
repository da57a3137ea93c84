import type { DesktopParticipantEvent, DesktopParticipantEventKind } from "#contract/capture/transcript.ts"
import { logInfo, NONE } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { RecallParticipantEvent, RecallRealtimeEvent } from "./recall-events.ts"
import { makePayloadReader } from "./sdk-subscription.ts"

const MAX_SOURCE_PARTICIPANT_ID_LENGTH = 256

const KIND_BY_EVENT = new Map<string, DesktopParticipantEventKind>([
  [RecallRealtimeEvent.ParticipantJoin, "join"],
  [RecallRealtimeEvent.ParticipantUpdate, "update"],
  [RecallRealtimeEvent.ParticipantLeave, "leave"],
])

/** The SDK's id of a participant as text; null for one that the backend would reject. */
export const participantKeyOf = (id: number | string | null | undefined): string | null => {
  const key = String(id ?? "")
  return key.length >= 1 && key.length <= MAX_SOURCE_PARTICIPANT_ID_LENGTH ? key : null
}

/** Returns null for other real-time events, malformed ones, and those without a usable participant id. */
export const decodeParticipantEvent = (
  event: string,
  payload: unknown,
  { now, runFork }: { readonly now: () => number; readonly runFork: RunFork },
): DesktopParticipantEvent | null => {
  const kind = KIND_BY_EVENT.get(event)
  if (!kind) return null
  const read = makePayloadReader(RecallParticipantEvent, `Rejected malformed participant ${kind} payload`, runFork)
  const decoded = read(payload)
  if (!decoded) return null

  const { participant, timestamp } = decoded.data?.data ?? {}
  const label = participant?.name || null
  const email = participant?.email || null
  const isHost = participant?.is_host === true
  runFork(
    logInfo(`Recall participant ${kind} received`, {
      participantId: String(participant?.id ?? NONE),
      isHost: String(isHost),
      hasName: String(label !== null),
      hasEmail: String(email !== null),
      windowId: decoded.window?.id ?? NONE,
    }),
  )

  const sourceParticipantId = participantKeyOf(participant?.id)
  if (sourceParticipantId === null) return null
  const reportedAt = Date.parse(timestamp?.absolute ?? "")
  const observedAt = Number.isFinite(reportedAt) ? reportedAt : now()
  return { kind, sourceParticipantId, label, email, isHost, platform: participant?.platform || null, observedAt }
}
