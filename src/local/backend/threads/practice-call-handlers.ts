/*
 * Serves the requests of a practice call, which consists of an ordinary thread plus a call record
 * stored under the thread's id. Starting creates both; the later requests go through `own`, which
 * needs both. The writes answer with the state computed after the change.
 */
import { Effect } from "effect"
import { PracticeCallNotFound } from "#contract/backend/backend-errors.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { PracticeCallGroup } from "#web/api/desktop/practice-call-group.ts"
import { findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { practiceStateOf } from "./practice-call-store.ts"

const notFound = new PracticeCallNotFound({ message: "This thread has no practice call." })

export const practiceCallHandlers = serve(PracticeCallGroup, ({ world }) => {
  // Fails with the same error whether the thread isn't found for the caller or has no call, so
  // clients can't tell these cases apart.
  const own = Effect.fnUntraced(function* (threadId: string) {
    const thread = yield* findOwn(world.threads.all, threadId, notFound)
    const call = world.practiceCalls.byThreadId.get(threadId)
    return call ? { call, thread } : yield* notFound
  })

  return {
    startPracticeCall: Effect.fnUntraced(function* ({ payload }) {
      const thread = world.threads.add({ ownerId: (yield* CurrentUser).id, title: "Practice call" })
      world.threads.addMessage(thread, { role: "user", content: payload.firstMessage })
      return { threadId: thread.id, sessionId: world.practiceCalls.start(thread.id).sessionId }
    }),
    getPracticeCallForThread: ({ params }) =>
      Effect.match(own(params.threadId), { onSuccess: ({ call }) => practiceStateOf(call), onFailure: () => null }),
    // This and the next write must be idempotent, because clients retry them.
    recordPracticeCallAction: ({ params, payload }) =>
      Effect.map(own(params.threadId), ({ call }) => {
        // An action that arrives after the end is dropped, and a repeated one changes nothing in
        // the set.
        if (!call.ended) call.done.add(payload.action)
        return practiceStateOf(call)
      }),
    endPracticeCall: ({ params, payload }) =>
      Effect.map(own(params.threadId), ({ call, thread }) => {
        // Tests `ended` before setting it, so a retry adds no second message.
        if (!call.ended) world.threads.addMessage(thread, { role: "user", content: payload.label })
        call.ended = true
        return practiceStateOf(call)
      }),
  }
})
