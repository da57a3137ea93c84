import { useAtomValue } from "@effect/atom-react"
import { Cause, Clock, Duration, Effect, Schedule } from "effect"
import { AsyncResult, Atom } from "effect/reactivity"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { timeLimit } from "#web/api/client/failures.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { TeamContext } from "#web/api/library/entry-access.ts"
import { currentUserAtom, userOf } from "./current-user.ts"

/** Whether the user works alone or in a team, and in which role. */
export type TeamPersona = TeamContext

export const INDIVIDUAL_PERSONA: TeamPersona = { kind: "individual" }

export const TEAM_CONTEXT_RETRYABLE: ReadonlySet<string> = new Set([
  "LibraryUnavailable",
  "RequestError",
  "ResponseError",
  "TimeoutException",
])

const CACHE_LIFE = Duration.minutes(5)

interface CachedPersona {
  readonly organizationId: OrganizationId
  readonly persona: TeamPersona
  readonly readAt: number
}

export const teamPersonaCacheAtom = Atom.family((_userId: UserId) =>
  Atom.make<CachedPersona | undefined>(undefined).pipe(Atom.setIdleTTL(CACHE_LIFE)),
)

const requestPersona = ApiClient.call(ArtifactLibraryGroup, "getTeamContext").pipe(
  timeLimit("5 seconds"),
  Effect.retry({
    schedule: Schedule.exponential("250 millis"),
    times: 2,
    while: ({ _tag }) => TEAM_CONTEXT_RETRYABLE.has(_tag),
  }),
  Effect.onInterrupt(() => Effect.logInfo("Persona read stopped", Cause.interrupt())),
  Effect.catchCause((cause) => Effect.as(Effect.logWarning("Persona read failed", cause), undefined)),
)

/** Runs again at each refresh of the user. The persona is absent when it couldn't be read. */
export const teamPersonaAtom = Atom.family((userId: UserId) =>
  Atom.make(
    Effect.fnUntraced(function* (get: Atom.AtomContext) {
      const user = userOf(get(currentUserAtom))
      if (user?.id !== userId) return yield* Effect.never
      const { organizationId } = user
      const cache = teamPersonaCacheAtom(userId)
      const cached = get.once(cache)
      const now = yield* Clock.currentTimeMillis
      if (cached?.organizationId === organizationId && now - cached.readAt < Duration.toMillis(CACHE_LIFE)) {
        return { organizationId, persona: cached.persona }
      }
      const persona = yield* requestPersona
      if (persona) get.set(cache, { organizationId, persona, readAt: yield* Clock.currentTimeMillis })
      return { organizationId, persona }
    }),
  ),
)

export interface TeamPersonaState {
  readonly persona: TeamPersona
  readonly status: "pending" | "answered" | "failed"
}

const PENDING: TeamPersonaState = { persona: INDIVIDUAL_PERSONA, status: "pending" }
const FAILED: TeamPersonaState = { persona: INDIVIDUAL_PERSONA, status: "failed" }

const personaStateAtom = Atom.make((get): TeamPersonaState => {
  const user = userOf(get(currentUserAtom))
  if (!user) return PENDING
  get.mount(teamPersonaCacheAtom(user.id))
  const read = get(teamPersonaAtom(user.id))
  if (AsyncResult.isFailure(read) && !read.waiting) return FAILED
  // After a change of organization the last answer is still the old team's.
  if (!AsyncResult.isSuccess(read) || read.value.organizationId !== user.organizationId) return PENDING
  return read.value.persona ? { persona: read.value.persona, status: "answered" } : FAILED
})

export const useTeamPersona = (): TeamPersonaState => useAtomValue(personaStateAtom)

export const useCurrentPersona = (): TeamPersona => useTeamPersona().persona
