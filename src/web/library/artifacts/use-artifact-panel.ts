import { RegistryContext } from "@effect/atom-react"
import { use, useMemo, useState } from "react"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { artifactQueryFor } from "./use-artifact.ts"

const sendRename = ApiClient.mutation(ArtifactsGroup, "renameArtifact")
const sendDelete = ApiClient.mutation(ArtifactsGroup, "deleteArtifact")

const track = (event: string, artifactId: string) => getAnalytics().trackEvent(event, { artifactId })

const logAndThrow = (message: string, error: unknown): never => {
  console.error(message, error)
  throw error
}

/**
 * Which artifact the side panel shows. `rename` and `deleteArtifact` reject on failure, for the screen's own toast.
 * Lists follow the artifact events, so none is refreshed here.
 */
export const useArtifactPanel = () => {
  const registry = use(RegistryContext)
  const [selectedId, setSelectedId] = useState<string | null>(null)

  const actions = useMemo(
    () => ({
      select: (id: string): void => {
        setSelectedId(id)
        track("artifact.viewed", id)
      },
      close: (): void => setSelectedId(null),
      rename: async (id: string, name: string): Promise<void> => {
        const result = await runWrite(registry, () => sendRename({ path: { id }, payload: { name } }), { key: id })
        if (!result.ok && result.isAbandoned) return
        registry.refresh(artifactQueryFor(id))
        if (result.ok) track("artifact.renamed", id)
        else logAndThrow("Failed to rename artifact", result.error)
      },
      deleteArtifact: async (id: string): Promise<void> => {
        const result = await runWrite(registry, () => sendDelete({ path: { id } }), { key: id })
        if (!result.ok) return result.isAbandoned ? undefined : logAndThrow("Failed to delete artifact", result.error)
        setSelectedId((shown) => (shown === id ? null : shown))
        track("artifact.deleted", id)
      },
    }),
    [registry],
  )
  return { isOpen: selectedId !== null, selectedId, ...actions }
}
