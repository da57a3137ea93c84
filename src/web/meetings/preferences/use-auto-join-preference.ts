import { useRef } from "react"
import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import { optimisticValue } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { autoJoinPreferenceQuery, saveAutoJoinMode } from "#web/connectors/calendar/auto-join-preference.ts"

const optimistic = (mode: AutoJoinMode) => optimisticValue(autoJoinPreferenceQuery, { mode, enabled: mode !== "off" })

/** Whether the bot joins the user's calendar meetings by itself. */
export const useAutoJoinPreference = () => {
  const { data, isLoading, refresh } = useQuery(autoJoinPreferenceQuery)
  const save = useWrite(saveAutoJoinMode, { key: "auto-join-preference", optimistic })
  // Not `save.isPending`, which a second click before the next render wouldn't see.
  const isInFlight = useRef(false)

  /** Answers whether the mode was saved. A change during a save is refused, not queued. */
  const setMode = async (next: AutoJoinMode): Promise<boolean> => {
    if (isInFlight.current) return false
    isInFlight.current = true
    const result = await save.run(next)
    isInFlight.current = false
    if (!result.ok && !result.isAbandoned)
      console.warn("[useAutoJoinPreference] setMode failed", { error: result.error })
    return result.ok
  }

  const mode = data?.mode ?? null
  return {
    mode,
    isEnabled: mode !== null && mode !== "off",
    isLoading,
    isSaving: save.isPending,
    setMode,
    toggle: (isOn: boolean) => setMode(isOn ? "all_meetings" : "off"),
    refresh,
  }
}
