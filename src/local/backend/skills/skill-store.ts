import { randomUUID } from "node:crypto"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { SkillMode } from "#web/api/skills/skill.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"
import { SYSTEM_SKILLS } from "./system-skills.ts"

export interface SkillWording {
  name: string
  description: string
  body: string
}

interface SkillBase extends SkillWording {
  readonly id: string
  readonly mode: SkillMode
  /** The skill is ready only for those who have connected this. */
  readonly connector?: ConnectorProvider | undefined
}

export interface SystemSkill extends Readonly<SkillBase> {
  readonly kind: "system"
  readonly version: string
  readonly duplicable: boolean
}

export interface OrgSkill extends SkillBase {
  readonly kind: "org"
  readonly createdBy: UserId
  readonly createdAt: string
  /** Each user's own choice while the skill is shared. The default is on. */
  readonly choices: Map<UserId, boolean>
  organizationId: OrganizationId
  /** Null while it is shared with the whole team. */
  ownerId: UserId | null
  enabled: boolean
  sharedAt: string | null
  /** When the document last changed. Switching the skill on or off doesn't change it, so drafts don't conflict. */
  updatedAt: string
}

export type Skill = SystemSkill | OrgSkill

/** Null when the skill's own `enabled` applies. */
export const choiceOf = (skill: Skill, userId: UserId): boolean | null =>
  skill.kind === "org" && skill.ownerId === null ? (skill.choices.get(userId) ?? true) : null

/** What the assistant may use also depends on the user's connectors: see `invocable-skills.ts`. */
export const makeSkillStore = ({ now }: StoreDeps) => {
  const skills: Array<OrgSkill> = []
  const inOrganization = (organizationId: OrganizationId) =>
    skills.filter((skill) => skill.organizationId === organizationId)

  return {
    all: skills,

    /** The team's, newest first, then the product's. Not even an admin sees another member's private skill. */
    visibleTo: ({ id, organizationId }: Member): ReadonlyArray<Skill> => [
      ...inOrganization(organizationId)
        .filter(({ ownerId }) => ownerId === null || ownerId === id)
        .toReversed(),
      ...SYSTEM_SKILLS,
    ],

    isNameTaken: (organizationId: OrganizationId, name: string): boolean =>
      inOrganization(organizationId).some((skill) => skill.name === name) ||
      SYSTEM_SKILLS.some((skill) => skill.name === name || skill.id === name),

    /** A new skill is private to its author. */
    add: (author: Member, fields: SkillWording & Partial<OrgSkill>): OrgSkill => {
      const { createdAt = isoTime(now()) } = fields
      const skill: OrgSkill = {
        kind: "org",
        id: randomUUID(),
        organizationId: author.organizationId,
        createdBy: author.id,
        ownerId: author.id,
        mode: "convention",
        enabled: true,
        choices: new Map(),
        sharedAt: null,
        createdAt,
        updatedAt: createdAt,
        ...fields,
      }
      skills.push(skill)
      return skill
    },

    /** `updatedAt` grows even within one millisecond, or a conflicting save could go unnoticed. */
    reword: (skill: OrgSkill, { body, description, name }: SkillWording): void => {
      const updatedAt = isoTime(Math.max(now(), Date.parse(skill.updatedAt) + 1))
      Object.assign(skill, { name, description, body, updatedAt })
    },

    /** A shared skill is switched by each user for themselves, so the owner's `enabled` becomes their own choice. */
    share: (skill: OrgSkill): void => {
      if (skill.ownerId === null) return
      skill.choices.set(skill.ownerId, skill.enabled)
      Object.assign(skill, { ownerId: null, enabled: true, sharedAt: isoTime(now()) })
    },

    makePrivate: (skill: OrgSkill, ownerId: UserId): void => {
      const enabled = skill.enabled && choiceOf(skill, ownerId) !== false
      Object.assign(skill, { ownerId, enabled, sharedAt: null })
    },

    remove: (skill: OrgSkill): void => removeFrom(skills, skill),
  }
}
