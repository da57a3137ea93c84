/*
 * Adds side effects to the calendar connection: it compares each settled state with the last one
 * seen and acts on the difference. The hook waits until nothing is loading or unavailable, then
 * hands the state to `observe`, which keeps the previous observation in an atom shared by the
 * mounted views. From the two it decides on the first sync, the analytics events and switching
 * auto-join off. Failures to connect are reported by a separate effect, which follows the error
 * text.
 */
import { RegistryContext, useAtomMount } from "@effect/atom-react"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { use, useEffect, useEffectEvent } from "react"
import { CalendarGroup } from "#web/api/calendar/calendar-group.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { autoJoinPreferenceQuery, saveAutoJoinMode } from "./auto-join-preference.ts"
import { calendarFailureProperties } from "./calendar-failures.ts"
import { calendarIntegrationName } from "./calendar-integrations.ts"
import { takeCalendarOAuthReturn } from "./calendar-oauth-return.ts"
import { useCalendarConnection } from "./use-calendar-connection.ts"

export const CALENDAR_INTEGRATION_KEY = "calendar-integration"

const syncCalendarMutation = ApiClient.mutation(CalendarGroup, "syncCalendar")

/**
 * The two differ when a calendar is still held but can't be used: `held` names it while
 * `connected` is false.
 */
interface Observation {
  readonly connected: boolean
  readonly held: CalendarProvider | null
}

/** Shared by the mounted views, so that each change is acted on once however many of them see it. */
const lastObservationAtom = Atom.make<Observation | null>(null)

const logCalendarFailure = (text: string) => (error: unknown) => console.warn(text, { error })

/**
 * `previous` is null at the first observation, which counts neither as a new connection nor as a
 * loss.
 */
const observe = (registry: AtomRegistry.AtomRegistry, { connected, held }: Observation): void => {
  const { trackEvent } = getAnalytics()
  const previous = registry.get(lastObservationAtom)
  // Stored before anything is acted on. The next mounted view to report the same state then finds
  // it as `previous`, so one change doesn't send its events twice.
  registry.set(lastObservationAtom, { connected, held })

  if (connected) {
    // Runs when the first observation is already connected, as after the page loads. A failed sync
    // is only logged and doesn't hold up the events below.
    if (!previous) syncCalendarMutation().catch(logCalendarFailure("calendar-integration: initial sync failed"))
    const isFromOAuth = takeCalendarOAuthReturn(registry, CALENDAR_INTEGRATION_KEY)
    if (isFromOAuth && held) trackEvent("calendar.oauth.completed", { integration: calendarIntegrationName(held) })
    // A first observation that is connected without an OAuth return sends no event, as nothing
    // changed. Going from not connected to connected without such a return counts as "restored".
    if (isFromOAuth || previous?.connected === false) {
      trackEvent("calendar.connected", { source: isFromOAuth ? "oauth" : "restored" })
    }
  } else if (previous?.held && held === null) {
    // Reached only when a calendar was held and none is now. One that is still held but no longer
    // connected keeps its auto-join setting and sends no event.
    trackEvent("calendar.disconnected", { source: "user_initiated" })
    registry.refresh(autoJoinPreferenceQuery)
    saveAutoJoinMode("off").catch(logCalendarFailure("calendar-integration: auto-join off fallback failed"))
  }
}

/**
 * `useCalendarConnection` with what follows from its changes: the first sync, analytics, and auto-join switched off
 * when the calendar goes. A view that only reads takes `useCalendarConnectionStatus`, which loads less code.
 */
export const useCalendarIntegration = () => {
  const registry = use(RegistryContext)
  const calendar = useCalendarConnection()
  const { error, failedProvider, isConnected, microsoftFailureReason, provider } = calendar

  // Atoms without keepAlive can be dropped once nothing uses them. Mounting this one keeps the
  // last observation for as long as some view is there; otherwise each change could look like the
  // first.
  useAtomMount(lastObservationAtom)
  // While loading or after a failed read, the values can look like a calendar that is gone.
  // Observing them would send a false disconnect and switch auto-join off.
  const isSettled = !calendar.isLoading && !calendar.statusUnavailable
  useEffect(() => {
    if (isSettled) observe(registry, { connected: isConnected, held: provider })
  }, [registry, isSettled, isConnected, provider])

  // An effect event reads the current provider and reason without making them dependencies, so a
  // change in those alone doesn't report the same failure again.
  const reportFailure = useEffectEvent((message: string) => {
    if (!failedProvider) return
    const failure = { message, provider: failedProvider, microsoftReason: microsoftFailureReason }
    getAnalytics().trackEvent("calendar.oauth.failed", calendarFailureProperties(failure))
  })
  // Runs when the text changes. Microsoft's connect clears its failure before each try, so the
  // same text coming back after that is reported as a new failure.
  useEffect(() => {
    if (error) reportFailure(error)
  }, [error])

  return calendar
}
