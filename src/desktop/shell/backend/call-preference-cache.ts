import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"

const DEFAULT_RETENTION_MS = 24 * 3_600_000

export interface CallPreferenceCache {
  readonly remember: (preferences: ReadonlyArray<MeetingCallPreference>) => void
  readonly lastKnown: (calendarEventId: string) => MeetingCallPreference | null
  readonly clear: () => void
}

/** The call preferences as they were last read, so that a call card can still be chosen when a later read fails. */
export const makeCallPreferenceCache = ({
  now,
  retentionMs = DEFAULT_RETENTION_MS,
}: {
  readonly now: () => number
  readonly retentionMs?: number
}): CallPreferenceCache => {
  const entries = new Map<string, { readonly preference: MeetingCallPreference; readonly readAt: number }>()
  return {
    remember: (preferences) => {
      const readAt = now()
      for (const [id, entry] of entries) if (readAt - entry.readAt > retentionMs) entries.delete(id)
      for (const preference of preferences) {
        // A record without a mode must not overwrite the mode that is known.
        if (preference.effectiveMode !== null) entries.set(preference.calendarEventId, { preference, readAt })
      }
    },
    lastKnown: (calendarEventId) => entries.get(calendarEventId)?.preference ?? null,
    clear: () => entries.clear(),
  }
}
