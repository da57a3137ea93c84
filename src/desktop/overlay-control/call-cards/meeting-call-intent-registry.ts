import type { ThreadId } from "#contract/common/identifiers.ts"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import { FIRING_WINDOW_MS, LIVE_END_GRACE_MS } from "./meeting-times.ts"

const HOUR_MS = 3_600_000
const MAX_INTENT_LIFETIME_MS = 24 * HOUR_MS
export const UNREADABLE_END_LIFETIME_MS = HOUR_MS + LIVE_END_GRACE_MS
/** How long before its meeting a start counts as due: from the earliest call card on, plus a minute. */
const SHARED_ROOM_DUE_LEAD_MS = FIRING_WINDOW_MS + 60_000

export interface MeetingCallIntentKey {
  readonly calendarEventId: string
  readonly meetingLink: string
  readonly seriesId: string | null
}

/** The user asked to transcribe a meeting whose call wasn't open yet. */
export interface StartIntent {
  readonly kind: "start"
  /** "overruled_mode": the user has started it although it is set to "Don't record". */
  readonly authorizedBy: "bot_unavailable_fallback" | "notetaker" | "overruled_mode"
  /** Null if the meeting's own thread is meant. */
  readonly threadId: ThreadId | null
  readonly startsAtMs: number
}

/** The user turned a call card down by only joining the call. */
export interface DeclinedIntent {
  readonly kind: "declined"
  readonly offered: "local_recording" | "agent"
}

export type MeetingCallIntent = StartIntent | DeclinedIntent

/** `key` and `intent` are new objects at every `set`, so comparing their identity reveals a replacement. */
export interface MeetingCallIntentEntry<Intent extends MeetingCallIntent = MeetingCallIntent> {
  readonly key: MeetingCallIntentKey
  readonly intent: Intent
  readonly armedAtMs: number
}

export type StartIntentEntry = MeetingCallIntentEntry<StartIntent>

export interface IntentLookup {
  readonly calendarEventId: string | null
  readonly meetingLink: string | null
}

export interface MeetingCallIntentRegistry {
  readonly set: (key: MeetingCallIntentKey, intent: MeetingCallIntent, expiresAtMs: number) => void
  readonly get: (lookup: IntentLookup) => MeetingCallIntent | null
  /** Looks up the calendar event if one is given, and otherwise the link, if that identifies a single meeting. */
  readonly match: (lookup: IntentLookup) => MeetingCallIntentEntry | null
  /** The calendar events whose calls are transcribed as soon as the user joins. */
  readonly requestedEventIds: () => ReadonlyArray<string>
  readonly clear: (key: Pick<MeetingCallIntentKey, "calendarEventId">) => void
  readonly clearStartsFor: (lookup: IntentLookup) => ReadonlyArray<StartIntentEntry>
  readonly spendStarts: (isSpent: (entry: StartIntentEntry) => boolean) => ReadonlyArray<StartIntentEntry>
  readonly dueStartsOnLink: (meetingLink: string) => ReadonlyArray<StartIntentEntry>
  /** Forgets that the user has turned down the recording of any meeting. */
  readonly clearDeclined: () => void
  /** Whether the user has turned down the recording of any meeting on the link since then. */
  readonly hasDeclinedOnLink: (meetingLink: string, sinceMs: number) => boolean
  /** Increases with every `clearAll`, so that a start in progress can detect that its session has ended. */
  readonly epoch: () => number
  /** Returns the number of intents that hadn't expired. */
  readonly clearAll: () => number
}

interface StoredIntent {
  readonly entry: MeetingCallIntentEntry
  readonly expiresAtMs: number
}

/** A user who declined the agent hasn't declined a recording on this computer. */
export const decidesNothingAtDetection = (intent: MeetingCallIntent): boolean =>
  intent.kind === "declined" && intent.offered === "agent"

export const isStart = (entry: MeetingCallIntentEntry | null): entry is StartIntentEntry =>
  entry?.intent.kind === "start"

/** Keeps the user's advance decisions about meetings until their calls are detected or the decisions expire. */
export const makeMeetingCallIntentRegistry = ({
  now,
  onChange,
  onExpired,
}: {
  readonly now: () => number
  readonly onChange?: () => void
  readonly onExpired?: (entry: MeetingCallIntentEntry) => void
}): MeetingCallIntentRegistry => {
  const stored = new Map<string, StoredIntent>()
  let epoch = 0

  const remove = (calendarEventId: string): void => {
    if (stored.delete(calendarEventId)) onChange?.()
  }

  /** Removes expired intents whenever the others are read, so that no timers are needed. */
  const liveEntries = (): ReadonlyArray<MeetingCallIntentEntry> => {
    const time = now()
    for (const [calendarEventId, { entry, expiresAtMs }] of stored) {
      if (expiresAtMs >= time) continue
      remove(calendarEventId)
      onExpired?.(entry)
    }
    return Array.from(stored.values(), ({ entry }) => entry)
  }

  const dueAmong = (entries: ReadonlyArray<MeetingCallIntentEntry>, meetingLink: string) => {
    const horizon = now() + SHARED_ROOM_DUE_LEAD_MS
    return entries
      .filter(isStart)
      .filter(({ intent, key }) => intent.startsAtMs <= horizon && linksMatch(key.meetingLink, meetingLink))
  }

  const isDeclined = ({ intent }: MeetingCallIntentEntry): boolean =>
    intent.kind === "declined" && !decidesNothingAtDetection(intent)

  const declinedAmong = (entries: ReadonlyArray<MeetingCallIntentEntry>, meetingLink: string) =>
    entries.filter((entry) => isDeclined(entry) && linksMatch(entry.key.meetingLink, meetingLink))

  const match: MeetingCallIntentRegistry["match"] = ({ calendarEventId, meetingLink }) => {
    const entries = liveEntries()
    if (calendarEventId !== null) return stored.get(calendarEventId)?.entry ?? null
    if (meetingLink === null) return null
    const [due, ...alsoDue] = dueAmong(entries, meetingLink)
    // With several due meetings on one link, it is unknown which of them the call belongs to.
    if (due) return alsoDue.length === 0 ? due : null
    return declinedAmong(entries, meetingLink)[0] ?? null
  }

  const spendStarts: MeetingCallIntentRegistry["spendStarts"] = (isSpent) => {
    const spent = liveEntries()
      .filter(isStart)
      .filter((entry) => isSpent(entry))
    for (const { key } of spent) remove(key.calendarEventId)
    return spent
  }

  return {
    set: (key, intent, expiresAtMs) => {
      const time = now()
      const requested = Number.isFinite(expiresAtMs) ? expiresAtMs : time + UNREADABLE_END_LIFETIME_MS
      stored.set(key.calendarEventId, {
        entry: { key: { ...key }, intent: { ...intent }, armedAtMs: time },
        expiresAtMs: Math.min(requested, time + MAX_INTENT_LIFETIME_MS),
      })
      onChange?.()
    },
    get: (lookup) => match(lookup)?.intent ?? null,
    match,
    requestedEventIds: () =>
      liveEntries()
        .filter(isStart)
        .map(({ key }) => key.calendarEventId),
    clear: ({ calendarEventId }) => remove(calendarEventId),
    clearStartsFor: ({ calendarEventId, meetingLink }) =>
      spendStarts(({ key }) =>
        calendarEventId === null ? linksMatch(key.meetingLink, meetingLink) : key.calendarEventId === calendarEventId,
      ),
    spendStarts,
    dueStartsOnLink: (meetingLink) => dueAmong(liveEntries(), meetingLink),
    clearDeclined: () => {
      for (const { key } of liveEntries().filter(isDeclined)) remove(key.calendarEventId)
    },
    hasDeclinedOnLink: (meetingLink, sinceMs) =>
      declinedAmong(liveEntries(), meetingLink).some(({ armedAtMs }) => armedAtMs >= sinceMs),
    epoch: () => epoch,
    clearAll: () => {
      const { length } = liveEntries()
      stored.clear()
      epoch++
      onChange?.()
      return length
    },
  }
}
