import type { AssistId, AssistSurface, AssistType } from "#contract/overlay/assist.ts"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"

export const DEFAULT_REMINDER_RETENTION_MS = 30 * 60_000

/** One occasion on which the app offered to record a call. */
export interface Assist {
  readonly assistId: AssistId
  readonly assistType: AssistType
  readonly surface?: AssistSurface
}

interface PendingReminder {
  readonly calendarEventId: string
  readonly meetingLink: string | null
  readonly assistId: AssistId
  readonly surface: AssistSurface
}

export interface AssistRegistry {
  readonly registerPendingReminder: (entry: PendingReminder) => void
  /** Returns and removes the meeting's earliest reminder. */
  readonly takeForSession: (meetingLink: string | null) => Assist | null
  readonly clear: () => void
}

export interface AssistRegistryDeps {
  readonly now?: (() => number) | undefined
  readonly retentionMillis?: number
}

/** Remembers the reminders that call cards showed, so that a recording can be attributed to the one that led to it. */
export const makeAssistRegistry = (deps: AssistRegistryDeps = {}): AssistRegistry => {
  const { now = Date.now, retentionMillis = DEFAULT_REMINDER_RETENTION_MS } = deps
  const pending = new Map<string, PendingReminder & { readonly registeredAt: number }>()

  const evictStale = (): void => {
    const oldest = now() - retentionMillis
    for (const [eventId, { registeredAt }] of pending) if (registeredAt < oldest) pending.delete(eventId)
  }

  return {
    registerPendingReminder: (entry) => {
      evictStale()
      pending.set(entry.calendarEventId, { ...entry, registeredAt: now() })
    },
    takeForSession: (meetingLink) => {
      evictStale()
      if (meetingLink === null) return null
      const found = [...pending.values()].find(
        (entry) => entry.meetingLink !== null && linksMatch(entry.meetingLink, meetingLink),
      )
      if (!found) return null
      pending.delete(found.calendarEventId)
      return { assistId: found.assistId, assistType: "meeting_reminder", surface: found.surface }
    },
    clear: () => pending.clear(),
  }
}
