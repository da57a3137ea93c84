/*
 * Declares what can go wrong when the outcome of a connector suggestion is recorded. Failing to
 * write and failing to read both answer 500, so only the tag says which of the two happened.
 */
import { apiError } from "../common/api-error.ts"

export class ConnectorSuggestionNotFound extends apiError<ConnectorSuggestionNotFound>()(
  "ConnectorSuggestionNotFound",
  404,
) {}

/** The reported connector wasn't on the suggestion card. */
export class ConnectorNotShown extends apiError<ConnectorNotShown>()("ConnectorNotShown", 400) {}

export class ConnectorSuggestionWriteFailed extends apiError<ConnectorSuggestionWriteFailed>()(
  "ConnectorSuggestionWriteFailed",
  500,
) {}

export class ConnectorSuggestionReadFailed extends apiError<ConnectorSuggestionReadFailed>()(
  "ConnectorSuggestionReadFailed",
  500,
) {}
