import { UserStateResetGroup } from "#web/api/account/user-state-reset-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"

const sendReset = ApiClient.mutation(UserStateResetGroup, "resetState")

export const useUserStateResetEnabled = (): boolean => useFeatureFlag(FEATURE_FLAGS.ENABLE_USER_STATE_RESET)

export const useResetMyState = () => {
  const isMounted = useIsMounted()
  const { isPending, run } = useWrite(() => sendReset(), {
    // A full page load, so that nothing of the old account stays in memory.
    onSuccess: () => window.location.assign("/"),
    failureToast: () =>
      isMounted() ? { title: "Reset failed", description: "Reset failed. Please try again." } : null,
  })
  return { resetState: run, isPending }
}
