import { useCallback } from "react"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { MEETING_CALL_PREFERENCES_KEYS } from "#web/desktop/settings/use-desktop-settings.ts"

export const HOUR_MS = 3_600_000
export const CALL_PREFERENCES_DAYS = 7
export const CALL_PREFERENCES_LEAD_MS = 15 * 60_000

/** It moves by whole hours, so that all views share one read. */
export const callPreferencesWindow = (now = Date.now()) => {
  const hourStart = Math.floor(now / HOUR_MS) * HOUR_MS
  return {
    start: new Date(hourStart - CALL_PREFERENCES_LEAD_MS),
    end: new Date(hourStart + CALL_PREFERENCES_DAYS * 24 * HOUR_MS),
  }
}

export const callPreferencesQuery = () =>
  ApiClient.query(CallBotsGroup, "getMeetingCallPreferences", {
    urlParams: callPreferencesWindow(),
    reactivityKeys: MEETING_CALL_PREFERENCES_KEYS,
  })

interface Options {
  readonly enabled: boolean
  readonly userId: string | null
}

/** How the backend will record each meeting of the coming week. */
export const useMeetingCallPreferences = ({ enabled, userId }: Options) => {
  const query = enabled && userId !== null ? callPreferencesQuery() : null
  // The last answer bridges the turn of the hour.
  const { data, error, refresh } = useQuery(query, { keepPrevious: true })
  const preferences = data?.meetings ?? null
  return {
    getPreference: useCallback(
      ({ id }: { readonly id: string }) => preferences?.find(({ calendarEventId }) => calendarEventId === id) ?? null,
      [preferences],
    ),
    ready: preferences !== null,
    unavailable: preferences === null && error !== null,
    refresh,
  }
}
