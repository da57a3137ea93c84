import { Effect } from "effect"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { SignedInUser } from "#web/api/account/signed-in-user.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import type { StoreDeps } from "../events.ts"
import { isoTime } from "../time.ts"

export interface Person extends SignedInUser {
  readonly name: string
}

const domainOf = (email: string) => email.slice(email.lastIndexOf("@")).toLowerCase()

export const isColleague = (person: Person, email: string): boolean => domainOf(email) === domainOf(person.email)

export const makePeopleStore = ({ now, publish }: StoreDeps, team: ReadonlyArray<Person>) => {
  const people = new Map(team.map((person) => [person.id, person]))
  const about = (userId: UserId) => ({ userId, emittedAt: isoTime(now()) })
  return {
    byId: people,
    /** Who manages their organisation; everybody else is a member. */
    admins: new Set<UserId>(),
    /** Who sends the request that is being answered. */
    caller: Effect.map(CurrentUser, ({ id }) => people.get(id)!),
    /** Tells the person's apps to end their sessions. The tokens that they hold still count. */
    signOut: (userId: UserId): void =>
      publish({ to: userId, stream: "session", event: { _tag: "signed_out", ...about(userId) } }),
    moveToOrganization: (userId: UserId, organizationId: OrganizationId): void => {
      people.set(userId, { ...people.get(userId)!, organizationId })
      const event = { _tag: "organization_changed", ...about(userId), organizationId } as const
      publish({ to: userId, stream: "session", event })
    },
  }
}
