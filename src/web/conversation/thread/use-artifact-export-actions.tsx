import { type ReactNode, useMemo } from "react"
import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import type { useArtifactExport } from "#web/library/artifacts/use-artifact-export.tsx"

// They bring every connector's logo.
const ArtifactExportButtons = optionalOnDemand(async () => {
  const { ArtifactExportButtons } = await import("#web/library/artifacts/artifact-export-buttons.tsx")
  return ArtifactExportButtons
})

/** The `renderArtifactActions` of the message list: a card's export buttons. Undefined when no app can receive a file. */
export const useArtifactExportActions = (
  connectors: ReadonlyArray<ArtifactExportProvider>,
  { exportArtifact, isExporting }: ReturnType<typeof useArtifactExport>,
): ((artifactId: string) => ReactNode) | undefined =>
  useMemo(() => {
    const renderButtons = (artifactId: string) => (
      <ArtifactExportButtons
        connectors={connectors}
        onExport={(provider) => void exportArtifact(artifactId, provider, "card")}
        isExporting={(provider) => isExporting(artifactId, provider)}
      />
    )
    return connectors.length > 0 ? renderButtons : undefined
  }, [connectors, exportArtifact, isExporting])
