import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

export const ArtifactExportProvider = Schema.Literals(["drive", "onedrive"])
export type ArtifactExportProvider = typeof ArtifactExportProvider.Type

/** The connector tool that takes an export. A provider is offered only while this tool may run without asking. */
export const EXPORT_TOOL_NAME = "create_file"

export const ArtifactExportResult = Schema.Struct({ provider: ArtifactExportProvider, url: NullableText })
export type ArtifactExportResult = typeof ArtifactExportResult.Type
