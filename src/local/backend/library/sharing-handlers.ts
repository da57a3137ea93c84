import { Effect } from "effect"
import { UserId } from "#contract/common/identifiers.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { AccessPolicy, RosterMember } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { InviteeNotEligible, ModeNotAvailable, OperationNotAllowed } from "#web/api/library/library-errors.ts"
import type { Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { callingAdmin, isTeam } from "../team/organizations.ts"
import type { World } from "../world.ts"
import { accessSummaryOf, canOpen, controlOf, findEntry, manages, openEntry } from "./entry-access.ts"
import { toSharingPerson } from "./entry-views.ts"
import type { Entry } from "./entry.ts"
import { managedPage } from "./managed-page.ts"

const ROSTER_MATCHES_MAX = 20

/** A reader isn't told who else has been invited. */
const toAccessPolicy = (world: World, entry: Entry, viewer: Person): AccessPolicy => {
  const { ownerId, ref, sharing } = entry
  const control = controlOf(world, entry, viewer)
  const invitees = control === "read_only" ? [] : (sharing?.invitees ?? [])
  return {
    entry: ref,
    mode: sharing?.mode ?? "invited",
    summary: accessSummaryOf(entry),
    author: toSharingPerson(world, ownerId),
    invitees: Array.from(invitees, ([id, at]) => ({ ...toSharingPerson(world, id), invitedAt: new Date(at) })),
    updatedAt: sharing && new Date(sharing.updatedAt),
    updatedBy: sharing?.updatedBy ?? null,
    control,
  }
}

/** Matches the beginning of the email address or of any word in the name. */
const matchesPrefix = ({ email, name }: RosterMember, prefix: string): boolean =>
  email.toLowerCase().startsWith(prefix) || ` ${name.toLowerCase()}`.includes(` ${prefix}`)

const inviteeIdsOf = ({ sharing }: Entry) => [...(sharing?.invitees.keys() ?? [])]

export const sharingHandlers = serve(ArtifactLibraryGroup, ({ world }) => {
  const { library, people } = world

  /** An admin may manage an entry without being able to open it. */
  const knownEntry = (ref: EntryRef) =>
    findEntry(world, ref, (entry, viewer) => canOpen(entry, viewer) || manages(world, entry, viewer))

  const controlledEntry = (ref: EntryRef) =>
    Effect.filterOrFail(
      knownEntry(ref),
      ({ entry, viewer }) => controlOf(world, entry, viewer) !== "read_only",
      () => new OperationNotAllowed({ message: "Only its author can change who has access." }),
    )

  return {
    getEntryAccess: ({ params }) =>
      Effect.map(knownEntry(params.ref), ({ entry, viewer }) => toAccessPolicy(world, entry, viewer)),

    setEntryAccessMode: Effect.fnUntraced(function* ({ params, payload: { mode } }) {
      const { entry, viewer } = yield* controlledEntry(params.ref)
      if (mode === "team" && !isTeam(world, viewer.organizationId)) {
        return yield* new ModeNotAvailable({ message: "You aren't on a team." })
      }
      if (mode === "link" && entry.ownerId !== viewer.id && entry.sharing?.mode !== "link") {
        return yield* new ModeNotAvailable({ message: "Only its author can make it public." })
      }
      library.share(entry, viewer, { mode })
      return toAccessPolicy(world, entry, viewer)
    }),

    inviteEntryAccess: Effect.fnUntraced(function* ({ params, payload }) {
      const { entry, viewer } = yield* controlledEntry(params.ref)
      const ids = payload.userIds.map((id) => UserId.make(id))
      const isEligible = (id: UserId) =>
        id !== entry.ownerId && people.byId.get(id)?.organizationId === viewer.organizationId
      if (!ids.every(isEligible)) return yield* new InviteeNotEligible({ message: "Only teammates can be invited." })
      library.share(entry, viewer, { inviteeIds: [...inviteeIdsOf(entry), ...ids] })
      return toAccessPolicy(world, entry, viewer)
    }),

    revokeEntryAccess: Effect.fnUntraced(function* ({ params }) {
      const { entry, viewer } = yield* controlledEntry(params.ref)
      library.share(entry, viewer, { inviteeIds: inviteeIdsOf(entry).filter((id) => id !== params.userId) })
      return toAccessPolicy(world, entry, viewer)
    }),

    getEntryShareLink: Effect.fnUntraced(function* ({ params }) {
      const { entry } = yield* openEntry(world, params.ref)
      const { createdAt, token } = library.links.of(entry)
      return { entry: entry.ref, token, url: `/share/${token}`, createdAt: new Date(createdAt) }
    }),

    getLinkActivity: Effect.fnUntraced(function* ({ params }) {
      const { entry, viewer } = yield* knownEntry(params.ref)
      if (entry.ownerId !== viewer.id) return yield* new OperationNotAllowed({ message: "Only its author sees this." })
      const link = library.links.of(entry)
      return { entry: entry.ref, opens: link.opens, readingNow: library.links.readerCount(link) }
    }),

    searchRoster: ({ query }) =>
      Effect.map(people.caller, ({ organizationId }) =>
        people
          .membersOf(organizationId)
          .map(({ id }) => toSharingPerson(world, id))
          .filter((member) => matchesPrefix(member, query.prefix.trim().toLowerCase()))
          .toSorted((one, other) => one.name.localeCompare(other.name))
          .slice(0, ROSTER_MATCHES_MAX),
      ),

    listManaged: ({ query }) =>
      Effect.map(callingAdmin(world, new OperationNotAllowed({ message: "Only admins see this list." })), (admin) =>
        managedPage(world, admin, query),
      ),
  }
})
