/*
 * Decides who may manage a skill and builds the view of it that a caller gets. The view joins the
 * stored skill with facts about the caller: whether it is ready for them, their own choice and
 * their right to manage it. The handlers use the same rules when they make a change, so the view
 * and the checks agree.
 */
import type { UserId } from "#contract/common/identifiers.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { World } from "../world.ts"
import { isReadyFor } from "./invocable-skills.ts"
import { choiceOf, type OrgSkill, type Skill } from "./skill-store.ts"

/** A private skill is its owner's. A shared one is its author's and the admins'. */
export const mayManage = (world: World, { id }: Member, { createdBy, ownerId }: OrgSkill): boolean =>
  ownerId === null ? createdBy === id || world.people.admins.has(id) : ownerId === id

/** Who keeps a shared skill when `caller` makes it private: its author, as long as they are on the team. */
export const privateOwnerOf = (world: World, caller: Member, skill: OrgSkill): UserId =>
  world.people.byId.get(skill.createdBy)?.organizationId === skill.organizationId ? skill.createdBy : caller.id

export const toManagedSkill = (world: World, caller: Member, skill: Skill): ManagedSkill => {
  const { description, id, kind, mode, name } = skill
  const ready = isReadyFor(world, caller, skill)
  const common = { id, kind, name, description, mode, ready, onForMe: choiceOf(skill, caller.id) }
  if (skill.kind === "system") {
    return {
      ...common,
      enabled: true,
      duplicable: skill.duplicable,
      author: null,
      version: skill.version,
      scope: "organization",
      canChangeScope: false,
      canManage: false,
      privateOwner: null,
      sharedAt: null,
      createdAt: null,
      updatedAt: null,
    }
  }
  // From here on the skill is an `OrgSkill`, which has an author, an owner and dates.
  const { createdAt, createdBy, enabled, ownerId, sharedAt, updatedAt } = skill
  const canManage = mayManage(world, caller, skill)
  const displayName = world.people.byId.get(createdBy)?.name ?? null
  // `privateOwner` tells who would get a shared skill if this caller made it private. It is
  // `creator` for an author still on the team, also when that author is the caller.
  return {
    ...common,
    enabled,
    duplicable: true,
    author: { userId: createdBy, displayName, isCaller: createdBy === caller.id },
    version: null,
    scope: ownerId === null ? "organization" : "owner",
    canChangeScope: canManage,
    canManage,
    privateOwner: privateOwnerOf(world, caller, skill) === createdBy ? "creator" : "caller",
    sharedAt,
    createdAt,
    updatedAt,
  }
}
