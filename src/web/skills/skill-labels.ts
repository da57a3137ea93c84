import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { formatTimeAgo } from "#web/account/time-ago.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import type { SkillOnOff } from "./skill-permissions.ts"

export const NEW_SKILL_WINDOW_MS = 86_400_000

const joined = (...parts: ReadonlyArray<string | null>) => parts.filter(Boolean).join(" · ")

export const authorNameOf = ({ author }: ManagedSkill): string => author?.displayName ?? "Someone else"

export const skillVersionLabel = ({ version }: ManagedSkill): string => (version ? `v${version}` : "")

export const skillAuthorLine = ({ author, kind }: ManagedSkill): string => {
  if (kind === "system") return `from ${PRODUCT_NAME}`
  return author?.isCaller ? "by you" : `by ${author?.displayName ?? "someone else"}`
}

export const skillRowSubtitle = (skill: ManagedSkill): string => joined(skillAuthorLine(skill), skill.description)

export const skillRowTrailing = (skill: ManagedSkill, now: number): string => {
  if (skill.kind === "system") return skillVersionLabel(skill)
  return skill.updatedAt === null ? "" : formatTimeAgo(skill.updatedAt, now)
}

export const skillHeaderSubtitle = (skill: ManagedSkill, now: number): string => {
  const trailing = skillRowTrailing(skill, now)
  return joined(skillAuthorLine(skill), trailing && skill.kind === "org" ? `updated ${trailing}` : trailing)
}

export const skillCreatedBy = (skill: ManagedSkill): string => {
  if (skill.kind === "system") return PRODUCT_NAME
  return skill.author?.isCaller ? "You" : authorNameOf(skill)
}

export const formatSkillDate = (time: string | null): string => {
  const date = new Date(time ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return ""
  return date.toLocaleDateString("en-US", { month: "short", day: "numeric", year: "numeric" })
}

/** A teammate's skill is new to the caller from the moment it was shared. */
const skillFreshnessDate = ({ author, createdAt, sharedAt }: ManagedSkill) =>
  author?.isCaller ? createdAt : (sharedAt ?? createdAt)

export const skillTags = (skill: ManagedSkill, now: number): ReadonlyArray<string> => {
  const { author, enabled, kind, onForMe, ready, scope } = skill
  const freshSince = skillFreshnessDate(skill)
  return [
    freshSince !== null && now - Date.parse(freshSince) < NEW_SKILL_WINDOW_MS && "New",
    kind === "org" && (scope === "owner" ? "Only you" : author?.isCaller && "Whole team"),
    enabled ? onForMe === false && "Off for you" : "Off",
    !ready && "Needs connector",
  ].filter((tag) => typeof tag === "string")
}

export const onOffMenuLabel = ({ kind, on }: SkillOnOff): string =>
  `Turn ${on ? "off" : "on"}${kind === "forYou" ? " for you" : ""}`

export const makePrivateExplanation = (skill: ManagedSkill): string => {
  if (skill.author?.isCaller) return "This stops the skill applying to everyone else on the team."
  const effect = "Making it private stops it applying to everyone else on the team; it will apply to"
  if (skill.privateOwner === "caller") return `Its creator is no longer on the team. ${effect} you alone.`
  const name = authorNameOf(skill)
  return `${name} created this skill. ${effect} ${name} alone. Only ${name} can share it again.`
}
