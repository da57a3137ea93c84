/*
 * Tells whether a thread is pinned and lets a component change that. The state is derived from the
 * navigation list, and a write shows its wanted value over it until the list has been loaded
 * again.
 */
import { Atom } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { optimisticValue } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { THREAD_PINS_REACTIVITY_KEYS as reactivityKeys, threadNavQuery } from "../thread-queries.ts"

/**
 * The family keeps one atom per thread id, so components that show the same thread share it.
 */
const threadPinnedQuery = Atom.family((threadId: string) =>
  Atom.mapResult(threadNavQuery, ({ pinned }) => pinned.some(({ id }) => id === threadId)),
)

const sendPinned = (id: string, pinned: boolean) =>
  ApiClient.mutation(ThreadNavGroup, pinned ? "pinThread" : "unpinThread")({ path: { id }, reactivityKeys })

export const useThreadPin = (threadId: string) => {
  const query = threadPinnedQuery(threadId)
  const { run } = useWrite((pinned: boolean) => sendPinned(threadId, pinned), {
    // Sent together, an unpin could overtake its pin.
    key: `thread-pin:${threadId}`,
    optimistic: (pinned) => optimisticValue(query, pinned),
    failureToast: (_error, pinned) => (pinned ? "Pin failed" : "Unpin failed"),
  })
  // A thread counts as unpinned until the list has loaded.
  return { pinned: useQuery(query).data ?? false, setPinned: run }
}
