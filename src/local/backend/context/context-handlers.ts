/*
 * Serves the documents attached to threads and workspaces, the search for documents in connectors,
 * and the text of uploads. Most requests first resolve the caller's thread or workspace to a
 * holder, through which items are then listed, added or removed. Additions end in `add`, which
 * refuses duplicates, and new items have their origin checked before that. A thread's context can
 * include items of its workspace, which can be removed only through the workspace.
 */
import { randomUUID } from "node:crypto"
import { Effect, Schema } from "effect"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { urlBelongsToProvider } from "#web/api/connectors/known-hosts.ts"
import { ContentMimeType } from "#web/api/content/content-kinds.ts"
import { TextResolutionGroup } from "#web/api/content/text-resolution-group.ts"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import {
  ConnectorHostMismatch,
  ConnectorListingUnavailable,
  ConnectorNotDocumentType,
  ContextItemNotFound,
  DuplicateContextDocument,
  UnknownConnectorProvider,
  WorkspaceContextReadOnly,
} from "#web/api/context/context-errors.ts"
import { contextFilename } from "#web/api/context/context-filename.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import type { ContextItem, ContextItemInput } from "#web/api/context/context-item.ts"
import { documentToolsFor } from "#web/api/server/connectors/connector-catalog.ts"
import { makeConnectorDocumentListing } from "#web/api/server/connectors/connector-document-listing.ts"
import type { ListedDocument } from "#web/api/server/connectors/document-item.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { ownThread, ownWorkspace } from "../threads/own-threads.ts"
import type { World } from "../world.ts"
import { localConnectionService } from "./connector-documents.ts"
import { contextOf, isSameDocument } from "./held-context.ts"
import { type ContextDocument, type Holder, threadHolder, workspaceHolder } from "./item-store.ts"

const missing = new ContextItemNotFound({ message: "There is no such document." })
const readOnly = new WorkspaceContextReadOnly({ message: "This document is managed in its workspace." })

const inThread = (world: World, id: string) => Effect.map(ownThread(world, id), threadHolder)
const inWorkspace = (world: World, id: string) => Effect.map(ownWorkspace(world, id), workspaceHolder)

/**
 * A workspace item listed for a thread has another scope than the holder, so it is marked as
 * inherited; the thread's own items aren't.
 */
const listOf = (world: World, holder: Holder): ReadonlyArray<ContextItem> =>
  contextOf(world, holder).map(({ fileType, filename, id, origin, scope }) => ({
    id,
    scope,
    origin,
    filename,
    fileType,
    inherited: scope !== holder.scope,
  }))

const add = Effect.fnUntraced(function* (world: World, holder: Holder, document: ContextDocument) {
  // Compares with the whole context and not just the holder's own items, so a document that a
  // thread has through its workspace counts as a duplicate too.
  if (contextOf(world, holder).some((item) => isSameDocument(world, item, document))) {
    return yield* new DuplicateContextDocument({ message: "This document has been added already." })
  }
  world.context.items.add(holder, document)
})

/** The item is shown with the connector's logo and opens its URL, so the URL must lead to that connector. */
const checkOrigin = Effect.fnUntraced(function* (origin: ContextDocument["origin"]) {
  // An upload has no connector and no link to check.
  if (origin.kind === "uploaded") return
  const { provider, sourceUrl } = origin
  // Must come first, because it narrows the provider to a known one, which the next two checks
  // need.
  if (!isConnectorProvider(provider))
    return yield* new UnknownConnectorProvider({ message: "There is no such connector." })
  if (!documentToolsFor(provider)) return yield* new ConnectorNotDocumentType({ message: "It offers no documents." })
  if (!urlBelongsToProvider(sourceUrl, provider)) {
    return yield* new ConnectorHostMismatch({ message: "The link doesn't lead to this connector." })
  }
})

const addRecord = Effect.fnUntraced(function* (world: World, holder: Holder, input: ContextItemInput) {
  // The upload must be the caller's own. Its id becomes the item's id and its MIME type the file
  // type, whereas the filename and the origin come from the input.
  const { id, mimeType } = yield* findOwn(world.context.uploads.all, input.contentRecordId, missing)
  yield* checkOrigin(input.origin)
  yield* add(world, holder, { id, origin: input.origin, filename: input.filename, fileType: mimeType })
})

const addPicked = Effect.fnUntraced(function* (world: World, holder: Holder, document: ConnectorDocument) {
  const { externalId, fileType, provider, sourceUrl, title } = document
  const origin = { kind: "connector", provider, externalId, sourceUrl } as const
  yield* checkOrigin(origin)
  // A picked document has no upload whose id it could take, so it gets a random one. Picking it
  // twice would give two ids, which is why comparing ids alone couldn't reveal the duplicate.
  yield* add(world, holder, { id: ContentRecordId.make(randomUUID()), origin, filename: title, fileType })
})

/**
 * Searches the whole context, so for a thread it may return a workspace item. The caller must
 * check the scope before removing it from the thread.
 */
const heldItem = Effect.fnUntraced(function* (world: World, holder: Holder, id: string) {
  return contextOf(world, holder).find((item) => item.id === id) ?? (yield* missing)
})

const items = serve(ContextGroup, ({ world }) => ({
  listThreadContext: ({ params }) => Effect.map(inThread(world, params.threadId), (holder) => listOf(world, holder)),
  listWorkspaceContext: ({ params }) =>
    Effect.map(inWorkspace(world, params.workspaceId), (holder) => listOf(world, holder)),
  addThreadContext: ({ params, payload }) =>
    Effect.flatMap(inThread(world, params.threadId), (holder) => addRecord(world, holder, payload)),
  addWorkspaceContext: ({ params, payload }) =>
    Effect.flatMap(inWorkspace(world, params.workspaceId), (holder) => addRecord(world, holder, payload)),
  addThreadConnectorContext: ({ params, payload }) =>
    Effect.flatMap(inThread(world, params.threadId), (holder) => addPicked(world, holder, payload)),
  addWorkspaceConnectorContext: ({ params, payload }) =>
    Effect.flatMap(inWorkspace(world, params.workspaceId), (holder) => addPicked(world, holder, payload)),

  moveContextToWorkspace: Effect.fnUntraced(function* ({ params, payload }) {
    const workspace = yield* inWorkspace(world, payload.workspaceId)
    // The request names the document but not its thread, so the search covers all items of the
    // caller. The thread is then found through the item's `holderId`.
    const held = (yield* callersOwn(world.context.items.all)).filter(({ id }) => id === params.contentRecordId)
    const item = held.find(({ scope }) => scope === "thread")
    // An item that is held, but not by a thread, belongs to a workspace already and is read-only
    // here. If nothing is held under this id, it is missing.
    if (!item) return yield* held.length > 0 ? readOnly : missing
    const thread = yield* inThread(world, item.holderId)
    // Adding comes before removing: if the workspace already has the document, `add` fails and the
    // thread keeps its item.
    yield* add(world, workspace, item)
    world.context.items.remove(thread, item)
  }),
  removeThreadContext: Effect.fnUntraced(function* ({ params }) {
    const thread = yield* inThread(world, params.threadId)
    const item = yield* heldItem(world, thread, params.contentRecordId)
    // Removing an inherited item here would affect the workspace and not just this thread, so it
    // is refused.
    if (item.scope === "workspace") return yield* readOnly
    world.context.items.remove(thread, item)
  }),
  removeWorkspaceContext: Effect.fnUntraced(function* ({ params }) {
    const workspace = yield* inWorkspace(world, params.workspaceId)
    world.context.items.remove(workspace, yield* heldItem(world, workspace, params.contentRecordId))
  }),

  // Threads that aren't active are left out: three active threads and one with another status give
  // 3.
  countWorkspaceThreads: ({ params }) =>
    Effect.map(ownWorkspace(world, params.workspaceId), ({ id }) => ({
      count: world.threads.all.filter(({ status, workspaceId }) => workspaceId === id && status === "active").length,
    })),
  subscribeContextEvents: () => Effect.flatMap(CurrentUser, ({ id }) => world.eventsTo(id, "context")),
}))

const isContentMimeType = Schema.is(ContentMimeType)

/**
 * The title is made into a filename here because `addPicked` stores it as the item's filename. A
 * MIME type outside the content kinds becomes `text/plain`, since `fileType` must be one of them.
 */
const toConnectorDocument = (document: ListedDocument): ConnectorDocument => ({
  ...document,
  title: contextFilename(document.title),
  fileType: isContentMimeType(document.mimeType) ? document.mimeType : "text/plain",
})

const connectors = serve(ContextGroup, ({ world }) => {
  // The listing logic is shared with the web server's code; only the connections that it asks come
  // from this world.
  const listing = makeConnectorDocumentListing({ connections: localConnectionService(world) })
  return {
    listDocumentTypeConnectors: () =>
      Effect.flatMap(world.people.caller, ({ id, organizationId }) =>
        listing.listDocumentTypeConnectors(id, organizationId),
      ),

    /** Without the documents that the thread or the workspace has already. */
    listConnectorDocuments: Effect.fnUntraced(function* ({ query: { provider, search = "", threadId, workspaceId } }) {
      const { id, organizationId } = yield* world.people.caller
      // Only items held directly by the given thread or workspace are excluded, so a thread's
      // workspace counts only if its id is passed as well. With neither id nothing is excluded.
      // Uploads are skipped because they have no connector identity.
      const excludeIdentities = (yield* callersOwn(world.context.items.all)).flatMap(({ holderId, origin }) =>
        origin.kind === "connector" && (holderId === threadId || holderId === workspaceId) ? [origin] : [],
      )
      // `ConnectorReauthRequired` is passed on unchanged, so the client can tell that the user
      // must authorize again. Every other failure becomes `ConnectorListingUnavailable`.
      const documents = yield* Effect.mapError(
        listing.listConnectorDocuments(id, organizationId, provider, { search, excludeIdentities }),
        (error) => (error._tag === "ConnectorReauthRequired" ? error : new ConnectorListingUnavailable()),
      )
      return documents.map(toConnectorDocument)
    }),
  }
})

const texts = serve(TextResolutionGroup, ({ world }) => ({
  getTextById: Effect.fnUntraced(function* ({ params }) {
    const notFound = { _tag: "NotFound", message: "There is no such text." }
    // Only uploads are searched. An item added by `addPicked` has a random id without an upload,
    // so asking for its text ends in `NotFound`.
    const upload = yield* findOwn(world.context.uploads.all, params.id, notFound)
    const { filename, id, mimeType, ownerId, text, uploadedAt, workspaceId } = upload
    // An upload records a single time, so it serves as both the creation and the update time.
    return {
      id,
      text,
      contentKind: "document",
      mimeType,
      sourceRef: { type: "document", ref: id, label: filename },
      organizationId: (yield* world.people.caller).organizationId,
      userId: ownerId,
      workspaceId,
      threadId: null,
      createdAt: uploadedAt,
      updatedAt: uploadedAt,
    }
  }),
}))

export const contextHandlers = [items, connectors, texts]
