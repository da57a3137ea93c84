import { useMemo } from "react"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { ContentKind } from "#web/api/content/content-kinds.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { knownSourceTypeOrNull } from "#web/base/source-types.ts"
import { WORKSPACES_REACTIVITY_KEYS } from "#web/threads/workspaces/workspaces-list.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"

export const THREAD_ARTIFACTS_PAGE_SIZE = 20
export const THREAD_ARTIFACTS_FULL_PAGE_SIZE = 100

const THREAD_ERROR = new Error("Failed to load artifacts")
const WORKSPACE_ERROR = new Error("Failed to load workspace artifacts")

const hasKnownSource = ({ sourceType }: { readonly sourceType: string }) => knownSourceTypeOrNull(sourceType) !== null

/** A thread's latest artifacts. Only the `full` list follows changes. */
export const useThreadArtifacts = (threadId: string, kind?: ContentKind, full = false) => {
  const pageSize = full ? THREAD_ARTIFACTS_FULL_PAGE_SIZE : THREAD_ARTIFACTS_PAGE_SIZE
  const urlParams = { threadId, kind, page: 1, pageSize }
  const { data, error, isLoading, refresh } = useQuery(
    threadId ? ApiClient.query(ArtifactsGroup, "listArtifacts", { urlParams }) : null,
  )
  useArtifactEvents(refresh, full && threadId !== "")
  return {
    data: useMemo(() => (data ? { ...data, items: data.items.filter(hasKnownSource) } : null), [data]),
    loading: isLoading,
    error: error === null ? null : THREAD_ERROR,
    refetch: refresh,
  }
}

export const useWorkspaceArtifacts = (workspaceId: string | null) => {
  const { data, error, isLoading, refresh } = useQuery(
    // The rows name the artifacts' threads, which can be renamed or moved.
    workspaceId
      ? ApiClient.query(ArtifactsGroup, "listWorkspaceArtifacts", {
          path: { workspaceId },
          reactivityKeys: WORKSPACES_REACTIVITY_KEYS,
        })
      : null,
  )
  useArtifactEvents(refresh, Boolean(workspaceId))
  return {
    data: useMemo(() => data?.filter(hasKnownSource) ?? null, [data]),
    loading: isLoading,
    error: error === null ? null : WORKSPACE_ERROR,
    refetch: refresh,
  }
}
