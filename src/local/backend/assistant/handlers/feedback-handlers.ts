/*
 * Keeps one rating for each message in the store's `feedback` map, and works out the statistics
 * from it on request. Reading and rating a message both start from the caller's own threads, so
 * another user's message is treated as one that doesn't exist.
 */
import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { FeedbackGroup } from "#web/api/feedback/feedback-group.ts"
import { FeedbackThreadMismatch } from "#web/api/feedback/feedback.ts"
import { callersOwn } from "../../ownership.ts"
import { serve } from "../../serving.ts"
import { isoTime } from "../../time.ts"
import { messageNotFound } from "./message-handlers.ts"

/**
 * An empty whole gives 0 rather than the NaN of 0 / 0, which JSON can't represent.
 */
const shareOf = (part: number, whole: number) => (whole === 0 ? 0 : part / whole)

export const feedbackHandlers = serve(FeedbackGroup, ({ world }) => {
  const { feedback } = world.assistant
  const threadHolding = (messageId: string) =>
    Effect.map(callersOwn(world.threads.all), (own) =>
      own.find(({ messages }) => messages.some(({ id }) => id === messageId)),
    )

  return {
    submitFeedback: Effect.fnUntraced(function* ({ payload: { messageId, rating, threadId, traceId = null } }) {
      const thread = yield* threadHolding(messageId)
      if (!thread) return yield* messageNotFound
      if (thread.id !== threadId)
        return yield* new FeedbackThreadMismatch({ message: "The message is in another thread." })
      const { id: userId, organizationId } = yield* CurrentUser
      const updatedAt = isoTime(world.now())
      // A second rating keeps the `id` and `createdAt` of the first and replaces the rest. For a
      // first rating, both times are equal.
      const { createdAt = updatedAt, id = randomUUID() } = feedback.get(messageId) ?? {}
      const given = { id, organizationId, userId, messageId, threadId, traceId, rating, createdAt, updatedAt }
      feedback.set(messageId, given)
      return given
    }),
    getFeedback: ({ params }) =>
      Effect.map(threadHolding(params.messageId), (thread) => (thread && feedback.get(params.messageId)) ?? null),
    getFeedbackStats: ({ query: { endDate, startDate, threadId } }) =>
      Effect.map(callersOwn(world.threads.all), (own) => {
        // A missing or malformed date becomes NaN, so the comparison is false and nothing is excluded.
        const isOutside = (time: string) =>
          Date.parse(time) < Date.parse(startDate ?? "") || Date.parse(time) > Date.parse(endDate ?? "")
        // The dates are compared with the time of the reply, not of its rating, and both bounds
        // are inclusive.
        const replies = own
          .filter(({ id }) => !threadId || id === threadId)
          .flatMap(({ messages }) =>
            messages.filter(({ createdAt, role }) => role === "assistant" && !isOutside(createdAt)),
          )
        const ratings = replies.flatMap(({ id }) => feedback.get(id)?.rating ?? [])
        const totalPositive = ratings.filter((rating) => rating === "positive").length
        // With four replies, of which three are rated and two of those positively, `positiveRate`
        // is 2 / 3 and `feedbackRate` is 3 / 4.
        return {
          totalPositive,
          totalNegative: ratings.length - totalPositive,
          positiveRate: shareOf(totalPositive, ratings.length),
          totalResponses: replies.length,
          feedbackRate: shareOf(ratings.length, replies.length),
        }
      }),
  }
})
