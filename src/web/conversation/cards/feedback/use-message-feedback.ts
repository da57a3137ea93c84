import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { FeedbackGroup } from "#web/api/feedback/feedback-group.ts"
import type { FeedbackInput, FeedbackRating } from "#web/api/feedback/feedback.ts"
import { optimisticValue } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { PENDING_MESSAGE_PREFIX } from "#web/threads/messages/display-message.ts"

const storedRatingAtom = Atom.family((messageId: string) =>
  cachedAtom(
    Effect.map(
      ApiClient.call(FeedbackGroup, "getFeedback", { path: { messageId } }),
      (feedback) => feedback?.rating ?? null,
    ),
    {},
  ),
)

const submit = ApiClient.mutation(FeedbackGroup, "submitFeedback")

/**
 * The user's rating of a reply. It shows at once, and silently goes back to the stored one if it can't be saved. The
 * stored one is read while `isVisible`.
 */
export const useMessageFeedback = (messageId: string | undefined, threadId: string | undefined, isVisible = true) => {
  const stored = messageId && threadId && !messageId.startsWith(PENDING_MESSAGE_PREFIX) ? { messageId, threadId } : null
  const { data: rating = null } = useQuery(stored && isVisible ? storedRatingAtom(stored.messageId) : null)
  const write = useWrite((payload: FeedbackInput) => submit({ payload }), {
    key: (payload) => `feedback:${payload.messageId}`,
    optimistic: (payload) => optimisticValue(storedRatingAtom(payload.messageId), payload.rating),
  })
  return {
    rating,
    submitFeedback: (chosen: FeedbackRating): void => void (stored && write.run({ ...stored, rating: chosen })),
    isSubmitting: write.isPending,
    /** The message isn't stored yet, so it can't be rated. */
    isPending: stored === null,
  }
}
