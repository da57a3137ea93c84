/*
 * Describes the connector directory: one entry per connector, with its texts and what must be
 * filled in before connecting.
 */
import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"

export const InstanceOption = Schema.Struct({ value: Schema.String, label: Schema.String })
export type InstanceOption = typeof InstanceOption.Type

/** What the directory shows of one connector. */
export const DataSourceCatalogEntry = Schema.Struct({
  provider: Schema.String,
  name: Schema.String,
  helperText: Schema.String,
  icon: Schema.String,
  requiresInstance: Schema.Boolean,
  instanceLabel: NullableText,
  instancePlaceholder: NullableText,
  instanceOptions: nullWhenAbsent(Schema.Array(InstanceOption)),
  requiresOrganizationCredential: Schema.Boolean,
  organizationCredentialLabel: NullableText,
  organizationCredentialLocationHint: NullableText,
  organizationCredentialSteps: nullWhenAbsent(Schema.Array(Schema.String)),
})
export type DataSourceCatalogEntry = typeof DataSourceCatalogEntry.Type

/**
 * `provider` is a plain string, so a connector unknown to this client still decodes. The array is
 * strict, though: one malformed entry makes the whole catalog fail.
 */
export const DataSourceCatalog = Schema.Struct({ connectors: Schema.Array(DataSourceCatalogEntry) })
export type DataSourceCatalog = typeof DataSourceCatalog.Type
