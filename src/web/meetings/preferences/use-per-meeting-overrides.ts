import { useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { AsyncResult, type Atom } from "effect/reactivity"
import { useMemo, useState } from "react"
import type { OverrideScope } from "#contract/capture/recording-mode.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { idleResultAtom } from "#web/api/client/reactivity.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import type { PerMeetingOverrideInput, PerMeetingOverrideResponse } from "#web/api/desktop/per-meeting-override.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { MEETING_CALL_PREFERENCES_KEYS as reactivityKeys } from "#web/desktop/settings/use-desktop-settings.ts"
import { makeOverrideLookups } from "./override-lookups.ts"

export const NO_OVERRIDES: ReadonlyArray<PerMeetingOverrideResponse> = []

export const perMeetingOverridesQuery = ApiClient.query(DesktopShellGroup, "listPerMeetingOverrides", {
  reactivityKeys,
})
export const setPerMeetingOverrideMutation = ApiClient.mutation(DesktopShellGroup, "setPerMeetingOverride")
export const clearPerMeetingOverrideMutation = ApiClient.mutation(DesktopShellGroup, "clearPerMeetingOverride")

/** Some meetings can be set only for their whole series. */
export const isSeriesOnlyRefusal = (error: unknown): boolean => errorTagOf(error) === "OverrideTargetIsSeries"

const useOverrideWrites = () => {
  const [isSaving, setSaving] = useState(false)
  const [saveError, setSaveError] = useState<Error | null>(null)

  const writes = useMemo(() => {
    const save = async (write: Promise<unknown>, failureText: string) => {
      setSaving(true)
      setSaveError(null)
      try {
        await write
        return "saved"
      } catch (cause) {
        if (isSeriesOnlyRefusal(cause)) return "series_only"
        setSaveError(new Error(failureText, { cause }))
        return "failed"
      } finally {
        setSaving(false)
      }
    }
    return {
      setOverride: (payload: PerMeetingOverrideInput) =>
        save(setPerMeetingOverrideMutation({ payload, reactivityKeys }), "Failed to set per-meeting override"),
      clearOverride: async (overrideKey: string, scope?: OverrideScope): Promise<boolean> => {
        const write = clearPerMeetingOverrideMutation({ path: { overrideKey }, urlParams: { scope }, reactivityKeys })
        return (await save(write, "Failed to clear per-meeting override")) === "saved"
      },
    }
  }, [])

  return { ...writes, isSaving, saveError }
}

/** The meetings and series that are recorded otherwise than the account's default says. */
export const usePerMeetingOverrides = (enabled = true) => {
  const query: Atom.Atom<Atom.Type<typeof perMeetingOverridesQuery>> = enabled
    ? perMeetingOverridesQuery
    : idleResultAtom
  const result = useAtomValue(query)
  const overrides = AsyncResult.isSuccess(result) ? result.value : NO_OVERRIDES
  return {
    overrides,
    overridesReady: AsyncResult.isSuccess(result),
    overridesUnavailable: AsyncResult.isFailure(result),
    isLoading: AsyncResult.isInitial(result),
    ...useMemo(() => makeOverrideLookups(overrides), [overrides]),
    ...useOverrideWrites(),
    refresh: useAtomRefresh(query),
  }
}
