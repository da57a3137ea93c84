import { Effect, Option } from "effect"
import { matchMeetingIdentity } from "#contract/meeting-link/meeting-key.ts"
import { sanitizeMeetingLinkForStorage } from "#contract/meeting-link/stored-link.ts"
import { orWarn } from "../../common/log-lines.ts"
import type { RecordingNoticeStore } from "../../shell/storage/file-stores.ts"
import type { RecordingNoticeEntry } from "../../shell/storage/persisted-entries.ts"

export const DEFAULT_RETENTION_MS = 600_000

/** How often a running capture renews its entry, so that it doesn't expire during a long call. */
export const RECORDING_NOTICE_KEEPALIVE_MS = DEFAULT_RETENTION_MS / 2

export type NoticeIdentity = Pick<
  RecordingNoticeEntry,
  "calendarEventId" | "linkSource" | "meetingLink" | "recallWindowId"
>

export interface RecordingNoticeGuard {
  readonly hydrate: Effect.Effect<void>
  /** Also renews the meeting's entry, like `touch`. */
  readonly alreadyPosted: (identity: NoticeIdentity, nowMs: number) => Effect.Effect<boolean>
  readonly recordPosted: (identity: NoticeIdentity, nowMs: number) => Effect.Effect<void>
  readonly touch: (identity: NoticeIdentity, nowMs: number) => Effect.Effect<void>
}

/** Remembers across restarts which meetings have the notice in their chat, so that it is posted only once. */
export const makeRecordingNoticeGuard = ({
  now = Date.now,
  retentionMillis = DEFAULT_RETENTION_MS,
  store,
}: {
  readonly store: RecordingNoticeStore
  readonly now?: (() => number) | undefined
  readonly retentionMillis?: number
}): RecordingNoticeGuard => {
  let entries: ReadonlyArray<RecordingNoticeEntry> = []

  const evict = (nowMs: number) => {
    entries = entries.filter(({ lastSeenAt }) => nowMs - lastSeenAt < retentionMillis)
  }

  /** Customers with an event each may meet the user in the same room, one right after the other. */
  const matches = (entry: RecordingNoticeEntry, identity: NoticeIdentity): boolean =>
    identity.calendarEventId === null
      ? entry.linkSource === identity.linkSource && matchMeetingIdentity(entry, identity)
      : entry.calendarEventId === identity.calendarEventId

  /** Renews the meeting's entry, and returns whether there is one. */
  const refresh = (identity: NoticeIdentity, nowMs: number): boolean => {
    evict(nowMs)
    entries = entries.map((entry) => (matches(entry, identity) ? { ...entry, lastSeenAt: nowMs } : entry))
    return entries.some((entry) => matches(entry, identity))
  }

  const persist = Effect.suspend(() => store.write(entries)).pipe(
    orWarn("recording notice guard: persist failed — keeping in-memory state", undefined),
  )

  const alreadyPosted = (identity: NoticeIdentity, nowMs: number) =>
    Effect.suspend(() => (refresh(identity, nowMs) ? Effect.as(persist, true) : Effect.succeed(false)))

  return {
    hydrate: store.read.pipe(
      Effect.map(Option.getOrElse(() => [])),
      orWarn("recording notice guard: hydrate failed — starting empty", []),
      Effect.map((stored) => {
        entries = stored
        evict(now())
      }),
    ),
    alreadyPosted,
    recordPosted: (identity, nowMs) =>
      Effect.suspend(() => {
        if (!refresh(identity, nowMs)) {
          const meetingLink = sanitizeMeetingLinkForStorage(identity.meetingLink)
          entries = [...entries, { ...identity, meetingLink, postedAt: nowMs, lastSeenAt: nowMs }]
        }
        return persist
      }),
    touch: (identity, nowMs) => Effect.asVoid(alreadyPosted(identity, nowMs)),
  }
}
