import { Option, Schema } from "effect"
import type { ArtifactDetail } from "#web/api/artifacts/artifact.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import { callArtifactKindFor, EntryRef } from "#web/api/library/entry-ref.ts"
import type { EntryAgendaView, EntryBody, LibraryEntry } from "#web/api/library/library-entry.ts"
import { normalizeSourceType } from "#web/base/source-types.ts"

const decodeRef = Schema.decodeUnknownOption(EntryRef)

/** The reference of an artifact's library entry; null for a superseded artifact. */
export const artifactLinkParam = (
  artifact: Pick<ArtifactDetail, "id" | "kind" | "sourceRef" | "status">,
): EntryRef | null => {
  const { id, sourceRef, status } = artifact
  if (status === "superseded") return null
  const kind = sourceRef.type === "call" ? callArtifactKindFor(artifact.kind) : undefined
  return Option.getOrNull(
    decodeRef(kind ? { type: "call_artifact", callId: sourceRef.ref, kind } : { type: "artifact", id }),
  )
}

export const libraryEntryToArtifact = (
  entry: LibraryEntry,
  body: EntryBody,
  recordId: string | null,
): ArtifactDetail => ({
  id: recordId ?? encodeLibraryEntryRef(entry.ref),
  kind: body.kind,
  mimeType: body.mimeType,
  text: body.text,
  status: body.status,
  sourceRef: { type: normalizeSourceType(body.sourceType), ref: "", label: entry.name },
  threadId: null,
  workspaceId: null,
  createdAt: body.lastChangedAt.toISOString(),
})

/** Changes with the content of an open entry. */
export const artifactViewVersion = (agenda: EntryAgendaView | null, body: EntryBody | null): string | null =>
  agenda ? String(agenda.agenda.revision) : (body?.lastChangedAt.toISOString() ?? null)
