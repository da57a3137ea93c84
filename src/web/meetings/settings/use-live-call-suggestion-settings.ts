import { WhisperGroup } from "#web/api/assistance/whisper-group.ts"
import type { LiveCallSuggestionSwitches } from "#web/api/assistance/whisper.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { optimisticChange } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

const preferencesQuery = ApiClient.query(WhisperGroup, "getLiveCallSuggestionPreferences", { rereadOnFocus: true })

/** Names only the changed switch, so that a change of the other one in another window isn't undone. */
const sendSwitches = (payload: LiveCallSuggestionSwitches) =>
  ApiClient.mutation(WhisperGroup, "setLiveCallSuggestionSwitches")({ payload })

export const useLiveCallSuggestionSettings = () => {
  const { data, error, isLoading, refresh } = useQuery(preferencesQuery)
  const save = useWrite(sendSwitches, {
    key: "live-call-suggestions",
    optimistic: (switches) => optimisticChange(preferencesQuery, (held) => ({ ...held, ...switches })),
    failureToast: "Failed to update setting",
  })
  return {
    value: data ?? null,
    isLoading,
    isError: error !== null && data === undefined,
    retry: refresh,
    isSaving: save.isPending,
    setQuestionsEnabled: (on: boolean) => save.run({ proactiveQuestionsEnabled: on }),
    setObjectionsEnabled: (on: boolean) => save.run({ proactiveObjectionsEnabled: on }),
  }
}
