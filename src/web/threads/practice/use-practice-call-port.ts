import { RegistryContext } from "@effect/atom-react"
import { Effect, Schedule } from "effect"
import { use, useMemo } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { PracticeCallGroup } from "#web/api/desktop/practice-call-group.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import type { PracticeCallPort } from "./practice-call-port.ts"

export const PRACTICE_ACTION_MAX_TRIES = 3
export const PRACTICE_ACTION_RETRY_BASE_MS = 1000

const FINAL_REFUSALS: ReadonlySet<string | null> = new Set(["PracticeCallUnavailable", "PracticeCallNotFound"])

const withRetries = <A, E>(request: Effect.Effect<A, E>) =>
  Effect.retry(request, {
    schedule: Schedule.exponential(PRACTICE_ACTION_RETRY_BASE_MS),
    times: PRACTICE_ACTION_MAX_TRIES - 1,
    while: (error) => !FINAL_REFUSALS.has(errorTagOf(error)),
  })

/** Never evicted: the state changes only through the port, which reloads it. */
export const practiceCallAtomFor = (threadId: string) =>
  ApiClient.query(PracticeCallGroup, "getPracticeCallForThread", { path: { threadId }, timeToLive: "Infinity" })

/** The port over the backend. Its operations run one after another, because the call's script depends on their order. */
export const usePracticeCallPort = (): PracticeCallPort => {
  const registry = use(RegistryContext)
  return useMemo(() => {
    const perform = async <A, E>(threadId: string, operation: string, request: Effect.Effect<A, E>) => {
      const send = async () => {
        // There is nothing for the user to do about it: the reloaded state shows which step the call still waits for.
        await runInSession(request).catch((error) => console.warn(`Practice call ${operation} failed`, error))
        await reloadQuery(registry, practiceCallAtomFor(threadId))
      }
      await runWrite(registry, send, { key: "practice-call" })
    }
    return {
      markAtom: practiceCallAtomFor,
      recordAction: (threadId, action) => {
        const input = { path: { threadId }, payload: { action } }
        const request = ApiClient.call(PracticeCallGroup, "recordPracticeCallAction", input)
        return perform(threadId, `action ${action}`, withRetries(request))
      },
      end: (threadId, label) => {
        const input = { path: { threadId }, payload: { label } }
        return perform(threadId, "end", ApiClient.call(PracticeCallGroup, "endPracticeCall", input))
      },
    }
  }, [registry])
}
