import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { ArtifactChange } from "#web/api/artifacts/artifact-events.ts"
import type { SharedAccessMode } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { Owned } from "../ownership.ts"
import type { Agenda } from "./agenda-store.ts"
import type { Artifact } from "./library-store.ts"

export interface Sharing {
  readonly mode: SharedAccessMode
  /** The team that the entry is shared with. It keeps access when the author leaves the team. */
  readonly organizationId: OrganizationId
  /** With the time of each invitation. */
  readonly invitees: ReadonlyMap<UserId, number>
  readonly updatedAt: number
  readonly updatedBy: UserId
}

/** What artifacts and agendas have in common as entries of the library. Its times are epoch milliseconds. */
export interface EntryBasics extends Owned {
  readonly ref: EntryRef
  readonly threadId: string | null
  readonly createdAt: number
  changedAt: number
  /** Null until the author first shares it. */
  sharing: Sharing | null
  /** By user: when they last viewed and when they pinned the entry. */
  readonly viewedAt: Map<UserId, number>
  readonly pinnedAt: Map<UserId, number>
}

export type Entry = Agenda | Artifact

export interface EntryChange {
  readonly entry: Entry
  readonly change: ArtifactChange
  /** Set when access changes, because people who have just lost access must be notified too. */
  readonly sharingBefore?: Sharing | null
}

export const newEntry = (createdAt: number) => ({
  createdAt,
  changedAt: createdAt,
  sharing: null,
  viewedAt: new Map<UserId, number>(),
  pinnedAt: new Map<UserId, number>(),
})
