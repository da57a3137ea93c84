import type { UserId } from "#contract/common/identifiers.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { World } from "../world.ts"
import { choiceOf, type Skill } from "./skill-store.ts"

export const isReadyFor = (world: World, member: Member, { connector }: Skill): boolean =>
  connector === undefined || world.connectors.connectionOf(member, connector) !== undefined

/** The skills, with their bodies, that the assistant may follow in this user's threads now. */
export const invocableSkills = (world: World, userId: UserId): ReadonlyArray<Skill> => {
  const member = world.people.byId.get(userId)!
  const isOn = (skill: Skill) => skill.kind === "system" || (skill.enabled && choiceOf(skill, userId) !== false)
  return world.skills.visibleTo(member).filter((skill) => isOn(skill) && isReadyFor(world, member, skill))
}

/** A message invokes a skill by beginning with its name. The longest wins: "Recap (copy)" also begins with "Recap". */
export const skillInvokedBy = (world: World, userId: UserId, message: string): Skill | undefined =>
  invocableSkills(world, userId)
    .filter(({ name }) => message.startsWith(name) && message.charAt(name.length).trim() === "")
    .toSorted((one, other) => other.name.length - one.name.length)[0]
