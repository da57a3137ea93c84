import { useMemo } from "react"
import type { OverrideScope } from "#contract/capture/recording-mode.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DesktopSettingsGroup } from "#web/api/desktop/desktop-settings-group.ts"
import type { PerMeetingOverrideInput, PerMeetingOverrideResponse } from "#web/api/desktop/per-meeting-override.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import {
  MEETING_CALL_PREFERENCES_KEYS as reactivityKeys,
  notifySettingsChanged,
  RECORDING_READ_RETRY,
} from "#web/desktop/settings/use-desktop-settings.ts"
import { makeOverrideLookups } from "./override-lookups.ts"

export const NO_OVERRIDES: ReadonlyArray<PerMeetingOverrideResponse> = []

export const perMeetingOverridesQuery = ApiClient.query(DesktopSettingsGroup, "listPerMeetingOverrides", {
  reactivityKeys,
})
export const setPerMeetingOverrideMutation = ApiClient.mutation(DesktopSettingsGroup, "setPerMeetingOverride")
export const clearPerMeetingOverrideMutation = ApiClient.mutation(DesktopSettingsGroup, "clearPerMeetingOverride")

/** Some meetings can be set only for their whole series. */
export const isSeriesOnlyRefusal = (error: unknown): boolean => errorTagOf(error) === "OverrideTargetIsSeries"

const SET_ERROR = new Error("Failed to set per-meeting override")
const CLEAR_ERROR = new Error("Failed to clear per-meeting override")

export type OverrideChange =
  | { readonly set: PerMeetingOverrideInput }
  | { readonly clear: string; readonly scope: OverrideScope | undefined }

/** The key of every write that changes a meeting's mode, so that the last choice counts wherever it was made. */
export const MODE_WRITES = "meeting-mode"

/** For a write that has the key `MODE_WRITES` itself. Others take the hook's `setOverride` and `clearOverride`. */
export const sendOverrideChange = async (change: OverrideChange): Promise<"saved" | "series_only"> => {
  try {
    if ("set" in change) await setPerMeetingOverrideMutation({ payload: change.set, reactivityKeys })
    else
      await clearPerMeetingOverrideMutation({
        path: { overrideKey: change.clear },
        urlParams: { scope: change.scope },
        reactivityKeys,
      })
    return "saved"
  } catch (error) {
    if (isSeriesOnlyRefusal(error)) return "series_only"
    throw "set" in change ? SET_ERROR : CLEAR_ERROR
  } finally {
    // The meeting may be running. Also after a failure: a save whose answer was lost may have succeeded.
    notifySettingsChanged()
  }
}

const useOverrideWrites = () => {
  const { error, isPending, run } = useWrite(sendOverrideChange, { key: MODE_WRITES })
  const writes = useMemo(() => {
    const save = async (change: OverrideChange) => {
      const result = await run(change)
      return result.ok ? result.value : "failed"
    }
    return {
      setOverride: (set: PerMeetingOverrideInput) => save({ set }),
      clearOverride: async (clear: string, scope?: OverrideScope) => (await save({ clear, scope })) === "saved",
    }
  }, [run])
  return { ...writes, isSaving: isPending, saveError: error instanceof Error ? error : null }
}

/** The meetings and series that are recorded otherwise than the account's default says. */
export const usePerMeetingOverrides = (enabled = true) => {
  const query = enabled ? perMeetingOverridesQuery : null
  const { data, error, isLoading, refresh } = useQuery(query, { retry: RECORDING_READ_RETRY })
  // After a failed read the modes count as unknown: an older list might record a call that is set to "Don't record".
  const known = error === null ? data : undefined
  const overrides = known ?? NO_OVERRIDES
  return {
    overrides,
    overridesReady: known !== undefined,
    overridesUnavailable: error !== null,
    isLoading,
    ...useMemo(() => makeOverrideLookups(overrides), [overrides]),
    ...useOverrideWrites(),
    refresh,
  }
}
