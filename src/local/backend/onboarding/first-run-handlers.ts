import { Effect } from "effect"
import { OnboardingGroup } from "#web/api/onboarding/onboarding-group.ts"
import { RateLimited } from "#web/api/common/shared-errors.ts"
import { InvalidWebsiteUrl, WebResearchGroup } from "#web/api/research/web-research-group.ts"
import { normalizeWebsiteUrl } from "#web/api/research/website-url.ts"
import { serve } from "../serving.ts"
import { makeRateLimit } from "../team/rate-limit.ts"
import { isoTime, MINUTE_MS } from "../time.ts"
import { openGettingStartedThread } from "./getting-started.ts"

const RESEARCHES_PER_HOUR = 20

export const firstRunHandlers = serve(OnboardingGroup, ({ world }) => ({
  capturePainPoints: ({ payload: { painPoints } }) =>
    Effect.map(world.people.caller, ({ id }) => world.onboarding.change(id, { painPoints })),

  /** Idempotent: returns the first completion if it is called again. */
  completeOnboarding: () =>
    Effect.map(world.people.caller, (person) => {
      const onboardingCompletedAt = person.onboardingCompletedAt ?? isoTime(world.now())
      world.people.byId.set(person.id, { ...person, onboardingCompletedAt })
      return { onboardingCompletedAt, gettingStartedThreadId: openGettingStartedThread(world, person).id }
    }),

  /** Only meant for product statistics, which the local backend doesn't keep. */
  gettingStartedLanded: () => Effect.void,
}))

export const researchHandlers = serve(WebResearchGroup, ({ world }) => {
  const mayResearch = makeRateLimit(world.now, RESEARCHES_PER_HOUR, 60 * MINUTE_MS)
  return {
    kickoffResearch: Effect.fnUntraced(function* ({ payload }) {
      const { id } = yield* world.people.caller
      const { host, valid } = normalizeWebsiteUrl(payload.url)
      if (!valid) return yield* new InvalidWebsiteUrl({ message: "This isn't the address of a website." })
      if (!mayResearch(id)) return yield* new RateLimited({ message: "Too many websites in one hour." })
      world.onboarding.change(id, { website: host })
    }),
  }
})
