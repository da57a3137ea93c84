import type { ManagedSkill } from "#web/api/skills/skill.ts"

/** "forYou" is the caller's choice about a shared skill; "own" is the skill's own switch. */
export interface SkillOnOff {
  readonly kind: "forYou" | "own"
  readonly on: boolean
}

export const canManageSkill = ({ canManage, kind }: ManagedSkill): boolean => kind === "org" && canManage

export const canChangeSkillScope = ({ canChangeScope, kind }: ManagedSkill): boolean => kind === "org" && canChangeScope

/** Just made private for its author, who is not the caller: the caller won't see it again. */
export const isGivenAway = ({ author, canChangeScope, scope }: ManagedSkill): boolean =>
  scope === "owner" && !canChangeScope && !author?.isCaller

export const skillOnOff = ({ enabled, kind, onForMe }: ManagedSkill): SkillOnOff | null => {
  if (kind === "system") return null
  return onForMe === null ? { kind: "own", on: enabled } : { kind: "forYou", on: onForMe }
}
