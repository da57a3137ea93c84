import { Atom } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItem } from "#web/api/context/context-item.ts"
import type { Query } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useContextEvents } from "./use-context-events.ts"

export interface ContextItems {
  readonly items: ReadonlyArray<ContextItem>
  readonly loading: boolean
  readonly error: Error | null
  readonly refetch: () => void
}

const NO_ITEMS: ReadonlyArray<ContextItem> = []
const LOAD_ERROR = new Error("Failed to load context")

const useContextItems = (query: Query<ReadonlyArray<ContextItem>> | null, workspaceId: string | null): ContextItems => {
  const { data = NO_ITEMS, error, isLoading, refresh } = useQuery(query)
  useContextEvents(query && workspaceId, refresh)
  return { items: data, loading: isLoading, error: error === null ? null : LOAD_ERROR, refetch: refresh }
}

/** Also keyed by the workspace, because moving a thread changes the items it inherits. */
const threadContextQuery = Atom.family(
  ({ threadId }: { readonly threadId: string; readonly workspaceId: string | null }) =>
    cachedAtom(ApiClient.call(ContextGroup, "listThreadContext", { path: { threadId } }), { rereadOnFocus: true }),
)

export const useThreadContextItems = (threadId: string | null, workspaceId: string | null): ContextItems =>
  useContextItems(threadId === null ? null : threadContextQuery({ threadId, workspaceId }), workspaceId)

export const useWorkspaceContextItems = (workspaceId: string | null): ContextItems =>
  useContextItems(
    workspaceId === null
      ? null
      : ApiClient.query(ContextGroup, "listWorkspaceContext", { path: { workspaceId }, rereadOnFocus: true }),
    workspaceId,
  )
