import { useMemo } from "react"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { knownSourceTypeOrNull } from "#web/base/source-types.ts"
import { useArtifactEvents } from "./use-artifact-events.ts"

const isMissing = (error: unknown): boolean => errorTagOf(error) === "ArtifactNotFound"

export const artifactQueryFor = (id: string) => ApiClient.query(ArtifactsGroup, "getArtifact", { path: { id } })

/** Reads an artifact and follows its changes. One with a source type unknown to this client counts as not found. */
export const useArtifact = (id: string | null) => {
  const read = useQuery(id ? artifactQueryFor(id) : null)
  useArtifactEvents((event) => {
    if (!event || event.artifactId === id || (event.entry.type === "artifact" && event.entry.id === id)) read.refresh()
  }, Boolean(id))

  const sourceType = read.data?.sourceRef.type
  const isUnknown = useMemo(() => sourceType !== undefined && knownSourceTypeOrNull(sourceType) === null, [sourceType])
  const notFound = isUnknown || isMissing(read.error)
  const data = notFound ? null : (read.data ?? null)
  return { data, loading: read.isLoading, error: data || notFound ? null : read.error, notFound }
}
