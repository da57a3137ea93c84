/*
 * Declares the endpoint through which a user's response to a connector suggestion is recorded,
 * with its input, result and errors.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import {
  ConnectorNotShown,
  ConnectorSuggestionNotFound,
  ConnectorSuggestionReadFailed,
  ConnectorSuggestionWriteFailed,
} from "./connector-suggestion-errors.ts"
import { ConnectorSuggestionOutcomeInput, ConnectorSuggestionOutcomeResult } from "./connector-suggestion.ts"

/**
 * The middleware and the prefix apply to the endpoints added before them, so a new endpoint
 * belongs above those two calls. Otherwise it would need no bearer token and lack the version
 * prefix.
 */
export class ConnectorSuggestionsGroup extends HttpApiGroup.make("connectorSuggestions")
  .add(
    HttpApiEndpoint.patch("recordOutcome", "/connector-suggestions/:id/outcome", {
      params: { id: UuidText },
      payload: ConnectorSuggestionOutcomeInput,
      success: ConnectorSuggestionOutcomeResult,
      error: [
        ConnectorSuggestionNotFound,
        ConnectorNotShown,
        ConnectorSuggestionWriteFailed,
        ConnectorSuggestionReadFailed,
      ],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
