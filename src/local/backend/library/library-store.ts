import { randomUUID } from "node:crypto"
import { ContentRecordId, type UserId } from "#contract/common/identifiers.ts"
import { clipped } from "#contract/common/text.ts"
import type { ArtifactChange } from "#web/api/artifacts/artifact-events.ts"
import { ARTIFACT_NAME_MAX } from "#web/api/artifacts/artifact.ts"
import type { ContentKind, ContentMimeType, DeclaredFormat, SourceType } from "#web/api/content/content-kinds.ts"
import type { SharedAccessMode } from "#web/api/library/entry-access.ts"
import type { CallArtifactKind } from "#web/api/library/entry-ref.ts"
import { type Call, UNTITLED_CALL } from "../calls/call.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"
import type { Person } from "../people/people-store.ts"
import { type Entry, type EntryBasics, newEntry } from "./entry.ts"
import { makeShareLinkStore } from "./share-link-store.ts"

export interface Artifact extends EntryBasics {
  readonly type: "artifact"
  readonly id: ContentRecordId
  readonly kind: ContentKind
  readonly mimeType: ContentMimeType
  /** The file format, which decides the display type in the library. A plain document has none. */
  readonly format: DeclaredFormat | null
  readonly sourceType: SourceType
  readonly sourceId: string | null
  name: string
  text: string
  /** The workspace of the artifact's thread, or its last one when the thread is deleted. */
  threadWorkspaceId: string | null
  /** A workspace that the artifact was added to directly, independent of its thread. */
  promotedTo: string | null
}

export type NewArtifact = Pick<Artifact, "name" | "ownerId" | "text"> &
  Partial<Pick<Artifact, "createdAt" | "format" | "kind" | "mimeType" | "sourceId" | "sourceType" | "threadId">>

/** What is left of a deleted artifact, for the cards of the messages that name it. */
export interface DeletedArtifact {
  readonly ownerId: UserId
  readonly name: string
  readonly deletedAt: number
}

/** An entry that was brought into a thread from the library. */
export interface Attachment {
  readonly threadId: string
  readonly entry: Entry
  readonly attachedAt: number
}

const CALL_ARTIFACTS = {
  transcript: { title: "Transcript", kind: "transcript", mimeType: "text/plain" },
  summary: { title: "Summary", kind: "document", mimeType: "text/markdown" },
} as const

/** Artifacts, and what users do with any entry of the library. Each write announces itself on the stream `entries`. */
export const makeLibraryStore = ({ now, publish }: StoreDeps) => {
  const artifacts: Array<Artifact> = []
  const deleted = new Map<string, DeletedArtifact>()
  const attachments: Array<Attachment> = []
  const exportedFiles = new Map<string, string>()

  const announce = (entry: Entry, change: ArtifactChange) =>
    publish({ to: entry.ownerId, stream: "entries", event: { entry, change } })

  const add = (fields: NewArtifact & Partial<Pick<Artifact, "ref">>): Artifact => {
    const id = ContentRecordId.make(randomUUID())
    const { createdAt = now(), threadId = null } = fields
    const artifact: Artifact = {
      ...newEntry(createdAt),
      type: "artifact",
      id,
      ref: { type: "artifact", id },
      kind: "document",
      mimeType: "text/markdown",
      format: "markdown",
      sourceType: "thread",
      sourceId: threadId,
      threadId,
      threadWorkspaceId: null,
      promotedTo: null,
      ...fields,
    }
    artifacts.push(artifact)
    announce(artifact, "created")
    return artifact
  }

  const rewrite = (artifact: Artifact, text: string): void => {
    Object.assign(artifact, { text, changedAt: now() })
    announce(artifact, "updated")
  }

  const ofCall = (callId: string, kind: CallArtifactKind): Artifact | undefined =>
    artifacts.find(({ ref }) => ref.type === "call_artifact" && ref.callId === callId && ref.kind === kind)

  return {
    /** Oldest first. */
    artifacts,
    deleted: deleted as ReadonlyMap<string, DeletedArtifact>,
    attachments: attachments as ReadonlyArray<Attachment>,
    links: makeShareLinkStore({ now }),

    /** A Markdown document, unless the fields say otherwise. A message names it by its `id` in `artifactIds`. */
    addArtifact: (fields: NewArtifact): Artifact => add(fields),
    rewrite,
    inThread: (threadId: string): ReadonlyArray<Artifact> => artifacts.filter((each) => each.threadId === threadId),
    ofCall,

    /**
     * A call has one transcript and one summary: a second text replaces the first.
     * A transcript is made of lines like `[Ada] [00:01:02]: Hello`; a summary is Markdown.
     */
    addCallArtifact: (
      call: Pick<Call, "id" | "ownerId" | "threadId" | "title">,
      callKind: CallArtifactKind,
      text: string,
      createdAt = now(),
    ): Artifact => {
      const held = ofCall(call.id, callKind)
      if (held) {
        rewrite(held, text)
        return held
      }
      const { kind, mimeType, title } = CALL_ARTIFACTS[callKind]
      return add({
        ref: { type: "call_artifact", callId: call.id, kind: callKind },
        ownerId: call.ownerId,
        threadId: call.threadId,
        name: `${title} — ${call.title?.trim() || UNTITLED_CALL}`,
        sourceType: "call",
        sourceId: call.id,
        format: null,
        kind,
        mimeType,
        text,
        createdAt,
      })
    },

    /** The copy is in no thread, and shared with nobody. */
    duplicate: ({ format, kind, mimeType, name, sourceType, text }: Artifact, ownerId: UserId): Artifact =>
      add({ ownerId, name: clipped(`Copy of ${name}`, ARTIFACT_NAME_MAX), format, kind, mimeType, sourceType, text }),

    /** The exported files in the external app, by an id that can't be guessed. */
    exportedFiles: exportedFiles as ReadonlyMap<string, string>,
    keepExport: ({ text }: Artifact): string => {
      const fileId = randomUUID()
      exportedFiles.set(fileId, text)
      return fileId
    },

    promote: (artifact: Artifact, workspaceId: string): void => {
      artifact.promotedTo = workspaceId
      announce(artifact, "updated")
    },

    remove: (artifact: Artifact): void => {
      removeFrom(artifacts, artifact)
      deleted.set(artifact.id, { ownerId: artifact.ownerId, name: artifact.name, deletedAt: now() })
      announce(artifact, "deleted")
    },

    rename: (entry: Entry, name: string): void => {
      Object.assign(entry, { name, changedAt: now() })
      if (entry.type === "agenda") entry.revision++
      announce(entry, "renamed")
    },

    /** `inviteeIds` is the whole list. Those who were on it before keep the time of their invitation. */
    share: (
      entry: Entry,
      by: Person,
      change: { readonly mode?: SharedAccessMode; readonly inviteeIds?: ReadonlyArray<UserId> },
      at = now(),
    ): void => {
      const before = entry.sharing
      const { mode = before?.mode ?? "invited", inviteeIds = [...(before?.invitees.keys() ?? [])] } = change
      const invitees = new Map(inviteeIds.map((id) => [id, before?.invitees.get(id) ?? at]))
      entry.sharing = { mode, invitees, organizationId: by.organizationId, updatedAt: at, updatedBy: by.id }
      publish({
        to: entry.ownerId,
        stream: "entries",
        event: { entry, change: "access_changed", sharingBefore: before },
      })
    },

    /** A pin is one user's, and only that user's other windows hear of it. */
    setPinned: ({ pinnedAt, ref }: Entry, userId: UserId, isPinned: boolean): void => {
      if (isPinned) pinnedAt.set(userId, pinnedAt.get(userId) ?? now())
      else pinnedAt.delete(userId)
      publish({ to: userId, stream: "artifacts", event: { _tag: "artifact_changed", entry: ref, change: "updated" } })
    },

    attach: (threadId: string, entry: Entry): void => {
      const isAttached = attachments.some((each) => each.threadId === threadId && each.entry === entry)
      if (!isAttached) attachments.push({ threadId, entry, attachedAt: now() })
    },
  }
}
