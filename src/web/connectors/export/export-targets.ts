import { useEffect, useEffectEvent, useMemo } from "react"
import { ArtifactExportProvider, EXPORT_TOOL_NAME } from "#web/api/artifacts/artifact-export.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"
import { useDataSourcePolicies } from "../data-sources/use-data-source-policies.ts"

export const EXPORT_TARGETS = ArtifactExportProvider.literals.map((provider) => ({
  provider,
  toolName: EXPORT_TOOL_NAME,
}))

/** An export has no step at which the user could approve a tool call, so the tool must be allowed outright. */
const useTakesExports = (provider: ArtifactExportProvider): boolean => {
  const { connected } = useDataSourceConnections().statusByProvider(provider)
  return useDataSourcePolicies(provider, connected).effectiveByTool.get(EXPORT_TOOL_NAME) === "always_allow"
}

/** The connectors that can receive an artifact now. The list keeps its identity while its members stay the same. */
export const useExportCapableConnectors = (): ReadonlyArray<ArtifactExportProvider> => {
  const drive = useTakesExports("drive")
  const onedrive = useTakesExports("onedrive")
  return useMemo(
    () => EXPORT_TARGETS.map(({ provider }) => provider).filter((provider) => ({ drive, onedrive })[provider]),
    [drive, onedrive],
  )
}

interface WatcherProps {
  readonly onChange: (providers: ReadonlyArray<ArtifactExportProvider>) => void
}

/** For a parent that wants the list only some of the time: the reads and the stream run while this is mounted. */
export const ExportTargetsWatcher = ({ onChange }: WatcherProps): null => {
  const providers = useExportCapableConnectors()
  const report = useEffectEvent(onChange)
  useEffect(() => {
    report(providers)
  }, [providers])
  return null
}
