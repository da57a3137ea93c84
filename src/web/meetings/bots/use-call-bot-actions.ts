import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Data, Effect, Option } from "effect"
import { AsyncResult, Atom, type AtomRegistry } from "effect/reactivity"
import { use, useMemo } from "react"
import type { JoinCallRequest } from "#web/api/calls/bot-session.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { callBotSessionsAtom, upsertSessionInto } from "./call-bot-sessions.ts"
import { joinCall } from "./join-call.ts"
import { leaveFailuresAtom, makeLeaveCall, pendingLeaveSessionIdsAtom } from "./leave-call.ts"

export class CallBotsFetchError extends Data.TaggedError("CallBotsFetchError")<{
  readonly reason: "join_failed"
}> {}

const request = (send: () => Promise<CallBotSession>, reason: CallBotsFetchError["reason"], logText: string) =>
  Effect.tryPromise({
    try: send,
    catch: (error) => {
      console.warn(logText, { reason, error })
      return new CallBotsFetchError({ reason })
    },
  })

/** The state of the most recent join. The request runs outside the atom, or a second join would abort it. */
export const joinCallAtom = Atom.make<AsyncResult.AsyncResult<CallBotSession, CallBotsFetchError>>(
  AsyncResult.initial(),
)

const makeActions = (registry: AtomRegistry.AtomRegistry) => {
  const upsertSession = (session: CallBotSession): void =>
    registry.update(callBotSessionsAtom, (sessions) => upsertSessionInto(sessions, session))

  return {
    upsertSession,

    joinCall: async (body: JoinCallRequest): Promise<void> => {
      const thisJoin = AsyncResult.initial<CallBotSession, CallBotsFetchError>(true)
      registry.set(joinCallAtom, thisJoin)
      const join = request(() => joinCall(body), "join_failed", "[joinCallAtom] failed to join call")
      const result = AsyncResult.fromExit(await runInSession(Effect.exit(join)))
      if (AsyncResult.isSuccess(result)) upsertSession(result.value)
      registry.update(joinCallAtom, (latest) => (latest === thisJoin ? result : latest))
    },

    leaveCall: makeLeaveCall(registry, legacyCallBotsClient),

    acknowledgeLeaveFailure: (sessionId: string): void =>
      registry.update(leaveFailuresAtom, (failures) => failures.filter((failure) => failure.sessionId !== sessionId)),
  }
}

export const useCallBotActions = () => {
  const registry = use(RegistryContext)
  const actions = useMemo(() => makeActions(registry), [registry])
  const join = useAtomValue(joinCallAtom)
  const leaveFailures = useAtomValue(leaveFailuresAtom)
  const pendingLeaveSessionIds = useAtomValue(pendingLeaveSessionIdsAtom)
  return useMemo(
    () => ({
      ...actions,
      isJoining: join.waiting,
      joinedSession: Option.getOrNull(AsyncResult.value(join)),
      joinError: Option.getOrNull(AsyncResult.error(join)),
      leaveFailures,
      pendingLeaveSessionIds,
    }),
    [actions, join, leaveFailures, pendingLeaveSessionIds],
  )
}

export type CallBotActions = ReturnType<typeof useCallBotActions>
