import { Effect } from "effect"
import {
  ArtifactExportNotPermitted,
  ArtifactExportTooLarge,
  ArtifactNotFound,
  MissingScopeFilter,
} from "#web/api/artifacts/artifact-errors.ts"
import { EXPORT_TOOL_NAME } from "#web/api/artifacts/artifact-export.ts"
import type { ArtifactCard, ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import { withPolicy } from "../connectors/connector-store.ts"
import { toolsOf } from "../connectors/connector-tools.ts"
import { roundTripFrom } from "../connectors/consent-urls.ts"
import { findOwn } from "../ownership.ts"
import { searchPage } from "../pages.ts"
import type { Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { ownWorkspace } from "../threads/own-threads.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import { canOpen } from "./entry-access.ts"
import { checkedArtifactName } from "./entry-handlers.ts"
import { openThreadOf } from "./entry-views.ts"
import { EXPORTED_FILES_PATH } from "./exported-files.ts"
import type { Artifact } from "./library-store.ts"

const EXPORT_MAX_BYTES = 1_000_000
const SUCCESS = { success: true }
const missing = new ArtifactNotFound({ message: "There is no such artifact." })

const workspaceIdOf = ({ workspaces }: World, { promotedTo, threadWorkspaceId }: Artifact, viewer: Person) =>
  workspaces.all.find(({ id, ownerId }) => id === (promotedTo ?? threadWorkspaceId) && ownerId === viewer.id)?.id ??
  null

const toListItem = (world: World, artifact: Artifact, viewer: Person): ArtifactListItem => ({
  id: artifact.id,
  kind: artifact.kind,
  label: artifact.name,
  sourceType: artifact.sourceType,
  sourceId: artifact.ownerId === viewer.id || artifact.sourceType === "call" ? artifact.sourceId : null,
  threadId: openThreadOf(world, artifact.threadId, viewer)?.id ?? null,
  workspaceId: workspaceIdOf(world, artifact, viewer),
  status: "ready",
  createdAt: isoTime(artifact.createdAt),
})

const ownItems = (world: World, viewer: Person) =>
  world.library.artifacts
    .filter(({ ownerId }) => ownerId === viewer.id)
    .toSorted((one, other) => other.createdAt - one.createdAt)
    .map((artifact) => toListItem(world, artifact, viewer))

const findOpen = ({ library }: World, id: string, viewer: Person) =>
  library.artifacts.find((artifact) => artifact.id === id && canOpen(artifact, viewer))

const cardsOf = (world: World, id: string, viewer: Person): ReadonlyArray<ArtifactCard> => {
  const artifact = findOpen(world, id, viewer)
  if (artifact) return [{ state: "live", summary: toListItem(world, artifact, viewer) }]
  const gone = world.library.deleted.get(id)
  if (gone?.ownerId !== viewer.id) return []
  return [{ state: "deleted", id, label: gone.name, deletedAt: isoTime(gone.deletedAt) }]
}

const reads = serve(ArtifactsGroup, ({ world }) => ({
  getArtifact: Effect.fnUntraced(function* ({ params }) {
    const viewer = yield* world.people.caller
    const artifact = findOpen(world, params.id, viewer)
    if (!artifact) return yield* missing
    const { label, sourceId, sourceType, ...item } = toListItem(world, artifact, viewer)
    const sourceRef = { type: sourceType, ref: sourceId ?? artifact.id, label }
    return { ...item, sourceRef, mimeType: artifact.mimeType, text: artifact.text }
  }),
  listArtifacts: Effect.fnUntraced(function* ({ query }) {
    const { kind, threadId, workspaceId } = query
    if (!threadId && !workspaceId) return yield* new MissingScopeFilter({ message: "Name a thread or a workspace." })
    const items = ownItems(world, yield* world.people.caller)
      .filter((item) => (threadId ? item.threadId === threadId : item.workspaceId === workspaceId))
      .filter((item) => kind === undefined || item.kind === kind)
    return searchPage(items, query, () => "")
  }),
  listWorkspaceArtifacts: Effect.fnUntraced(function* ({ params }) {
    const workspace = yield* ownWorkspace(world, params.workspaceId)
    const viewer = yield* world.people.caller
    return ownItems(world, viewer)
      .filter(({ workspaceId }) => workspaceId === workspace.id)
      .map(({ createdAt, id, kind, label, sourceType, threadId }) => ({
        id,
        kind,
        label,
        sourceType,
        createdAt,
        originThreadId: threadId,
        originThreadTitle: openThreadOf(world, threadId, viewer)?.title ?? null,
      }))
  }),
  resolveCards: ({ query }) =>
    Effect.map(world.people.caller, (viewer) => query.ids.flatMap((id) => cardsOf(world, id, viewer))),
  subscribeArtifactEvents: () => Effect.flatMap(CurrentUser, ({ id }) => world.eventsTo(id, "artifacts")),
}))

const writes = serve(ArtifactsGroup, (backend) => {
  const { world } = backend
  const ownArtifact = (id: string) => findOwn(world.library.artifacts, id, missing)
  return {
    renameArtifact: Effect.fnUntraced(function* ({ params, payload }) {
      world.library.rename(yield* ownArtifact(params.id), yield* checkedArtifactName(payload.name))
      return SUCCESS
    }),
    deleteArtifact: Effect.fnUntraced(function* ({ params }) {
      world.library.remove(yield* ownArtifact(params.id))
      return SUCCESS
    }),
    promote: Effect.fnUntraced(function* ({ params, payload }) {
      world.library.promote(yield* ownArtifact(params.id), (yield* ownWorkspace(world, payload.workspaceId)).id)
      return SUCCESS
    }),
    exportArtifact: Effect.fnUntraced(function* ({ params, payload: { provider }, request }) {
      const artifact = yield* ownArtifact(params.id)
      const connection = world.connectors.connectionOf(yield* CurrentUser, provider)
      const tool = toolsOf(connectorCatalog[provider]).find(({ name }) => name === EXPORT_TOOL_NAME)
      const isAllowed = connection && tool && withPolicy(connection, tool).effectivePolicy === "always_allow"
      if (!isAllowed || connection.needsReauth) {
        return yield* new ArtifactExportNotPermitted({ message: "This app may not create files without asking." })
      }
      if (Buffer.byteLength(artifact.text) > EXPORT_MAX_BYTES) {
        return yield* new ArtifactExportTooLarge({ message: "The artifact is too large." })
      }
      const { issuer } = roundTripFrom(backend, request.headers["origin"], provider)
      return { provider, url: `${issuer}${EXPORTED_FILES_PATH}/${world.library.keepExport(artifact)}` }
    }),
  }
})

export const artifactHandlers = [reads, writes]
