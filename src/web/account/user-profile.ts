import { useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { Cause } from "effect"
import { AsyncResult } from "effect/reactivity"
import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import type { UserProfileUpdate } from "#web/api/account/user-profile.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isReading } from "./read-states.ts"
import { useSave } from "./use-save.ts"

const userProfileAtom = ApiClient.query(UserSettingsGroup, "getUserProfile", {})

const sendChanges = (payload: UserProfileUpdate) =>
  ApiClient.mutation(UserSettingsGroup, "updateUserProfile")({ payload })

export const useUserProfile = () => {
  const result = useAtomValue(userProfileAtom)
  const refresh = useAtomRefresh(userProfileAtom)
  const { save, isSaving, error } = useSave(sendChanges, "Failed to update profile", refresh)
  return {
    profile: AsyncResult.isSuccess(result) ? result.value : null,
    isLoading: isReading(result),
    error: AsyncResult.isFailure(result) ? Cause.squash(result.cause) : null,
    refresh,
    updateProfile: save,
    isSaving,
    saveError: error,
  }
}
