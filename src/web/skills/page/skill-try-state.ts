import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { invocableSkillsSettled, type InvocableSkillsView } from "../data/skill-queries.ts"

export type SkillTryState = "pending" | "turnOn" | "turnOnForYou" | "ready" | "absent"

export const skillTryState = (skill: ManagedSkill, invocable: InvocableSkillsView): SkillTryState => {
  if (!invocableSkillsSettled(invocable)) return "pending"
  if (skill.kind === "org" && !skill.enabled) return "turnOn"
  if (skill.onForMe === false) return "turnOnForYou"
  if (invocable.skills.some(({ id }) => id === skill.id)) return "ready"
  return invocable.loading ? "pending" : "absent"
}

export const tryHintText = (state: SkillTryState): string | null => {
  if (state === "turnOnForYou") return "Turn it on for you to try it"
  return state === "turnOn" ? "Turn on the skill to try it" : null
}
