import { useQuery } from "#web/api/hooks/use-query.ts"
import { currentUserAtom, useCurrentUser } from "./current-user.ts"

/** A refresh of the user counts as loading too: finishing onboarding is what usually starts one. */
export const useOnboardingStatus = (): { readonly isComplete: boolean; readonly isLoading: boolean } => {
  const { isLoading, isRefreshing } = useQuery(currentUserAtom)
  const user = useCurrentUser()
  return { isComplete: user !== null && user.onboardingCompletedAt !== null, isLoading: isLoading || isRefreshing }
}
