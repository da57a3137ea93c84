/*
 * Builds the texts about opening, saving and failing to save an artifact in another app, with the
 * app's name looked up by provider.
 */
import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { CONNECTOR_PROVIDER_LABELS } from "#web/api/connectors/connector-provider.ts"

export const openInAppLabel = (provider: ArtifactExportProvider): string =>
  `Open in ${CONNECTOR_PROVIDER_LABELS[provider]}`

export const savedToAppLabel = (provider: ArtifactExportProvider): string =>
  `Saved to ${CONNECTOR_PROVIDER_LABELS[provider]}`

export const saveToAppFailedLabel = (provider: ArtifactExportProvider): string =>
  `Couldn't save to ${CONNECTOR_PROVIDER_LABELS[provider]}`

/**
 * Only these two tags have an explanation. Any other tag, and null, gives undefined, which leaves
 * the failure label to stand without a description.
 */
export const exportFailureDescription = (errorTag: string | null): string | undefined => {
  if (errorTag === "ArtifactExportTooLarge") return "This artifact is too large for that app."
  return errorTag === "ArtifactNotExportable" ? "This artifact isn't ready to export yet." : undefined
}
