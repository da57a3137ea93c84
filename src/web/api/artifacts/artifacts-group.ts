/*
 * Declares the HTTP contract for artifacts: reading, listing, promoting, renaming, deleting,
 * exporting, resolving cards and subscribing to changes. Each endpoint ties a path to the schemas
 * that decode its input and encode its answer, and the typed client and the handlers both work
 * from this one group. The schemas come from the neighbouring modules; the errors listed at an
 * endpoint are the failures that a handler may return there.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { defaulted, UuidText } from "#contract/common/field-kinds.ts"
import { readableItems } from "#contract/common/readable-items.ts"
import { Authorization } from "../common/authorization.ts"
import { firstPageByDefault } from "../common/pages.ts"
import { PublishFailed } from "../content/content-errors.ts"
import { ContentKind } from "../content/content-kinds.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { WorkspaceNotFound } from "../workspaces/workspace-errors.ts"
import {
  ArtifactExportFailed,
  ArtifactExportNotPermitted,
  ArtifactExportTooLarge,
  ArtifactNotExportable,
  ArtifactNotFound,
  InvalidArtifactName,
  MissingScopeFilter,
} from "./artifact-errors.ts"
import { ArtifactChangedEvent } from "./artifact-events.ts"
import { ArtifactExportProvider, ArtifactExportResult } from "./artifact-export.ts"
import { ArtifactCard, ArtifactDetail, ArtifactListPage, ArtifactName, WorkspaceArtifactItem } from "./artifact.ts"

/**
 * An id in a path has to be a UUID, so a malformed one is refused while the request is decoded,
 * before a handler runs.
 */
const params = { id: UuidText }
const success = Schema.Struct({ success: Schema.Boolean })

/**
 * Authorization and the version prefix apply to the endpoints added before them, so a new endpoint
 * belongs inside `add`. `/artifacts/resolve-cards` has the same form as `/artifacts/:id`, so the
 * fixed path must win when a request is matched: "resolve-cards" is no UUID and would be refused
 * as an id. In `listArtifacts` the query schema lets both `threadId` and `workspaceId` be absent,
 * which is why the lack of a scope has an error of its own. The change event's schema is given
 * both to the stream and to `withSseEvents`, and the two must stay the same.
 */
export class ArtifactsGroup extends HttpApiGroup.make("artifacts")
  .add(
    HttpApiEndpoint.get("getArtifact", "/artifacts/:id", { params, success: ArtifactDetail, error: ArtifactNotFound }),
    HttpApiEndpoint.get("listArtifacts", "/artifacts", {
      query: {
        threadId: Schema.optional(Schema.String),
        workspaceId: Schema.optional(Schema.String),
        kind: Schema.optional(ContentKind),
        ...firstPageByDefault,
      },
      success: ArtifactListPage,
      error: MissingScopeFilter,
    }),
    HttpApiEndpoint.post("promote", "/artifacts/:id/promote", {
      params,
      payload: Schema.Struct({ workspaceId: Schema.String }),
      success,
      error: [ArtifactNotFound, WorkspaceNotFound],
    }),
    HttpApiEndpoint.patch("renameArtifact", "/artifacts/:id", {
      params,
      payload: Schema.Struct({ name: ArtifactName }),
      success,
      error: [ArtifactNotFound, InvalidArtifactName, PublishFailed],
    }),
    HttpApiEndpoint.delete("deleteArtifact", "/artifacts/:id", {
      params,
      success,
      error: [ArtifactNotFound, PublishFailed],
    }),
    HttpApiEndpoint.post("exportArtifact", "/artifacts/:id/export", {
      params,
      payload: Schema.Struct({ provider: ArtifactExportProvider }),
      success: ArtifactExportResult,
      error: [
        ArtifactNotFound,
        ArtifactNotExportable,
        ArtifactExportTooLarge,
        ArtifactExportNotPermitted,
        ArtifactExportFailed,
      ],
    }),
    HttpApiEndpoint.get("listWorkspaceArtifacts", "/artifacts/workspace/:workspaceId", {
      params: { workspaceId: UuidText },
      success: readableItems(WorkspaceArtifactItem),
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.get("resolveCards", "/artifacts/resolve-cards", {
      // An empty list can't be expressed in a query, so the parameter is absent then.
      query: { ids: defaulted(Schema.Array(UuidText), []) },
      success: readableItems(ArtifactCard),
    }),
    withSseEvents(
      HttpApiEndpoint.get("subscribeArtifactEvents", "/artifacts/events/stream", {
        success: taggedEventStream(ArtifactChangedEvent),
      }),
      ArtifactChangedEvent,
    ),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
