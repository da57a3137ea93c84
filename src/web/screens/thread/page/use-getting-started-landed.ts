import { RegistryContext } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useEffect } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { OnboardingGroup } from "#web/api/onboarding/onboarding-group.ts"

const reportLanding = ApiClient.mutation(OnboardingGroup, "gettingStartedLanded")

const reportedThreadIdsAtom = Atom.keepAlive(Atom.make<ReadonlySet<string>>(new Set<string>()))

/** Tells the backend once that a new user has reached the thread that onboarding ends in. A failure is tried again later. */
export const useGettingStartedLanded = (threadId: string, enabled: boolean, surface: "desktop" | "web"): void => {
  const registry = use(RegistryContext)
  useEffect(() => {
    if (!enabled || registry.get(reportedThreadIdsAtom).has(threadId)) return
    registry.update(reportedThreadIdsAtom, (ids) => new Set(ids).add(threadId))
    void runWrite(registry, () => reportLanding({ payload: { threadId, surface } })).then((result) => {
      if (!result.ok) {
        registry.update(reportedThreadIdsAtom, (ids) => new Set([...ids].filter((id) => id !== threadId)))
      }
    })
  }, [enabled, registry, surface, threadId])
}
