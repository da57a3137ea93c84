/*
 * Holds the wizard's three writes to the backend, which its hook runs one at a time and whose
 * failures it shows as a failed task.
 */
import { ApiClient } from "#web/api/client/api-client.ts"
import { OnboardingGroup } from "#web/api/onboarding/onboarding-group.ts"
import type { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { WebResearchGroup } from "#web/api/research/web-research-group.ts"

const WEBSITE_SOURCE_LABEL = "onboarding:"

const capturePainPointsMutation = ApiClient.mutation(OnboardingGroup, "capturePainPoints")
const kickoffResearchMutation = ApiClient.mutation(WebResearchGroup, "kickoffResearch")

export const completeOnboarding = ApiClient.mutation(OnboardingGroup, "completeOnboarding")

/** The backend refuses an empty list. */
export const capturePainPoints = async (painPoints: ReadonlyArray<PainPoint>): Promise<void> => {
  // With nothing picked this resolves without a request, which counts as success.
  if (painPoints.length > 0) await capturePainPointsMutation({ payload: { painPoints } })
}

/**
 * Sends the url as given, so the caller normalizes it first.
 */
export const kickoffWebsiteResearch = (url: string): Promise<void> =>
  kickoffResearchMutation({ payload: { url, sourceLabel: WEBSITE_SOURCE_LABEL } })
