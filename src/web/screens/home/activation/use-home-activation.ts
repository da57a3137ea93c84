import { Atom } from "effect/reactivity"
import { useEffect } from "react"
import { useCurrentUserId } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { DesktopSettingsGroup } from "#web/api/desktop/desktop-settings-group.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { activeMeetingQuery } from "#web/meetings/live/use-active-meeting.ts"
import { raiseActivationLatch, readActivationLatch } from "./activation-latch.ts"
import { ACTIVATION_FLOOR_COUNTS, homeActivation } from "./home-activation.ts"

const activeMeetingIdAtom = Atom.map(activeMeetingQuery, (result) => toRead(result).data?.id ?? null)

/** The user's recorded calls, counted again when a call ends while the page is open. */
const activationQuery = cachedAtom((get) => {
  get(activeMeetingIdAtom)
  return ApiClient.call(DesktopSettingsGroup, "getActivation", {})
})

/** How much of the desktop app's home is unlocked. */
export const useHomeActivation = () => {
  const { data, error, isLoading, isRefreshing } = useQuery(activationQuery)
  const userId = useCurrentUserId()
  const rawCompletedCallCount = error === null ? (data?.completedCallCount ?? null) : null
  const latched = userId === null ? null : readActivationLatch(userId)
  useEffect(() => {
    if (userId !== null && rawCompletedCallCount !== null) raiseActivationLatch(userId, rawCompletedCallCount)
  }, [userId, rawCompletedCallCount])

  return {
    activation: homeActivation(Math.max(rawCompletedCallCount ?? 0, latched ? ACTIVATION_FLOOR_COUNTS[latched] : 0)),
    rawCompletedCallCount,
    isLoading: isLoading || isRefreshing,
    /** Nothing says yet what is unlocked. */
    isIndeterminate: isLoading && latched === null,
  }
}
