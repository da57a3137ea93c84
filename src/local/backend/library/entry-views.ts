import type { UserId } from "#contract/common/identifiers.ts"
import type { MeetingAgenda, SharedMeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import type { RosterMember } from "#web/api/library/entry-access.ts"
import type { EntryLastAction, LibraryDisplayType, LibraryEntry } from "#web/api/library/library-entry.ts"
import type { Person } from "../people/people-store.ts"
import type { Thread } from "../threads/thread-store.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import type { Agenda } from "./agenda-store.ts"
import { accessSummaryOf } from "./entry-access.ts"
import type { Entry } from "./entry.ts"
import type { Artifact } from "./library-store.ts"

export const nameOf = (entry: Entry): string =>
  entry.type === "agenda" ? (entry.name ?? `Agenda — ${entry.title}`) : entry.name

export const artifactDisplayTypeOf = ({ format, kind, ref }: Artifact): Exclude<LibraryDisplayType, "agenda"> => {
  if (ref.type === "call_artifact") return ref.kind
  return kind === "transcript" ? "transcript" : (format ?? "document")
}

export const displayTypeOf = (entry: Entry): LibraryDisplayType =>
  entry.type === "agenda" ? "agenda" : artifactDisplayTypeOf(entry)

/** An author, an invitee or a member of the roster. */
export const toSharingPerson = ({ people }: World, userId: UserId): RosterMember => {
  const { email, name } = people.byId.get(userId)!
  return { userId, name, email }
}

/** The latest of what happened to the entry, as far as it concerns this viewer. */
export const lastActionOf = (entry: Entry, viewer: Person) => {
  const { changedAt, createdAt, ownerId, sharing, viewedAt } = entry
  const sharedAt = ownerId === viewer.id ? undefined : (sharing?.invitees.get(viewer.id) ?? sharing?.updatedAt)
  const later = [
    ["shared", sharedAt],
    ["viewed", viewedAt.get(viewer.id)],
  ] as const
  let last: { readonly action: EntryLastAction; readonly at: number } = {
    action: changedAt > createdAt ? "edited" : "created",
    at: changedAt,
  }
  for (const [action, at] of later) if (at !== undefined && at >= last.at) last = { action, at }
  return last
}

/** A thread is its owner's alone, and a deleted one is nobody's. */
export const openThreadOf = ({ threads }: World, threadId: string | null, viewer: Person): Thread | undefined =>
  threads.all.find(({ id, ownerId, status }) => id === threadId && ownerId === viewer.id && status === "active")

export const toLibraryEntry = (world: World, entry: Entry, viewer: Person): LibraryEntry => {
  const { action, at } = lastActionOf(entry, viewer)
  return {
    ref: entry.ref,
    displayType: displayTypeOf(entry),
    name: nameOf(entry),
    ownedByViewer: entry.ownerId === viewer.id,
    sharedWithViewer: entry.ownerId !== viewer.id,
    access: accessSummaryOf(entry),
    pinned: entry.pinnedAt.has(viewer.id),
    lastAction: action,
    lastActionAt: new Date(at),
    originThreadId: openThreadOf(world, entry.threadId, viewer)?.id ?? null,
  }
}

export const toSharedAgenda = (agenda: Agenda): SharedMeetingAgenda => {
  const { finalizedAt, focusTopicId, health, id, name, phase, revision, title, topics } = agenda
  return {
    id,
    title,
    ...(name !== null && { name }),
    topics,
    phase,
    revision,
    focusTopicId,
    health,
    finalizedAt: finalizedAt === null ? null : isoTime(finalizedAt),
  }
}

export const toOwnersAgenda = (agenda: Agenda): MeetingAgenda => ({
  ...toSharedAgenda(agenda),
  threadId: agenda.threadId,
  sourceSessionId: agenda.sourceSessionId,
})
