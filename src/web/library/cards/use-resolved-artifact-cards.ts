import { useMemo } from "react"
import type { ArtifactCard } from "#web/api/artifacts/artifact.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { knownSourceTypeOrNull } from "#web/base/source-types.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"

export const artifactCardId = (card: ArtifactCard): string => (card.state === "live" ? card.summary.id : card.id)

const canBeShown = (card: ArtifactCard) =>
  card.state === "deleted" || knownSourceTypeOrNull(card.summary.sourceType) !== null

const cardsQuery = (key: string) =>
  ApiClient.query(ArtifactsGroup, "resolveCards", { urlParams: { ids: key.split(",") } })

/** Reads the cards of many messages in one request. When the ids change, cards that are still wanted stay. */
export const useResolvedArtifactCards = (ids: ReadonlyArray<string>) => {
  const key = ids.toSorted().join(",")
  const read = useQuery(key ? cardsQuery(key) : null, { keepPrevious: true })
  useArtifactEvents(read.refresh, key !== "")

  const data = useMemo(() => {
    const wanted = new Set(key.split(","))
    return (read.data ?? []).filter((card) => wanted.has(artifactCardId(card)) && canBeShown(card))
  }, [key, read.data])
  return {
    data,
    loading: read.isLoading || read.isRefreshing,
    resolved: read.data !== undefined && !read.isPrevious && read.error === null,
  }
}
