import type { OrganizationId } from "#contract/common/identifiers.ts"
import { applyDeliveryChange, DELIVERY_CATEGORIES } from "#web/api/chat/delivery-categories.ts"
import { DIRECT_MESSAGE } from "../chat/chat-store.ts"
import type { Person } from "../people/people-store.ts"
import { suffixedName } from "../skills/skill-wording.ts"
import type { World } from "../world.ts"
import type { MergeStep } from "./merge-run-store.ts"

const skillsIn = ({ skills }: World, organizationId: OrganizationId) =>
  skills.all.filter((skill) => skill.organizationId === organizationId)

/** Whether an individual's account holds anything that joining a team would have to move. */
export const accountHoldsContent = (world: World, { id, organizationId }: Person): boolean =>
  [
    world.threads.all,
    world.workspaces.all,
    world.library.artifacts,
    world.agendas.all,
    world.automations.all,
    world.calls.all(),
  ].some((items) => items.some(({ ownerId }) => ownerId === id)) ||
  skillsIn(world, organizationId).length > 0 ||
  world.connectors.hasConnections(id)

export const hasSkillNameConflict = (world: World, joiner: Person, teamId: OrganizationId): boolean =>
  skillsIn(world, joiner.organizationId).some(({ name }) => world.skills.isNameTaken(teamId, name))

/** Resets deliveries to direct messages, because the user's channels are in the old organisation's Slack workspace. */
const moveConnections = ({ chat, connectors }: World, joiner: Person, teamId: OrganizationId): void => {
  connectors.moveConnections(joiner.id, teamId)
  for (const { category } of DELIVERY_CATEGORIES) {
    const settings = applyDeliveryChange(chat.settingsOf(joiner.id), category, { destination: DIRECT_MESSAGE })
    chat.saveSettings(joiner.id, settings)
  }
}

/** Makes the skills private, and appends a number to names that the team already uses. */
const moveSkills = (world: World, joiner: Person, teamId: OrganizationId): void => {
  for (const skill of skillsIn(world, joiner.organizationId)) {
    let name = skill.name
    for (let number = 2; world.skills.isNameTaken(teamId, name); number++) {
      name = suffixedName(skill.name, ` (${number})`)
    }
    world.skills.makePrivate(skill, joiner.id)
    Object.assign(skill, { name, organizationId: teamId })
  }
}

/**
 * Moves what is stored by organisation. Threads, calls and documents are stored by owner, so they need no step.
 * `joiner` is the user's record from before they joined.
 */
export const mergeSteps = (world: World, joiner: Person, teamId: OrganizationId): ReadonlyArray<MergeStep> => [
  { name: "moving_connections", run: () => moveConnections(world, joiner, teamId) },
  { name: "moving_skills", run: () => moveSkills(world, joiner, teamId) },
  { name: "retiring_source", run: () => void world.team.names.delete(joiner.organizationId) },
]

/** Gives a removed member's private skills to the admin who removed them. */
export const handOverSkills = (world: World, leaver: Person, admin: Person): void => {
  for (const skill of skillsIn(world, leaver.organizationId)) {
    if (skill.ownerId === leaver.id) world.skills.makePrivate(skill, admin.id)
  }
}
