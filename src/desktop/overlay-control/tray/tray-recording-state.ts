import type { TrayInProgressFeedEntry } from "#contract/overlay/tray.ts"
import type { Cancel, Schedule } from "../../common/timers.ts"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"

const BOT_STOPPING_TIMEOUT_MS = 30_000
const START_PENDING_TIMEOUT_MS = 30_000

interface TrayRecordingStateDeps {
  readonly onChange: () => void
  readonly scheduleTimeout: Schedule
}

const contentEqual = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/** Marks rows whose command was sent to the web app. Marks expire, in case the command was lost. */
const makeExpiringMarks = (lifetimeMs: number, { onChange, scheduleTimeout }: TrayRecordingStateDeps) => {
  const timers = new Map<string, Cancel>()
  const keepOnly = (keys: ReadonlySet<string>): void => {
    for (const [key, cancel] of timers) {
      if (keys.has(key)) continue
      cancel()
      timers.delete(key)
    }
  }
  return {
    mark: (key: string): void => {
      if (timers.has(key)) return
      const expire = () => {
        timers.delete(key)
        onChange()
      }
      timers.set(key, scheduleTimeout(expire, lifetimeMs))
      onChange()
    },
    keepOnly,
    clear: (): void => keepOnly(new Set()),
    keys: (): ReadonlySet<string> => new Set(timers.keys()),
  }
}

/** What the tray knows about recordings and meetings. */
export const makeTrayRecordingState = (deps: TrayRecordingStateDeps) => {
  const stopping = makeExpiringMarks(BOT_STOPPING_TIMEOUT_MS, deps)
  const pendingStart = makeExpiringMarks(START_PENDING_TIMEOUT_MS, deps)
  let entries: ReadonlyArray<TrayInProgressFeedEntry> = []
  let overEventIds: ReadonlyArray<string> = []
  let calendarMeetings: ReadonlyArray<CalendarMeeting> = []
  let rendererAlive = true
  let closed = false

  const setEntries = (next: ReadonlyArray<TrayInProgressFeedEntry>): void => {
    entries = next
    stopping.keepOnly(new Set(next.map(({ key }) => key)))
    deps.onChange()
  }

  return {
    entries: () => entries,
    calendarMeetings: () => calendarMeetings,
    overEventIds: () => overEventIds,
    rendererAlive: () => rendererAlive,
    stoppingKeys: stopping.keys,
    pendingStartKeys: pendingStart.keys,

    /** Any snapshot shows that the web app is alive. */
    applySnapshot: (snapshot: ReadonlyArray<TrayInProgressFeedEntry>, over: ReadonlyArray<string> = []): void => {
      if (closed || (rendererAlive && contentEqual([snapshot, over], [entries, overEventIds]))) return
      rendererAlive = true
      overEventIds = over
      setEntries(snapshot)
    },
    markRendererGone: (): void => {
      if (closed) return
      rendererAlive = false
      pendingStart.clear()
      setEntries([])
    },
    markBotStopping: (key: string): void => {
      if (!closed && entries.some((entry) => entry.key === key)) stopping.mark(key)
    },
    setCalendarMeetings: (meetings: ReadonlyArray<CalendarMeeting>): void => {
      if (closed) return
      calendarMeetings = meetings
      deps.onChange()
    },
    clearCalendarData: (): void => {
      if (closed) return
      calendarMeetings = []
      overEventIds = []
      pendingStart.clear()
      deps.onChange()
    },
    markStartPending: (calendarEventId: string): void => {
      if (!closed) pendingStart.mark(calendarEventId)
    },
    /** Keeps only the marks of these meetings. Called during a redraw, so it doesn't trigger another. */
    settleStartPending: pendingStart.keepOnly,
    shutdown: (): void => {
      closed = true
      stopping.clear()
      pendingStart.clear()
    },
  }
}

export type TrayRecordingState = ReturnType<typeof makeTrayRecordingState>
