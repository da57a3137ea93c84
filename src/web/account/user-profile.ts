import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import type { UserProfileUpdate } from "#web/api/account/user-profile.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

const userProfileAtom = ApiClient.query(UserSettingsGroup, "getUserProfile", { rereadOnFocus: true })

const sendChanges = (payload: UserProfileUpdate) =>
  ApiClient.mutation(UserSettingsGroup, "updateUserProfile")({ payload })

const SAVE_ERROR = new Error("Failed to update profile")

export const useUserProfile = () => {
  const { data, error, isLoading, refresh } = useQuery(userProfileAtom)
  const update = useWrite(sendChanges, { reread: refresh })
  return {
    profile: data ?? null,
    isLoading,
    error,
    refresh,
    updateProfile: async (changes: UserProfileUpdate): Promise<boolean> => (await update.run(changes)).ok,
    isSaving: update.isPending,
    saveError: update.error === null ? null : SAVE_ERROR,
  }
}
