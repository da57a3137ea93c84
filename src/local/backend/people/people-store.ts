import { randomUUID } from "node:crypto"
import { Deferred, Effect } from "effect"
import { OrganizationId, type UserId } from "#contract/common/identifiers.ts"
import type { SignedInUser } from "#web/api/account/signed-in-user.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import type { StoreDeps } from "../events.ts"
import { isoTime } from "../time.ts"

export interface Person extends SignedInUser {
  readonly name: string
}

export const normalizeEmail = (email: string): string => email.trim().toLowerCase()

export const domainOf = (email: string): string => normalizeEmail(email.slice(email.lastIndexOf("@") + 1))

export const isColleague = (person: Person, email: string): boolean => domainOf(email) === domainOf(person.email)

export const makePeopleStore = ({ now, publish }: StoreDeps, team: ReadonlyArray<Person>) => {
  const people = new Map(team.map((person) => [person.id, person]))
  const admins = new Set<UserId>()
  const removedFrom = new Map<UserId, OrganizationId>()
  const removals = new Map<UserId, Deferred.Deferred<void>>()
  const about = (userId: UserId) => ({ userId, emittedAt: isoTime(now()) })

  const removalOf = (userId: UserId) => {
    if (!removals.has(userId)) removals.set(userId, Deferred.makeUnsafe())
    return removals.get(userId)!
  }

  /** Moves the user without their role, which applies only to the previous organisation. */
  const move = (userId: UserId, organizationId: OrganizationId): void => {
    people.set(userId, { ...people.get(userId)!, organizationId })
    admins.delete(userId)
    const event = { _tag: "organization_changed", ...about(userId), organizationId } as const
    publish({ to: userId, stream: "session", event })
  }

  return {
    byId: people,
    /** The admins of all organisations. Every other user is a member. */
    admins,
    /** The users whose access has ended, with the organisation that removed them. */
    removedFrom: removedFrom as ReadonlyMap<UserId, OrganizationId>,
    /** The user who sent the current request. */
    caller: Effect.map(CurrentUser, ({ id }) => people.get(id)!),
    byEmail: (email: string): Person | undefined =>
      [...people.values()].find((person) => normalizeEmail(person.email) === normalizeEmail(email)),
    membersOf: (organizationId: string): ReadonlyArray<Person> =>
      [...people.values()].filter((person) => person.organizationId === organizationId),

    /** A user who signs up alone becomes the admin of a new organisation. */
    signUp: (person: Person): void => {
      people.set(person.id, person)
      admins.add(person.id)
    },
    rename: (userId: UserId, name: string): void => void people.set(userId, { ...people.get(userId)!, name }),
    /** Tells the user's apps to end their sessions. Their tokens stay valid. */
    signOut: (userId: UserId): void =>
      publish({ to: userId, stream: "session", event: { _tag: "signed_out", ...about(userId) } }),
    /** Also restores the access of a removed user. */
    moveToOrganization: (userId: UserId, organizationId: OrganizationId): void => {
      if (removedFrom.delete(userId)) removals.delete(userId)
      move(userId, organizationId)
    },
    /** Moves the user to an empty organisation, so that no check of `organizationId` treats them as a member. */
    endAccess: (userId: UserId): void => {
      removedFrom.set(userId, people.get(userId)!.organizationId)
      move(userId, OrganizationId.make(randomUUID()))
      Deferred.doneUnsafe(removalOf(userId), Effect.void)
    },
    untilAccessEnds: (userId: UserId): Effect.Effect<void> => Deferred.await(removalOf(userId)),
  }
}
