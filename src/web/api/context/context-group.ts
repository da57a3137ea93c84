/*
 * Describes the HTTP contract for context items: listing, adding, moving and removing them,
 * browsing connector documents, and following changes. Thread and workspace routes mostly mirror
 * each other, with different path parameters and errors. A connector's document takes two steps:
 * `listConnectorDocuments` returns it, and the connector endpoints accept the same schema as the
 * payload that adds it. The change event names only a workspace, so a subscriber has to list again
 * to see the items. Authorization and the prefix follow `add`, because they apply to endpoints
 * already in the group.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { ThreadNotFound } from "../threads/thread-errors.ts"
import { WorkspaceNotFound } from "../workspaces/workspace-errors.ts"
import { ConnectorDocument, ConnectorDocumentQuery, ConnectorRef } from "./connector-document.ts"
import {
  ConnectorHostMismatch,
  ConnectorListingUnavailable,
  ConnectorNotDocumentType,
  ConnectorReauthRequired,
  ContextItemNotFound,
  DuplicateContextDocument,
  UnknownConnectorProvider,
  WorkspaceContextReadOnly,
} from "./context-errors.ts"
import { ContextChangedEvent, ContextItem, ContextItemInput } from "./context-item.ts"

/**
 * The key must equal the `:threadId` placeholder in the paths. It stands alone for listing and
 * adding, and is spread beside `item` for a removal.
 */
const thread = { threadId: UuidText }
/**
 * Serves as path parameters and, in `moveContextToWorkspace`, as the fields of the request body,
 * so a change here alters that payload too.
 */
const workspace = { workspaceId: UuidText }
/**
 * The move route uses this alone: the target workspace comes in the body, and no thread is named.
 */
const item = { contentRecordId: UuidText }
/**
 * Shared by the four endpoints that add an item. The two that take a ContextItemInput also declare
 * ContextItemNotFound, since that input names a content record by id, which a ConnectorDocument
 * doesn't.
 */
const addingErrors = [
  DuplicateContextDocument,
  UnknownConnectorProvider,
  ConnectorHostMismatch,
  ConnectorNotDocumentType,
] as const

/** The documents that a thread or a workspace keeps for the assistant to read. */
export class ContextGroup extends HttpApiGroup.make("context")
  .add(
    HttpApiEndpoint.get("listThreadContext", "/context/thread/:threadId", {
      params: thread,
      success: readableItems(ContextItem),
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.get("listWorkspaceContext", "/context/workspace/:workspaceId", {
      params: workspace,
      success: readableItems(ContextItem),
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.post("addThreadContext", "/context/thread/:threadId", {
      params: thread,
      payload: ContextItemInput,
      error: [...addingErrors, ContextItemNotFound, ThreadNotFound],
    }),
    HttpApiEndpoint.post("addWorkspaceContext", "/context/workspace/:workspaceId", {
      params: workspace,
      payload: ContextItemInput,
      error: [...addingErrors, ContextItemNotFound, WorkspaceNotFound],
    }),
    HttpApiEndpoint.post("moveContextToWorkspace", "/context/:contentRecordId/move", {
      params: item,
      payload: Schema.Struct(workspace),
      error: [
        ContextItemNotFound,
        DuplicateContextDocument,
        WorkspaceContextReadOnly,
        WorkspaceNotFound,
        ThreadNotFound,
      ],
    }),
    HttpApiEndpoint.delete("removeThreadContext", "/context/thread/:threadId/:contentRecordId", {
      params: { ...thread, ...item },
      error: [ContextItemNotFound, WorkspaceContextReadOnly, ThreadNotFound],
    }),
    HttpApiEndpoint.delete("removeWorkspaceContext", "/context/workspace/:workspaceId/:contentRecordId", {
      params: { ...workspace, ...item },
      error: [ContextItemNotFound, WorkspaceNotFound, ThreadNotFound],
    }),
    HttpApiEndpoint.get("countWorkspaceThreads", "/context/workspace/:workspaceId/thread-count", {
      params: workspace,
      success: Schema.Struct({ count: Schema.Finite }),
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.get("listDocumentTypeConnectors", "/context/connectors", { success: Schema.Array(ConnectorRef) }),
    HttpApiEndpoint.get("listConnectorDocuments", "/context/connector-documents", {
      query: ConnectorDocumentQuery,
      success: readableItems(ConnectorDocument),
      error: [ConnectorReauthRequired, ConnectorListingUnavailable],
    }),
    HttpApiEndpoint.post("addThreadConnectorContext", "/context/thread/:threadId/connector", {
      params: thread,
      payload: ConnectorDocument,
      error: [...addingErrors, ThreadNotFound],
    }),
    HttpApiEndpoint.post("addWorkspaceConnectorContext", "/context/workspace/:workspaceId/connector", {
      params: workspace,
      payload: ConnectorDocument,
      error: [...addingErrors, WorkspaceNotFound],
    }),
    withSseEvents(
      HttpApiEndpoint.get("subscribeContextEvents", "/context/events/stream", {
        success: taggedEventStream(ContextChangedEvent),
      }),
      ContextChangedEvent,
    ),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
