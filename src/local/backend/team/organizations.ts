import { Effect } from "effect"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"

export const isTeam = ({ people, team }: World, organizationId: string): boolean =>
  team.teamIds.has(organizationId) || people.membersOf(organizationId).length > 1

export const adminsOf = ({ people }: World, organizationId: string): ReadonlyArray<Person> =>
  people.membersOf(organizationId).filter(({ id }) => people.admins.has(id))

export const isLastAdmin = (world: World, { id, organizationId }: Person): boolean =>
  world.people.admins.has(id) && adminsOf(world, organizationId).length === 1

/** The organisation's name. Without one, it is named after its founder. */
export const organizationNameOf = ({ people, team }: World, organizationId: string): string =>
  team.names.get(organizationId) ?? `${people.membersOf(organizationId)[0]?.name ?? "Somebody"}'s team`

/** The caller, if they are an admin. Otherwise fails with `refusal`, which differs between groups of endpoints. */
export const callingAdmin = <E>({ people }: World, refusal: E) =>
  Effect.filterOrFail(
    people.caller,
    ({ id }) => people.admins.has(id),
    () => refusal,
  )
