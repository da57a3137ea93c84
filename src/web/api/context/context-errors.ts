/*
 * Defines the failures of the context endpoints, each tied to the HTTP status that it travels
 * with.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class ContextItemNotFound extends apiError<ContextItemNotFound>()("ContextItemNotFound", 404) {}

/** A thread can't change an item that it inherits from its workspace. */
export class WorkspaceContextReadOnly extends apiError<WorkspaceContextReadOnly>()("WorkspaceContextReadOnly", 403) {}

export class DuplicateContextDocument extends apiError<DuplicateContextDocument>()("DuplicateContextDocument", 409) {}

export class UnknownConnectorProvider extends apiError<UnknownConnectorProvider>()("UnknownConnectorProvider", 400) {}

export class ConnectorHostMismatch extends apiError<ConnectorHostMismatch>()("ConnectorHostMismatch", 400) {}

export class ConnectorNotDocumentType extends apiError<ConnectorNotDocumentType>()("ConnectorNotDocumentType", 400) {}

/**
 * Carries the provider, so a client knows which connection needs a new sign-in. Its status 409 is
 * also that of DuplicateContextDocument, so the tag has to tell them apart.
 */
export class ConnectorReauthRequired extends Schema.TaggedError<ConnectorReauthRequired>()(
  "ConnectorReauthRequired",
  { provider: Schema.String },
  { httpApiStatus: 409 },
) {}

/**
 * Has no fields, so the tag and the status are all that a client learns.
 */
export class ConnectorListingUnavailable extends Schema.TaggedError<ConnectorListingUnavailable>()(
  "ConnectorListingUnavailable",
  {},
  { httpApiStatus: 502 },
) {}
