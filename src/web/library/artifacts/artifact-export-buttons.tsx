import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { openInAppLabel } from "#web/connectors/export/export-labels.ts"
import { useExportCapableConnectors } from "#web/connectors/export/export-targets.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { ToolbarButton } from "./toolbar-button.tsx"

interface ExportProps {
  readonly onExport: (provider: ArtifactExportProvider) => void
  readonly isExporting?: ((provider: ArtifactExportProvider) => boolean) | undefined
}

export const ArtifactExportButtons = ({
  connectors,
  onExport,
  isExporting,
}: ExportProps & { readonly connectors: ReadonlyArray<ArtifactExportProvider> }) =>
  connectors.map((provider) => {
    const isBusy = isExporting?.(provider) ?? false
    return (
      <ToolbarButton
        key={provider}
        icon={connectorDisplay(provider).icon}
        label={openInAppLabel(provider)}
        aria-busy={isBusy}
        // Not `disabled`, which would take the keyboard's focus away.
        aria-disabled={isBusy}
        className="aria-disabled:opacity-45"
        onClick={() => isBusy || onExport(provider)}
      />
    )
  })

const ButtonsOfCapableConnectors = (props: ExportProps) => (
  <ArtifactExportButtons connectors={useExportCapableConnectors()} {...props} />
)

/** A button for each connected app that accepts exports. Without `onExport` the connectors aren't requested. */
export const ExportCapableButtons = ({
  onExport,
  isExporting,
}: Omit<ExportProps, "onExport"> & { readonly onExport?: ExportProps["onExport"] | undefined }) =>
  onExport && <ButtonsOfCapableConnectors onExport={onExport} isExporting={isExporting} />
