import { Effect } from "effect"
import { InvalidArtifactName } from "#web/api/artifacts/artifact-errors.ts"
import { ARTIFACT_NAME_MAX, isAcceptableArtifactName } from "#web/api/artifacts/artifact.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { AttachedEntry, OpenEntryThread } from "#web/api/library/library-entry.ts"
import { EntryNotFound, OperationNotAllowed } from "#web/api/library/library-errors.ts"
import type { Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"
import { entriesOpenTo, openEntry } from "./entry-access.ts"
import { nameOf, openThreadOf, toLibraryEntry, toOwnersAgenda, toSharedAgenda } from "./entry-views.ts"
import type { Entry } from "./entry.ts"
import { libraryPage } from "./library-page.ts"

export const checkedArtifactName = (text: string) => {
  const name = text.trim()
  return name !== "" && name.length <= ARTIFACT_NAME_MAX && isAcceptableArtifactName(name)
    ? Effect.succeed(name)
    : Effect.fail(new InvalidArtifactName({ message: "That isn't a valid name." }))
}

const notAllowed = (message: string) => new OperationNotAllowed({ message })

/** The thread that the entry was made in, or else the one that the viewer has started about it. */
const threadAbout = (world: World, entry: Entry, viewer: Person): OpenEntryThread | undefined => {
  const origin = openThreadOf(world, entry.threadId, viewer)
  if (origin) return { kind: "open", threadId: origin.id, artifactId: entry.type === "artifact" ? entry.id : null }
  const started = world.library.attachments.find(
    (attachment) => attachment.entry === entry && openThreadOf(world, attachment.threadId, viewer),
  )
  return started && { kind: "open", threadId: openThreadOf(world, started.threadId, viewer)!.id, artifactId: null }
}

const reads = serve(ArtifactLibraryGroup, ({ world }) => ({
  listEntries: ({ query }) => Effect.map(world.people.caller, (viewer) => libraryPage(world, viewer, query)),
  getEntry: ({ params }) =>
    Effect.map(openEntry(world, params.ref), ({ entry, viewer }) => toLibraryEntry(world, entry, viewer)),
  getEntryBody: Effect.fnUntraced(function* ({ params }) {
    const { entry } = yield* openEntry(world, params.ref)
    if (entry.type === "agenda") return yield* new EntryNotFound()
    const { changedAt, kind, mimeType, sourceType, text } = entry
    return { kind, mimeType, sourceType, text, status: "ready" as const, lastChangedAt: new Date(changedAt) }
  }),
  getEntryAgenda: Effect.fnUntraced(function* ({ params }) {
    const { entry, viewer } = yield* openEntry(world, params.ref)
    if (entry.type !== "agenda") return yield* new EntryNotFound()
    return entry.ownerId === viewer.id
      ? { form: "owner" as const, agenda: toOwnersAgenda(entry) }
      : { form: "shared" as const, agenda: toSharedAgenda(entry) }
  }),
  listPinned: () =>
    Effect.map(world.people.caller, (viewer) =>
      entriesOpenTo(world, viewer)
        .filter(({ pinnedAt }) => pinnedAt.has(viewer.id))
        .map((entry) => ({
          entry: toLibraryEntry(world, entry, viewer),
          pinnedAt: new Date(entry.pinnedAt.get(viewer.id)!),
        }))
        .toSorted((one, other) => other.pinnedAt.getTime() - one.pinnedAt.getTime()),
    ),
}))

const writes = serve(ArtifactLibraryGroup, ({ world }) => {
  const setPinned = (ref: EntryRef, isPinned: boolean) =>
    Effect.map(openEntry(world, ref), ({ entry, viewer }) => world.library.setPinned(entry, viewer.id, isPinned))
  return {
    recordView: Effect.fnUntraced(function* ({ params, payload }) {
      const { entry, viewer } = yield* openEntry(world, params.ref)
      if (!payload.close) entry.viewedAt.set(viewer.id, world.now())
    }),
    pinEntry: ({ params }) => setPinned(params.ref, true),
    unpinEntry: ({ params }) => setPinned(params.ref, false),
    renameEntry: Effect.fnUntraced(function* ({ params, payload }) {
      const { entry, viewer } = yield* openEntry(world, params.ref)
      if (entry.ownerId !== viewer.id) return yield* notAllowed("Only its author can rename it.")
      if (entry.ref.type === "call_artifact") return yield* notAllowed("It is named after its call.")
      world.library.rename(entry, yield* checkedArtifactName(payload.name))
    }),
    deleteEntry: Effect.fnUntraced(function* ({ params }) {
      const { entry, viewer } = yield* openEntry(world, params.ref)
      if (entry.ownerId !== viewer.id) return yield* notAllowed("Only its author can delete it.")
      if (entry.type === "agenda") return yield* notAllowed("An agenda can't be deleted.")
      world.library.remove(entry)
    }),
    duplicateEntry: Effect.fnUntraced(function* ({ params }) {
      const { entry, viewer } = yield* openEntry(world, params.ref)
      if (entry.type === "agenda" || entry.ref.type !== "artifact") {
        return yield* notAllowed("Only an artifact can be duplicated.")
      }
      return toLibraryEntry(world, world.library.duplicate(entry, viewer.id), viewer)
    }),
  }
})

const threads = serve(ArtifactLibraryGroup, ({ world }) => ({
  resolveThread: ({ params }) =>
    Effect.map(
      openEntry(world, params.ref),
      ({ entry, viewer }) => threadAbout(world, entry, viewer) ?? { kind: "start" as const },
    ),
  startThread: Effect.fnUntraced(function* ({ params }) {
    const { entry, viewer } = yield* openEntry(world, params.ref)
    const held = threadAbout(world, entry, viewer)
    if (held) return held
    const thread = world.threads.add({ ownerId: viewer.id, title: nameOf(entry) })
    world.library.attach(thread.id, entry)
    return { kind: "open" as const, threadId: thread.id, artifactId: null }
  }),
  listAttachedEntries: Effect.fnUntraced(function* ({ params }) {
    const viewer = yield* world.people.caller
    if (!openThreadOf(world, params.threadId, viewer)) return yield* new EntryNotFound()
    const open = entriesOpenTo(world, viewer)
    return world.library.attachments
      .filter(({ threadId }) => threadId === params.threadId)
      .map(({ attachedAt: at, entry }): AttachedEntry => {
        const attachedAt = new Date(at)
        if (!open.includes(entry)) return { state: "removed", attachedAt }
        const recordId = entry.type === "artifact" ? entry.id : null
        return { state: "open", entry: toLibraryEntry(world, entry, viewer), recordId, attachedAt }
      })
  }),
}))

export const entryHandlers = [reads, writes, threads]
