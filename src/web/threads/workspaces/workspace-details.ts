import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import type { Query } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { WORKSPACES_REACTIVITY_KEYS as reactivityKeys } from "./workspaces-list.ts"

export const WORKSPACE_QUERY_CACHE_SIZE = 100

/** Least recently used first. Only the atoms are kept here: their values live in the user's registry. */
const queries = new Map<string, Query<WorkspaceWire>>()

/** All readers of a workspace share its query, so a refresh reaches them all. */
export const workspaceQuery = (id: string): Query<WorkspaceWire> => {
  const query =
    queries.get(id) ?? cachedAtom(ApiClient.call(WorkspacesGroup, "getWorkspace", { path: { id } }), { reactivityKeys })
  queries.delete(id)
  if (queries.size >= WORKSPACE_QUERY_CACHE_SIZE) queries.delete(queries.keys().next().value!)
  queries.set(id, query)
  return query
}

const sourcesQuery = (id: string) => ApiClient.query(WorkspacesGroup, "listSources", { path: { id }, urlParams: {} })

const WORKSPACE_ERROR = new Error("Failed to load workspace")
const SOURCES_ERROR = new Error("Failed to load sources")

const isMissing = ({ error }: { readonly error: unknown }) => errorTagOf(error) === "WorkspaceNotFound"

/** A failed refresh keeps the workspace, unless the backend says that there is none any more. */
const useWorkspace = (id: string | null) => {
  const read = useQuery(id === null ? null : workspaceQuery(id))
  return isMissing(read) ? { ...read, data: undefined } : read
}

export const useWorkspaceDetails = (id: string | null) => {
  const workspace = useWorkspace(id)
  const sources = useQuery(id === null ? null : sourcesQuery(id))
  return {
    workspace: workspace.data ?? null,
    sources: sources.data ?? null,
    loading: workspace.isLoading || sources.isLoading,
    error: workspace.error !== null ? WORKSPACE_ERROR : sources.error !== null ? SOURCES_ERROR : null,
    isNotFound: isMissing(workspace),
    refetch: (): void => {
      workspace.refresh()
      sources.refresh()
    },
  }
}

/** A failed refresh keeps the name, and doesn't count as `failed`. */
export const useWorkspaceName = (id: string | null) => {
  const { data, error } = useWorkspace(id)
  return { name: data?.name ?? null, failed: data === undefined && error !== null }
}
